import { events } from '@/core/events.ts'
import { getAreaURL, getItemURL } from '@/core/org/entryTypes.ts'
import { quorls } from '@/core/org/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { isLoadError } from '@/core/pages/lazy.ts'
import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorBody, isNotAccessible, isNetworkError } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { useForm, type Form } from '@/ui/forms/useForm.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftMissing, Editing, TemplateRecord } from '@api/entries/templates.ts'
import { computed, getCurrentScope, onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'
import { intentHandler } from './intentHandler.ts'
import { linkToOrigin } from '../drafts/createdEntries.ts'
import { collectChanges, maxFormerLength } from '../drafts/draftChanges.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState, EditConflictsOf } from './entryFormKind.ts'
import { formFiles } from '../drafts/formFiles.ts'
import { localDrafts, type LocalDraft } from '../drafts/localDrafts.ts'
import { formOpening } from './formOpening.ts'
import { formRequests, idOf } from './formRequests.ts'
import { saveTemplate } from './saveTemplate.ts'
import { askAboutGoneDraft, askToDeleteDraft, useDraft } from '../drafts/useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useLocalDraft } from '../drafts/useLocalDraft.ts'
import { useFormLife } from './useFormHeader.ts'
import { useEditConflicts } from '../conflicts/useEditConflicts.ts'

const templateTitles = () => [lang.t('New template', 'templates'), lang.t('Edit template', 'templates')] as const

const titleOf = (values: object) => {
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
  Name extends EntryName = Id,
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

  /** Whether the form is filled and can be edited. */
  const isReady = ref(false)
  /** Whether the entry is being sent. The form is locked, since further input would not be sent. */
  const isSending = ref(false)
  const hasUnsavedChanges = () => form.changed || files.hasUnsavedFiles()
  /** The form can be left while it is being sent. */
  const page = getCurrentScope()!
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
  const draft = useDraft({
    type: () => templateKind.value!,
    hasContent: () => keepsDraft() && isReady.value && hasUnsavedChanges(),
    snapshot: () => JSON.stringify([form.values, files.fileIDs()]),
    keep: previous => requests.keepDraft(previous, collectChanges(editConflicts, maxFormerLength)),
  })
  const localDraft = useLocalDraft({
    draft,
    hasContent: () => !isOfTemplate && isReady.value && hasUnsavedChanges(),
    about: () => ({ word: kind.word(), title: titleOf(form.values), quorlID: quorlID.value, asking: opened.asking }),
    content: () => ({
      values: form.values,
      ...collectChanges(editConflicts),
      uploads: files.toStored(),
      subject: opened.subject,
      template: template.value,
    }),
    files: () => files.uploadApi.value.files(),
  })
  const content = useFormContent(kind, state, { requests, editConflicts, draft, localDraft, isReady, leave })
  const { isGone } = content

  function markSaved() {
    form.markSaved()
    files.markSaved()
  }
  /** The content was sent, saved as a draft or discarded. */
  function finish() {
    markSaved()
    localDraft.end()
  }

  let isSubmitting = false
  /** Whether the user still wants to send the form. Saving a draft or discarding it cancels a pending submit. */
  let wantsToSend = false
  /**
   * Handles "Send" and "Save". After an error, the form stays as it is, and the error is shown at a field, above the
   * form, or in a dialog. If the response gets lost, the request is repeated until the server answers, if necessary
   * after the next start of the app.
   */
  async function submit() {
    if (isSubmitting || !isReady.value) return
    isSubmitting = wantsToSend = true
    let isDone = false
    // Sending may have to wait for an upload. If the app is closed meanwhile, it says at the next start that the form
    // wasn't sent.
    if (!isOfTemplate && hasUnsavedChanges()) void localDraft.store({ isToSend: true })
    try {
      const isWhole = await content.isWhole()
      // Meanwhile, the user may have saved a draft, discarded the form, or received an error that prevented filling it.
      isDone = isWhole && page.active && isReady.value && (await draft.enqueue(save))
    } catch (failure) {
      // The router reports pages that fail to load.
      if (!isLoadError(failure)) void errorHandler.errorMessage(failure)
    } finally {
      if (!isDone) localDraft.sendingFailed(!page.active)
      isSubmitting = isSending.value = false
    }
  }

  /** Returns whether the content was sent or stored. If not, the form shows errors or conflicts. */
  async function save(): Promise<boolean> {
    if (isOfTemplate) {
      if (!(await saveAsTemplate())) return false
      finish()
      leave()
      return true
    }
    if (!navigator.onLine) {
      if (!form.check()) return false
      await storeLocally(true)
      markSaved()
      if (page.active) leave()
      return true
    }
    const saved = await files.afterUploads(
      () => (kind.submit ? kind.submit({ ...state, others: editConflicts }, send) : form.submit(send)),
      () => wantsToSend,
    )
    if (!saved) return false
    markSaved()
    if (opened.asking) {
      void linkToOrigin(opened.asking, saved)
      // Only once, or the next start would link it again.
      opened.asking = { url: opened.asking.url }
      void localDraft.store()
    }
    try {
      await showSaved(saved)
    } finally {
      // Only after the next page is shown: if the app is closed before, the next start tells the user that the entry
      // was sent.
      draft.sent()
      localDraft.end()
    }
    return true
  }

  /** Sends the form. Asks the user if the entry was deleted meanwhile, or the draft was sent from another device. */
  async function send(): Promise<Whole | undefined> {
    try {
      return await editConflicts.sendMerged(sendEntry)
    } catch (failure) {
      // The content is then saved as a new entry.
      if (kind.changed && !isGone.value && isNotAccessible(failure)) {
        isGone.value = true
        files.dropEntryFiles()
        return undefined
      }
      if (!errorBody<DraftMissing>(failure).isDraftGone) throw failure
      const text = lang.t('Send this version anyway?', 'templates')
      if (!(await askAboutGoneDraft(text, lang.t('Send', 'ideas')))) return undefined
      draft.reset()
      return send()
    }
  }

  async function sendEntry(): Promise<Whole> {
    const changed = isGone.value ? undefined : kind.changed
    const { path, body: content } = await requests.request(changed, editConflicts.known.value?.editVersion)
    const body = { ...content, ...draft.sentFields() }
    isSending.value = true
    void localDraft.store({ sent: { path, body }, isToSend: undefined })
    try {
      return await ajax(path).change<Whole>(body, { key: localDraft.key })
    } catch (failure) {
      isSending.value = false
      localDraft.sendingFailed(!page.active)
      throw failure
    }
  }

  /**
   * Stores the form on this device until it is online. If there is no space, it lasts only as long as the app is open.
   */
  async function storeLocally(isToSend: boolean) {
    await localDraft.store({ isToSend })
    const isKept = localDrafts.isStored.value
    const next = isToSend
      ? lang.t('There is no connection. You will be asked to send it as soon as there is one.', 'templates')
      : lang.t('There is no connection. You will find it under “Drafts”.', 'templates')
    const warning = lang.t('No answer yet. Keep the app open until there is one.', 'mobileApp')
    const showMessage = () =>
      void confirmModal.showMessage({
        headline: isKept ? lang.t('Kept on this device', 'templates') : lang.t('Not sent yet', 'templates'),
        text: isKept ? next : `${next} ${warning}`,
      })
    // Opens the message after leaving the page: an open dialog would swallow the back step.
    if (page.active) page.run(() => onScopeDispose(showMessage))
    else showMessage()
  }

  async function showSaved(saved: Whole) {
    const { entry } = kind.entryIn(saved)
    intent?.resolve(saved)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item: entry })
    // Only the server knows the entry's position in the lists.
    invalidateLists()
    if (!page.active) return
    // The page that asked for the entry continues with it.
    if (opened.asking?.url) return appHistory.leaveFor(opened.asking.url)
    if (intent?.infos.preventOpening) return
    const { dayID, quorlID } = entry
    const url = getItemURL({ itemType: kind.word(), ID: idOf(entry), taskID: entry.taskID, dayID, quorlID })
    if ((saved as Editing).isLost) {
      if (appHistory.get(-2) === url) appHistory.forgetCurrentPage()
      return void leave()
    }
    if (!isNew) return appHistory.leaveFor(url)
    // If the entry's page can't be loaded, opens the form of the new entry instead.
    await router.replace(url + (kind.newQuery?.() ?? '')).catch(() => router.replace(kind.editUrl(entry)))
  }

  async function saveAsTemplate() {
    const hadUnsavedFiles = files.hasUnsavedFiles()
    const saved = await saveTemplate({
      type: templateKind.value!,
      state,
      others: editConflicts,
      keep: requests.keepTemplate,
    })
    if (!hadUnsavedFiles) {
      // Files that were only uploaded for the template aren't unsaved changes.
      files.markSaved()
      void localDraft.store()
    }
    return saved
  }

  function saveDraft() {
    wantsToSend = false
    return files.afterUploads(async () => {
      await form.whenFilled()
      try {
        if (!(await draft.save())) return undefined
        finish()
      } catch (failure) {
        if (!isNetworkError(failure)) throw failure
        // If the device has no space, a local draft is lost when the app is closed. So mark it to be sent, and the user
        // is asked.
        await storeLocally(!localDrafts.isStored.value)
      }
      return true
    })
  }
  async function discard() {
    wantsToSend = false
    await draft.remove()
    finish()
    // The server would also delete the files itself, but later.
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

  useFormLife({
    title: () => (isOfTemplate ? templateTitles() : kind.titles(quorlID.value))[isNew ? 0 : 1],
    place: () => quorls.getName(quorlID.value),
    // By default, the button says "Send".
    buttonText: () => (isNew && !isOfTemplate && !kind.hasNoRecipients ? '' : lang.t('Save', 'home')),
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
  // Files shared by other apps are added to the open form.
  intentHandler.bindUploadApi(() => (isReady.value ? files.uploadApi.value : undefined))

  return {
    ...state,
    ...content,
    others: editConflicts,
    uploadApi: files.uploadApi,
    isNew,
    isReady,
    isSending,
    templateKind,
    hasTemplates: () =>
      keepsDraft() && (templates.templatesEnabled(templateKind.value!, quorlID.value) || !!content.reopened.value),
    saveAsTemplate: () => files.afterUploads(() => draft.enqueue(saveAsTemplate)),
    offered: localDraft.offered,
    resumeDraft: (storedDraft: LocalDraft) =>
      form.addPending(content.resumeDraft(storedDraft)).catch(errorHandler.errorMessage),
    deleteDraft,
    submit,
    leave,
  }
}

/** The form of any entry, as the page around it uses it. */
export type EntryForm = Omit<ReturnType<typeof useEntryForm<AnyValues, EntryRecord, Answer>>, 'form' | 'entry'> & {
  form: Form
}
