import { events } from '@/core/events.ts'
import { makeid } from '@/core/random.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { answerOf, isGoneFor } from '@/core/requests/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { Id } from '@api/common.ts'
import type { EditConflict, Editing, EditTemplateRequest, SentDraft, TemplateWord } from '@api/entries/templates.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'

const interval = 60_000

/** A draft as a form knows it. The hidden entry that holds it may be there before it is: when an answer gets lost. */
export interface KnownDraft extends SentDraft {
  draftItemID?: Id
}

export interface DraftSource {
  type: () => TemplateWord
  /** Whether there is anything to be kept yet. */
  isWorthIt: () => boolean
  /** What stands in the form: the same text as before means that nothing has changed. */
  snapshot: () => string
  /** Keeps it as a hidden entry, in place of the former one. */
  keep: (former: KnownDraft) => Promise<Editing & Pick<EditTemplateRequest, 'itemID' | 'quorlID' | 'options'>>
}

/** Whether she means it all the same: the other device may have sent the same words. */
export const askAboutGoneDraft = (text: string, yes: string) =>
  confirmModal.ask({
    headline: lang.t('This draft was sent or deleted on another device.', 'templates'),
    text,
    yes,
  })

/** Whether she means it: what she has put away goes with it. */
export const askToDeleteDraft = (title: string) =>
  confirmModal.askToDelete({
    headline: lang.t('Delete draft', 'templates'),
    description: [{ content: title || lang.t('Untitled', 'templates'), bold: true }],
    text: lang.t('Do you really want to delete this draft?', 'templates'),
  })

/**
 * What somebody is writing, kept on the server once a minute: whatever happens to her device, she goes on where she was.
 * Each save takes the place of the one before.
 */
export function useDraft(source: DraftSource) {
  const begin = (): KnownDraft => ({ draftKey: makeid() })
  const known = shallowRef(begin())
  /** In milliseconds. */
  const savedAt = ref<number>()
  const hasFailed = ref(false)
  let kept: string | undefined
  let last: Promise<unknown> = Promise.resolve()

  function forget() {
    known.value = begin()
    savedAt.value = kept = undefined
  }

  /** What somebody has gone on with elsewhere stays, and so does this. Nothing comes back where she gives it up. */
  async function keepContent(isPeriodicSave: boolean) {
    const former = known.value
    try {
      return await source.keep(former)
    } catch (failure) {
      const isElsewhere = former.draftItemID && answerOf<EditConflict>(failure).changedBy
      // By itself the app keeps no second one: it may have been sent.
      const isGone = former.draftItemID && !isPeriodicSave && isGoneFor(failure)
      if (!isElsewhere && !isGone) throw failure
      if (isGone) {
        const text = lang.t('Keep this version anyway?', 'templates')
        if (!(await askAboutGoneDraft(text, lang.t('Save draft', 'templates')))) return undefined
      }
      forget()
      return source.keep(known.value)
    }
  }

  /** Tells whether the server has it. */
  async function keep(isPeriodicSave: boolean): Promise<boolean> {
    const text = source.snapshot()
    // It may have been sent or given up while others had their turn.
    if ((text === kept && !hasFailed.value) || (isPeriodicSave && !source.isWorthIt())) return true
    try {
      const hidden = await keepContent(isPeriodicSave)
      if (!hidden) return false
      const { editVersion, ...content } = hidden
      known.value = { ...known.value, draftItemID: content.itemID, draftVersion: editVersion }
      const { draftID } = known.value
      const answer = await templates.editTemplate(source.type(), {
        ...content,
        ...(draftID && { templateID: draftID }),
        itemType: source.type(),
        title: '',
        description: '',
        categoryID: 0,
        userRights: null,
        groupRights: null,
        base: null,
        isDraft: true,
        options: { ...content.options, isDraft: true, ...(isPeriodicSave && { isPeriodicSave }) },
      })
      known.value = { ...known.value, draftID: answer.template.ID }
      kept = text
      savedAt.value = Date.now()
      hasFailed.value = false
      events.emit('draftChange')
      return true
    } catch (failure) {
      hasFailed.value = true
      throw failure
    }
  }

  /** One after another: two saves at once would take each other's files, and two first ones leave two drafts. */
  function inTurn<T>(work: () => Promise<T>): Promise<T> {
    const done = last.then(work)
    last = done.catch(() => undefined)
    return done
  }
  const save = (isPeriodicSave = false) => inTurn(() => keep(isPeriodicSave))
  function saveByItself() {
    if (source.isWorthIt() && source.snapshot() !== kept) void save(true).catch(() => undefined)
  }

  const timer = setInterval(saveByItself, interval)
  // What lies in the background is the first to go when a phone is short of memory.
  const keepInBackground = () => document.hidden && saveByItself()
  document.addEventListener('visibilitychange', keepInBackground)
  whenOnlineAgain(() => hasFailed.value && saveByItself())
  onScopeDispose(() => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', keepInBackground)
  })

  return {
    known,
    savedAt,
    hasFailed,
    /** The server has all that stands in the form. */
    holdsAll: () => known.value.draftID !== undefined && source.snapshot() === kept,
    save,
    /** For whatever else saves what stands in the form: it waits for a draft that is being kept, and the next one for it. */
    inTurn,
    /** Somebody goes on with a draft, which holds what stands in the form by now if it was saved at a known time. */
    goOn({ draftKey = makeid(), ...draft }: KnownDraft, savedTime?: number) {
      // Former versions of the app didn't keep all that it takes.
      const isWhole = !draft.draftID || draft.draftItemID
      known.value = { draftKey, ...(isWhole && draft) }
      savedAt.value = savedTime && savedTime * 1000
      kept = savedTime ? source.snapshot() : undefined
    },
    /** What is sent names its draft, which goes with it. */
    toSend(): SentDraft {
      const { draftID, draftVersion, draftKey } = known.value
      return draftID ? { draftID, draftVersion, draftKey } : {}
    },
    /** It went with what was sent. */
    sent() {
      if (known.value.draftID) events.emit('draftChange')
      forget()
    },
    /** It belongs to other words. */
    forget,
    drop: () =>
      inTurn(async () => {
        if (known.value.draftID) await templates.deleteDraft(known.value)
        forget()
      }),
  }
}

export type Draft = ReturnType<typeof useDraft>
