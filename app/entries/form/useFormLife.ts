import { pageHeader } from '@/core/pages/pageHeader.ts'
import { getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { computed, watchEffect, type Ref } from 'vue'
import { leaveGuard } from '../leaveGuard.ts'
import { formCopies } from '../drafts/formCopies.ts'
import type { Draft } from '../drafts/useDraft.ts'

interface FormSteps {
  title: () => string
  /** The hotel that it is for. */
  place: () => string
  /** On the button that saves: "Send" for what is new. */
  buttonText: () => string
  isReady: Ref<boolean>
  isSending: Ref<boolean>
  /** Whether leaving now would lose something. */
  isLoose: () => boolean
  draft: Draft
  /** Not for kinds without drafts, nor of a template that is being changed. */
  keepsDraft: () => boolean
  /** Puts it away until later. Nothing when she stays after all. */
  saveDraft: () => Promise<unknown>
  discard: () => Promise<unknown>
  submit: () => unknown
}

/** What stands above the form of any entry, and what is asked when somebody leaves it. */
export function useFormLife({ isReady, isSending, isLoose, draft, keepsDraft, ...steps }: FormSteps) {
  leaveGuard.arm({
    // What is on its way arrives without her.
    isUnsaved: () => !isSending.value && isReady.value && isLoose(),
    words: () => (draft.known.value.draftID ? { discard: lang.t('Delete draft', 'templates') } : {}),
    get saveDraft() {
      return keepsDraft() ? async () => (await steps.saveDraft()) ?? false : undefined
    },
    discard: steps.discard,
  })

  const draftText = computed(() => {
    if (!keepsDraft()) return ''
    const { savedAt, hasFailed } = draft
    if (savedAt.value && !hasFailed.value) {
      return lang.t('Draft saved %time', 'templates', { '%time': getTimeText(savedAt.value / 1000) })
    }
    if (!hasFailed.value && !isLoose()) return ''
    return formCopies.isKept.value ? lang.t('Kept on this device', 'templates') : lang.t('Draft not saved', 'templates')
  })
  watchEffect(() => {
    pageHeader.setHeader(steps.title(), [draftText.value, steps.place()].filter(Boolean).join(' · '), true)
    pageHeader.setActionButton(isReady.value, steps.submit, steps.buttonText())
  })
}
