import { getAreaURL } from '@/core/org/entryTypes.ts'
import { quorls } from '@/core/org/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { isNetworkError } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { useForm, type Form } from '@/ui/forms/useForm.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'
import { intentHandler } from './intentHandler.ts'
import { collectChanges, maxFormerLength, type DraftChanges } from '../drafts/draftChanges.ts'
import type { EntryFormKind, EntryID, EntryRecord, FormState, EditConflictsOf } from './entryFormKind.ts'
import { formFiles } from '../drafts/formFiles.ts'
import type { LocalDraft } from '../drafts/localDrafts.ts'
import { formOpening } from './formOpening.ts'
import { formRequests } from './formRequests.ts'
import { saveTemplate } from './saveTemplate.ts'
import { askToDeleteDraft, useDraft } from '../drafts/useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useLocalDraft } from '../drafts/useLocalDraft.ts'
import { useFormSubmit } from './useFormSubmit.ts'
import { useEntryFormHeader } from './useFormHeader.ts'
import { useEditConflicts } from '../conflicts/useEditConflicts.ts'

const templateTitles = () => [lang.t('New template', 'templates'), lang.t('Edit template', 'templates')] as const

/** Returns the title of an entry. The name of its field depends on the kind of entry. */
function titleOf(values: object): string {
  const { name, title = name, headline = title } = values as AnyValues
  return String(headline ?? '').trim()
}

/**
 * The form of an entry of any kind: loads it, saves drafts, asks before input is lost, sends it, and opens the next
 * page.
 */
