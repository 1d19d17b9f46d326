import { events } from '@/core/events.ts'
import { whenOnlineAgain } from '@/core/network.ts'
import type { DraftContent, DraftRecord, EditTemplateRequest, TemplateWord } from '@api/templates.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'

const interval = 60_000

export interface DraftSource {
  type: () => TemplateWord
  /** Whether there is anything to be kept yet. */
  isWorthIt: () => boolean
  /** What stands in the form: the same text as before means that nothing has changed. */
  snapshot: () => string
  /** Keeps it as a hidden entry, in place of that of the former draft. */
  store: (former: DraftRecord | undefined) => Promise<{ record: EditTemplateRequest; content: DraftContent }>
}

/**
 * What somebody is writing, kept on the server once a minute: whatever happens to her device, she goes on where she was.
 * Each save takes the place of the one before.
 */
export function useDraft(source: DraftSource) {
  const record = shallowRef<DraftRecord>()
  /** In milliseconds. */
  const savedAt = ref<number>()
  const hasFailed = ref(false)
  let kept: string | undefined
  /** The form has ended, or its draft is given up. */
  let isOver = false
  let last: Promise<unknown> = Promise.resolve()

  async function keep(isPeriodicSave: boolean) {
    const text = source.snapshot()
    if (isOver || (text === kept && !hasFailed.value)) return
    try {
      const former = record.value
      const { record: request, content } = await source.store(former)
      const answer = await templates.editTemplate(source.type(), {
        ...request,
        ...(former && { templateID: former.ID }),
        title: '',
        description: '',
        userRights: null,
        groupRights: null,
        base: null,
        isDraft: true,
        options: { ...request.options, ...(isPeriodicSave && { isPeriodicSave }) },
      })
      record.value = { ...answer.template, draft: content }
      kept = text
      savedAt.value = Date.now()
      hasFailed.value = false
      events.emit('draftChange')
    } catch (failure) {
      hasFailed.value = true
      throw failure
    }
  }

  /** One after another, or two first saves would leave two drafts. */
  function save(isPeriodicSave = false): Promise<void> {
    const saved = last.then(() => keep(isPeriodicSave))
    last = saved.catch(() => undefined)
    return saved
  }
  function saveByItself() {
    if (!isOver && source.isWorthIt() && source.snapshot() !== kept) void save(true).catch(() => undefined)
  }

  const timer = setInterval(saveByItself, interval)
  whenOnlineAgain(() => hasFailed.value && saveByItself())
  onScopeDispose(() => {
    isOver = true
    clearInterval(timer)
  })

  return {
    record,
    savedAt,
    hasFailed,
    save,
    /** Somebody goes on with a draft: what stands in the form by now is what it holds. */
    goOn(draft: DraftRecord) {
      record.value = draft
      savedAt.value = draft.createTime * 1000
      kept = source.snapshot()
    },
    /** After the last save, or it would come back. */
    async drop() {
      isOver = true
      await last
      try {
        if (record.value) await templates.deleteDraft(record.value)
        record.value = undefined
      } catch (failure) {
        // She stays, so it is kept again.
        isOver = false
        throw failure
      }
    },
  }
}

export type Draft = ReturnType<typeof useDraft>
