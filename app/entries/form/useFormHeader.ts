import { pageHeader } from '@/core/pages/pageHeader.ts'
import { getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { computed, watchEffect, type Ref } from 'vue'
import { leaveGuard } from '../leaveGuard.ts'
import { localDrafts } from '../drafts/localDrafts.ts'
import type { Draft } from '../drafts/useDraft.ts'

interface FormSteps {
  title: () => string
  /** Name of the hotel that the entry belongs to. */
  place: () => string
  /** Label of the button that saves. Empty means "Send". */
  buttonText: () => string
  isReady: Ref<boolean>
  isSending: Ref<boolean>
  hasUnsavedChanges: () => boolean
  draft: Draft
  /** Whether this form saves drafts. Templates and some kinds of entries have none. */
  keepsDraft: () => boolean
  /** Saves a draft. Returns undefined if the user decides to stay. */
  saveDraft: () => Promise<unknown>
  discard: () => Promise<unknown>
  submit: () => unknown
}

/** Shows the header of an entry's form, and asks before unsaved input is lost. */
export function useEntryFormHeader({ isReady, isSending, hasUnsavedChanges, draft, keepsDraft, ...steps }: FormSteps) {
  /** Returns false if the user decides to stay. */
  const saveDraftBeforeLeaving = async () => (await steps.saveDraft()) ?? false
  leaveGuard.arm({
    // An entry that is being sent arrives even if the user leaves this page.
    isUnsaved: () => !isSending.value && isReady.value && hasUnsavedChanges(),
    texts: () => (draft.known.value.draftID ? { discard: lang.t('Delete draft', 'templates') } : {}),
    // This may change while the form is open, so check it whenever the user leaves.
    get saveDraft() {
      return keepsDraft() ? saveDraftBeforeLeaving : undefined
    },
    discard: steps.discard,
  })

  /** Says where the input is stored. Empty if there is none. */
  const draftText = computed(() => {
    if (!keepsDraft()) return ''
    const { savedAt, hasFailed } = draft
    if (savedAt.value && !hasFailed.value) {
      return lang.t('Draft saved %time', 'templates', { '%time': getTimeText(savedAt.value / 1000) })
    }
    if (!hasFailed.value && !hasUnsavedChanges()) return ''
    return localDrafts.isStored.value
      ? lang.t('Saved on this device', 'templates')
      : lang.t('Draft not saved', 'templates')
  })
  watchEffect(() => {
    const subtitle = [draftText.value, steps.place()].filter(Boolean).join(' · ')
    pageHeader.setHeader(steps.title(), subtitle, true)
    pageHeader.setActionButton(isReady.value, steps.submit, steps.buttonText())
  })
}