export function useEntryForm<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID = Id,
>(kind: EntryFormKind<Values, Entry, Whole, Name>) {
  const opened = formOpening()
  const { intent, editTemplateID } = opened
  const isOfTemplate = Boolean(editTemplateID || opened.createTemplate)
  const isNew = !kind.changed && !editTemplateID
  const templateKind = computed(() => kind.templateKind?.())
  const keepsDraft = () => Boolean(templateKind.value) && !isOfTemplate

  const quorlID = ref<Id>(opened.quorlID ?? '')
  const template = shallowRef<TemplateRecord>()
  const entry = shallowRef<Entry>()
  const files = formFiles(kind.filesPath, () => ({ quorlID: quorlID.value }))
  const subject = { opened, quorlID, entry, template, files }
  const form = useForm<Values>(kind.empty, values => kind.fields(values, subject))
  const state: FormState<Values, Entry> = { ...subject, form }

  /** Whether the form is shown and can be edited. */
  const isReady = ref(false)
  const hasUnsavedChanges = () => form.changed || files.hasUnsavedFiles()
  const leave = () => appHistory.goBack() || router.replace(getAreaURL(kind.word()))

  const requests = formRequests(kind, state)
  const editConflicts: EditConflictsOf<Values, Entry> = useEditConflicts(form, {
    read: requests.readKnown,
    topics: kind.topics,
    derivedValues: kind.derivedValues,
    onMerged({ found }) {
      entry.value = found.entry
      files.rebase(found.files)
    },
  })
  /** Whether the edited entry was deleted meanwhile. The user can then save its content as a new one. */
  const isGone = computed(() => Boolean(kind.changed) && isReady.value && !editConflicts.known.value)
  /** Returns what a draft stores about the user's changes. */
  const changesForDraft = (maxLength?: number): DraftChanges =>
    kind.changed === undefined ? { touched: form.typedNames() } : collectChanges(editConflicts, maxLength)
  const draft = useDraft({
    type: () => templateKind.value!,
    hasContent: () => keepsDraft() && isReady.value && hasUnsavedChanges(),
    snapshot: () => JSON.stringify([form.values, files.fileIDs()]),
    values: () => JSON.stringify(form.values),
    keep: previous => requests.keepDraft(previous, changesForDraft(maxFormerLength)),
  })
  const localDraft = useLocalDraft({
    draft,
    hasContent: () => !isOfTemplate && isReady.value && hasUnsavedChanges(),
    about: () => ({ word: kind.word(), title: titleOf(form.values), quorlID: quorlID.value, asking: opened.asking }),
    content: () => ({
      values: form.values,
      ...changesForDraft(),
      uploads: files.toStored(),
      subject: opened.subject,
      template: template.value,
    }),
    files: () => files.uploadApi.value.files(),
  })
  const { isSending, submit, cancelSubmit, storeLocally } = useFormSubmit(kind, state, {
    requests,
    editConflicts,
    draft,
    localDraft,
    isNew,
    isOfTemplate,
    isReady,
    isGone,
    hasUnsavedChanges,
    markSaved,
    saveAsTemplate,
    leave,
  })
  const content = useFormContent(kind, state, {
    requests,
    editConflicts,
    draft,
    localDraft,
    isReady,
    cancelSubmit,
    leave,
  })

  function markSaved() {
    form.markSaved()
    files.markSaved()
  }
  /** Call this when the content was sent, saved as a draft or discarded: removes the local copy. */
  function finish() {
    markSaved()
    localDraft.end()
  }

  /** Saves the content of the form as a template. Returns undefined if it wasn't saved. */
  async function saveAsTemplate() {
    const hadUnsavedFiles = files.hasUnsavedFiles()
    const savedTemplate = await saveTemplate({
      type: templateKind.value!,
      state,
      editConflicts,
      keep: requests.keepTemplate,
    })
    if (!hadUnsavedFiles) {
      // Mark the files as saved: if they were only uploaded for the template, they aren't unsaved changes.
      files.markSaved()
      void localDraft.store()
    }
    return savedTemplate
  }

  /** Saves a draft after the uploads. Returns undefined if the user decides not to save. */
  function saveDraft() {
    cancelSubmit()
    return files.afterUploads(saveDraftNow)
  }
  async function saveDraftNow(): Promise<true | undefined> {
    await form.whenFilled()
    try {
      const isSaved = await draft.save()
      if (!isSaved) return undefined
      finish()
    } catch (failure) {
      if (!isNetworkError(failure)) throw failure
      await storeLocally({ isToSend: false })
    }
    return true
  }
  async function discard() {
    cancelSubmit()
    await draft.remove()
    finish()
    // Delete the uploaded files immediately. The server would also delete them by itself, but later.
    files.uploadApi.value.discard().catch(() => {})
  }
  async function deleteDraft() {
    if (!(await askToDeleteDraft(titleOf(form.values)))) return
    try {
      await discard()
      leave()
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    }
  }

  function pageTitle(): string {
    const [createTitle, editTitle] = isOfTemplate ? templateTitles() : kind.titles(quorlID.value)
    return isNew ? createTitle : editTitle
  }
  const isForRecipients = isNew && !isOfTemplate && !kind.hasNoRecipients
  useEntryFormHeader({
    title: pageTitle,
    place: () => quorls.getName(quorlID.value),
    // An empty text stands for the default label, "Send".
    buttonText: () => (isForRecipients ? '' : lang.t('Save', 'home')),
    isReady,
    isSending,
    hasUnsavedChanges,
    draft,
    keepsDraft,
    saveDraft,
    discard,
    submit,
  })
  onScopeDispose(() => intent?.reject('cancel'))
  // Add files that other apps share with this one to the open form.
  intentHandler.bindUploadApi(() => (isReady.value ? files.uploadApi.value : undefined))

  /** Whether to show the line with templates. It also says when a resumed draft was begun. */
  function hasTemplates(): boolean {
    if (!keepsDraft()) return false
    return templates.templatesEnabled(templateKind.value!, quorlID.value) || Boolean(content.reopened.value)
  }

  return {
    ...state,
    ...content,
    editConflicts,
    uploadApi: files.uploadApi,
    isNew,
    isReady,
    isGone,
    isSending,
    templateKind,
    hasTemplates,
    saveAsTemplate: () => files.afterUploads(() => draft.enqueue(saveAsTemplate)),
    offered: localDraft.offered,
    resumeDraft: (storedDraft: LocalDraft) =>
      form.addPending(content.resumeDraft(storedDraft)).catch(errorHandler.errorMessage),
    deleteDraft,
    submit,
    leave,
  }
}

/** The form of any kind of entry, for the components that display it. */
export type EntryForm = Omit<ReturnType<typeof useEntryForm<AnyValues, EntryRecord, Answer>>, 'form' | 'entry'> & {
  form: Form
}
