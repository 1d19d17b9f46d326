import { pageHeader } from '@/core/pages/pageHeader.ts'
import { getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import { computed, ref, watchEffect, type Ref } from 'vue'
import { leaveGuard } from '../leaveGuard.ts'
import { formCopies } from './formCopies.ts'
import type { Draft } from './useDraft.ts'

interface FormSteps<Saved> {
  title: () => string
  /** The hotel that it is for. */
  place: () => string
  /** On the button that saves: "Send" for what is new. */
  buttonText: () => string
  /** There is something to be saved yet. */
  isReady: () => boolean
  /** Whether leaving now would lose something. */
  isChanged: () => boolean
  draft: Draft
  isSending: Ref<boolean>
  /** Puts it away until later; nothing when she stays after all. */
  saveDraft: () => Promise<unknown> | undefined
  discard: () => Promise<unknown>
  /** Not for kinds without drafts, nor of a template that is being changed. */
  keepsDraft: () => boolean
  /** Saves it for good; nothing when something was wrong, which the form shows by then. */
  save: () => Promise<Saved | undefined>
  /** Leads on from what was saved. */
  done: (saved: Saved) => unknown
}

/**
 * How the form of any entry lives: it keeps a draft, lets nobody leave unasked, is saved once, and only then gives way to
 * the next page.
 */
export function useFormLife<Saved>(steps: FormSteps<Saved>) {
  const { draft, keepsDraft } = steps
  const busy = ref(false)

  leaveGuard.arm({
    // What is on its way arrives without her.
    isUnsaved: () => !steps.isSending.value && steps.isReady() && steps.isChanged(),
    words: () => (draft.known.value.draftID ? { discard: lang.t('Delete draft', 'templates') } : {}),
    get saveDraft() {
      return keepsDraft() ? async () => (await steps.saveDraft()) ?? false : undefined
    },
    discard: steps.discard,
  })

  async function submit() {
    if (busy.value || !steps.isReady()) return
    busy.value = true
    try {
      const saved = await draft.inTurn(steps.save)
      if (saved !== undefined) await steps.done(saved)
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    } finally {
      busy.value = false
    }
  }

  const draftText = computed(() => {
    if (!keepsDraft()) return ''
    const { savedAt, hasFailed } = draft
    if (savedAt.value && !hasFailed.value) {
      return lang.t('Draft saved %time', 'templates', { '%time': getTimeText(savedAt.value / 1000) })
    }
    if (!hasFailed.value && !steps.isChanged()) return ''
    return formCopies.isKept.value ? lang.t('Kept on this device', 'templates') : lang.t('Draft not saved', 'templates')
  })
  watchEffect(() => {
    pageHeader.setHeader(steps.title(), [draftText.value, steps.place()].filter(Boolean).join(' · '), true)
    pageHeader.setActionButton(steps.isReady(), submit, steps.buttonText())
  })
  return { submit, busy }
}
