import { events } from '@/core/events.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import type { Id } from '@api/common.ts'
import type { EditTemplateRequest, TemplateRecord, TemplateWord } from '@api/templates.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'

const interval = 60_000

export interface DraftSource {
  type: () => TemplateWord
  /** Whether there is anything to be kept yet. */
  isWorthIt: () => boolean
  /** What stands in the form: the same text as before means that nothing has changed. */
  snapshot: () => string
  /** Keeps it as a hidden entry, in place of the `former` one. */
  keep: (former: Id | undefined) => Promise<Pick<EditTemplateRequest, 'itemID' | 'quorlID' | 'options'>>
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
  /** The hidden entry. It may be there before its record is: when an answer gets lost, the next save goes on with it. */
  let itemID: Id | undefined
  /** The form has ended, or its draft is given up. */
  let isOver = false
  let last: Promise<unknown> = Promise.resolve()

  async function keep(isPeriodicSave: boolean) {
    const text = source.snapshot()
    if (isOver || (text === kept && !hasFailed.value)) return
    try {
      const content = await source.keep(itemID)
      itemID = content.itemID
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
    if (!isOver && source.isWorthIt() && source.snapshot() !== kept) void save(true).catch(() => undefined)
  }

  const timer = setInterval(saveByItself, interval)
  // What lies in the background is the first to go when a phone is short of memory.
  const keepInBackground = () => document.hidden && saveByItself()
  document.addEventListener('visibilitychange', keepInBackground)
  whenOnlineAgain(() => hasFailed.value && saveByItself())
  onScopeDispose(() => {
    isOver = true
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
    goOn(draft: TemplateRecord, savedTime = draft.createTime) {
      record.value = draft
      itemID = draft.itemID
      savedAt.value = savedTime * 1000
      kept = source.snapshot()
    },
    /** After the last save, or it would come back. */
    async drop() {
      isOver = true
      await last
      try {
        if (record.value) await templates.deleteDraft(record.value)
        record.value = itemID = undefined
      } catch (failure) {
        // She stays, so it is kept again.
        isOver = false
        throw failure
      }
    },
  }
}

export type Draft = ReturnType<typeof useDraft>
