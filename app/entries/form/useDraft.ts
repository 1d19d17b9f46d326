import { events } from '@/core/events.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { answerOf, isGoneFor } from '@/core/requests/refusal.ts'
import type { Id } from '@api/common.ts'
import type {
  EditConflict,
  Editing,
  EditTemplateRequest,
  SentDraft,
  TemplateRecord,
  TemplateWord,
} from '@api/templates.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'

const interval = 60_000

/** The hidden entry that holds a draft, as far as this form knows it. */
interface Hidden extends Editing {
  itemID: Id
}

export interface DraftSource {
  type: () => TemplateWord
  /** Whether there is anything to be kept yet. */
  isWorthIt: () => boolean
  /** What stands in the form: the same text as before means that nothing has changed. */
  snapshot: () => string
  /** Keeps it as a hidden entry, in place of the `former` one. */
  keep: (former: Hidden | undefined) => Promise<Hidden & Pick<EditTemplateRequest, 'quorlID' | 'options'>>
  /** The server has it. */
  kept: () => void
}

/**
 * What somebody is writing, kept on the server once a minute: whatever happens to her device, she goes on where she was.
 * Each save takes the place of the one before.
 */
export function useDraft(source: DraftSource) {
  const record = shallowRef<TemplateRecord>()
  /** In milliseconds. */
  const savedAt = ref<number>()
  const hasFailed = ref(false)
  let kept: string | undefined
  /** It may be there before its record is: when an answer gets lost, the next save goes on with it. */
  let hidden: Hidden | undefined
  let last: Promise<unknown> = Promise.resolve()

  function forget() {
    record.value = savedAt.value = hidden = kept = undefined
  }

  async function keepContent() {
    try {
      return await source.keep(hidden)
    } catch (failure) {
      // She has gone on with it on another device: both stay.
      if (!hidden || !answerOf<EditConflict>(failure).changedBy) throw failure
      forget()
      return source.keep(undefined)
    }
  }

  async function keep(isPeriodicSave: boolean) {
    const text = source.snapshot()
    // It may have been sent or given up while others had their turn.
    if ((text === kept && !hasFailed.value) || (isPeriodicSave && !source.isWorthIt())) return
    try {
      const { editVersion, ...content } = await keepContent()
      hidden = { itemID: content.itemID, editVersion }
      const answer = await templates.editTemplate(source.type(), {
        ...content,
        ...(record.value && { templateID: record.value.ID }),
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
      record.value = answer.template
      kept = text
      savedAt.value = Date.now()
      hasFailed.value = false
      events.emit('draftChange')
      source.kept()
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
    record,
    savedAt,
    hasFailed,
    /** The server has all that stands in the form. */
    holdsAll: () => record.value !== undefined && source.snapshot() === kept,
    save,
    /** For whatever else saves what stands in the form: it waits for a draft that is being kept, and the next one for it. */
    inTurn,
    /** Somebody goes on with a draft: what stands in the form by now is what it holds. */
    goOn(draft: TemplateRecord, { savedTime = draft.createTime, editVersion }: Editing & { savedTime?: number }) {
      record.value = draft
      hidden = { itemID: draft.itemID, editVersion }
      savedAt.value = savedTime * 1000
      kept = source.snapshot()
    },
    /** What is sent names its draft, which goes with it. */
    toSend: (): SentDraft => (record.value ? { draftID: record.value.ID, draftVersion: hidden?.editVersion } : {}),
    /** It went with what was sent. */
    sent() {
      if (record.value) events.emit('draftChange')
      forget()
    },
    /** It belongs to other words. */
    forget,
    async drop() {
      await inTurn(async () => {
        try {
          if (record.value) await templates.deleteDraft(record.value)
        } catch (failure) {
          if (!isGoneFor(failure)) throw failure
        }
        forget()
      })
    },
  }
}

export type Draft = ReturnType<typeof useDraft>
