import { router } from '@/core/pages/router.ts'
import { makeid } from '@/core/random.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { debounce } from 'quasar'
import { computed, getCurrentScope, onScopeDispose, watch } from 'vue'
import type { KeptFile } from '@/core/waiting/fileStore.ts'
import { tellLost } from '../uploads/missingFiles.ts'
import { copiedFiles, formCopies, type FormContent, type FormCopy } from './formCopies.ts'
import type { Draft } from './useDraft.ts'

interface CopySource {
  draft: Draft
  /** Whether there is anything to be lost. */
  isWorthIt: () => boolean
  about: () => Pick<FormCopy, 'word' | 'title' | 'quorlID' | 'asking'>
  content: () => Omit<FormContent, 'files'>
  /** Chosen, and not on the server yet. */
  files: () => File[]
}

const pause = 400

/** Where a form stands: drafts of it, and the ways to it, have the same. That of a template is another one. */
export function placeOf(address: string): string {
  const { path, query } = router.resolve(address)
  return [path, query.type, query.editTemplateID, query.createTemplate].join(' ')
}

/** Opens the same form again with what this copy holds. */
export function addressOf({ address, key, draftID }: FormCopy): string {
  const { path, query } = router.resolve(address)
  const draft = draftID && { draftID: String(draftID) }
  // Nobody waits for it any more.
  return router.resolve({ path, query: { ...query, ...draft, intentID: undefined, copy: key } }).fullPath
}

/**
 * What somebody is writing, kept on her device as far as the server doesn't have it: a reload, a dead battery or a cellar
 * without a network costs her nothing.
 */
export function useFormCopy(source: CopySource) {
  const { fullPath, query } = router.currentRoute.value
  // A form may be the first that anybody sees of the app.
  void formCopies.lookElsewhere()
  const named = formCopies.find(query.copy as string | undefined)
  const wanted = named?.sent ? undefined : named
  let key = wanted?.key ?? makeid()
  /** It is to be filled from its copy, which nothing may touch until then. */
  let isFilling = Boolean(wanted)
  const kept = new Map<File, KeptFile>()
  /** A photo takes an old phone seconds, in which she types on: it is put there once. */
  let keeping = Promise.resolve()
  /** What has become of it besides being written. */
  let fate: Partial<FormCopy> = {}

  async function store(more: Partial<FormCopy> = {}) {
    storeSoon.cancel()
    fate = { ...fate, ...more }
    if (isFilling) return
    // A draft can be sent as it is.
    const isNeeded = () => Boolean(fate.sent || fate.isToSend || source.isWorthIt())
    if (!isNeeded()) return formCopies.forget(key)
    const { draft } = source
    const chosen = source.files()
    function write() {
      const files = chosen.flatMap(file => kept.get(file) ?? [])
      formCopies.put({
        key,
        address: fullPath,
        ...source.about(),
        time: Date.now(),
        ...draft.known.value,
        content: draft.holdsAll() && !files.length ? undefined : { ...source.content(), files },
        ...fate,
      })
    }
    // The words at once: the app may end before the files are there.
    write()
    if (chosen.every(file => kept.has(file))) return
    keeping = keeping.then(async () => {
      for (const file of chosen) if (!kept.has(file)) kept.set(file, await copiedFiles.put(file))
    })
    await keeping
    if (isNeeded()) write()
  }
  const storeSoon = debounce(() => void store(), pause)
  const storeNow = () => void store()
  // What the server has by now needs no place here.
  watch(source.draft.known, storeNow)

  // Whatever changes a form begins with one of these; to look through its values at every key would slow it down.
  const signs = ['input', 'change', 'click'] as const
  signs.forEach(sign => document.addEventListener(sign, storeSoon))
  document.addEventListener('visibilitychange', storeNow)
  window.addEventListener('pagehide', storeNow)
  const scope = getCurrentScope()
  /** Its place on the device is that one from now on. */
  function moveTo(next: string) {
    formCopies.release(key)
    key = next
    // Whoever has left the form writes nothing more into it.
    if (scope?.active !== false) formCopies.hold(key)
    fate = {}
  }
  formCopies.hold(key)
  if (scope) {
    onScopeDispose(() => {
      storeSoon.cancel()
      signs.forEach(sign => document.removeEventListener(sign, storeSoon))
      document.removeEventListener('visibilitychange', storeNow)
      window.removeEventListener('pagehide', storeNow)
      formCopies.release(key)
    })
  }

  return {
    /** Comes with the address: one goes on with it without being asked. */
    wanted,
    /** Somebody left this form in the middle. */
    offered: computed(() =>
      wanted ? undefined : formCopies.waiting.findLast(one => !one.sent && placeOf(one.address) === placeOf(fullPath)),
    ),
    /** From now on this form is that one. `fill` gets the files that have not left the device. */
    async take(copy: FormCopy, fill: (files: File[]) => Promise<unknown>) {
      // What she has typed here is offered to her next.
      if (copy.key !== key) await store()
      const own = copy.key === key ? makeid() : key
      isFilling = true
      if (copy.key !== key) moveTo(copy.key)
      // Who looks at it hasn't sent it yet.
      fate = { isToSend: copy.isToSend }
      kept.clear()
      const files = copy.content?.files ?? []
      for (const one of files) {
        const file = await copiedFiles.get(one)
        if (file) kept.set(file, one)
      }
      const isAnyLost = kept.size < files.length
      try {
        await fill([...kept.keys()])
      } catch (failure) {
        // Its draft can't be read now: it waits as before, and this form is what it was.
        moveTo(own)
        throw failure
      } finally {
        isFilling = false
      }
      if (isAnyLost) tellLost()
    },
    get key() {
      return key
    },
    store,
    /**
     * What was to be sent came back: from now on what stands in the form counts again, and whoever has left it is asked to
     * send it. Whoever is signed out by then learns at her next login what became of it.
     */
    cameBack(isToSend: boolean) {
      if (!ajax.getUID()) return
      fate = { isToSend }
      formCopies.change(key, { sent: undefined, isToSend })
    },
    /** It is sent, given up, or safe as a draft: whatever is added is something else. */
    end() {
      storeSoon.cancel()
      formCopies.forget(key)
      moveTo(makeid())
    },
  }
}
