import { events } from '@/core/events.ts'
import { getAreaURL, getItemURL } from '@/core/house/entryTypes.ts'
import { quorls } from '@/core/house/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { isNotLoaded } from '@/core/pages/lazy.ts'
import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { answerOf, isGoneFor, isOffline } from '@/core/requests/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { useForm, type Form } from '@/ui/forms/useForm.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftGone, Editing, TemplateRecord } from '@api/entries/templates.ts'
import { computed, getCurrentScope, onScopeDispose, ref, shallowRef } from 'vue'
import { templates } from '../templates/templates.ts'
import { intentHandler } from './intentHandler.ts'
import { tellAsker } from '../drafts/asking.ts'
import { begunWith, longestInDraft } from '../drafts/begun.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState, OthersOf } from './entryFormKind.ts'
import { formFiles } from '../drafts/formFiles.ts'
import { formCopies, type FormCopy } from '../drafts/formCopies.ts'
import { formOpening } from './formOpening.ts'
import { formRequests, idOf } from './formRequests.ts'
import { saveTemplate } from './saveTemplate.ts'
import { askAboutGoneDraft, askToDeleteDraft, useDraft } from '../drafts/useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useFormCopy } from '../drafts/useFormCopy.ts'
import { useFormLife } from './useFormLife.ts'
import { useOthers } from '../conflicts/useOthers.ts'

const templateTitles = () => [lang.t('New template', 'templates'), lang.t('Edit template', 'templates')] as const

const titleOf = (values: object) => {
  const { name, title = name, headline = title } = values as AnyValues
  return String(headline ?? '').trim()
}

/**
 * The form of an entry, whatever its kind: it opens, keeps a draft, lets nobody leave unasked, is saved, and leads on.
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

  /** It is filled, and can be changed. */
  const isReady = ref(false)
  /** The entry is on its way: what is typed now would not go along. */
  const isSending = ref(false)
  /** Leaving now would lose something. */
  const isLoose = () => form.changed || files.areLoose()
  /** She may leave while it is being sent. */
  const page = getCurrentScope()!
  const leave = () => appHistory.goBack() || router.replace(getAreaURL(kind.word()))

  const requests = formRequests(kind, state)
  const others: OthersOf<Values, Entry> = useOthers(form, {
    read: requests.readKnown,
    topics: kind.topics,
    workedOut: kind.workedOut,
    taken({ found }) {
      entry.value = found.entry
      files.catchUp(found.files)
    },
  })
  const draft = useDraft({
    type: () => templateKind.value!,
    isWorthIt: () => keepsDraft() && isReady.value && isLoose(),
    snapshot: () => JSON.stringify([form.values, files.names()]),
    keep: former => requests.keepDraft(former, begunWith(others, longestInDraft)),
  })
  const copy = useFormCopy({
    draft,
    isWorthIt: () => !isOfTemplate && isReady.value && isLoose(),
    about: () => ({ word: kind.word(), title: titleOf(form.values), quorlID: quorlID.value, asking: opened.asking }),
    content: () => ({
      values: form.values,
      ...begunWith(others),
      uploads: files.toKeep(),
      subject: opened.subject,
      template: template.value,
    }),
    files: () => files.uploadApi.value.files(),
  })
  const content = useFormContent(kind, state, { requests, others, draft, copy, isReady, leave })
  const { isGone } = content

  /** What stands in it is taken care of. */
  function settle() {
    form.settle()
    files.settle()
  }
  /** It is sent, put away as a draft, or given up. */
  function end() {
    settle()
    copy.end()
  }

  let isSubmitting = false
  /** Whoever puts the form away or gives it up before it has left doesn't want it sent any more. */
  let isWanted = false
  /**
   * "Send" or "Save". What fails leaves the form as it is, and says why: at a field, above the form, or in a message. Where
   * the answer gets lost, it is sent again until the server has said yes or no, by the next start of the app if need be.
   */
  async function submit() {
    if (isSubmitting || !isReady.value) return
    isSubmitting = isWanted = true
    let isDone = false
    // It may have to wait for a picture. Should the app end meanwhile, the next start says that it isn't sent.
    if (!isOfTemplate && isLoose()) void copy.store({ isToSend: true })
    try {
      const isWhole = await content.isWhole()
      // She has put it away or given it up meanwhile, or sees why it can't be filled.
      isDone = isWhole && page.active && isReady.value && (await draft.inTurn(save))
    } catch (failure) {
      // Of a screen that doesn't come, the router tells.
      if (!isNotLoaded(failure)) void errorHandler.errorMessage(failure)
    } finally {
      if (!isDone) copy.cameBack(!page.active)
      isSubmitting = isSending.value = false
    }
  }

  /** Tells whether it is taken care of. Otherwise the form shows what is wrong, or is to be decided first. */
  async function save(): Promise<boolean> {
    if (isOfTemplate) {
      if (!(await saveAsTemplate())) return false
      end()
      leave()
      return true
    }
    if (!navigator.onLine) {
      if (!form.check()) return false
      await keepHere(true)
      settle()
      if (page.active) leave()
      return true
    }
    const saved = await files.whenThere(
      () => (kind.submit ? kind.submit({ ...state, others }, send) : form.submit(send)),
      () => isWanted,
    )
    if (!saved) return false
    settle()
    if (opened.asking) {
      void tellAsker(opened.asking, saved)
      // Once: otherwise the next start would tell it again.
      opened.asking = { url: opened.asking.url }
      void copy.store()
    }
    try {
      await showSaved(saved)
    } finally {
      // Not before she sees it: when the app ends on the way there, the next start tells her that it was sent.
      draft.sent()
      copy.end()
    }
    return true
  }

  /** Asks where somebody else was faster: with the entry, by deleting it, or with the draft on another device. */
  async function send(): Promise<Whole | undefined> {
    try {
      return await others.sendAfterOthers(sendEntry)
    } catch (failure) {
      // What she has written becomes an entry of its own.
      if (kind.changed && !isGone.value && isGoneFor(failure)) {
        isGone.value = true
        files.entryIsGone()
        return undefined
      }
      if (!answerOf<DraftGone>(failure).isDraftGone) throw failure
      const text = lang.t('Send this version anyway?', 'templates')
      if (!(await askAboutGoneDraft(text, lang.t('Send', 'ideas')))) return undefined
      draft.forget()
      return send()
    }
  }

  async function sendEntry(): Promise<Whole> {
    const changed = isGone.value ? undefined : kind.changed
    const { path, body: content } = await requests.request(changed, others.known.value?.editVersion)
    const body = { ...content, ...draft.toSend() }
    isSending.value = true
    void copy.store({ sent: { path, body }, isToSend: undefined })
    try {
      return await ajax(path).change<Whole>(body, { key: copy.key })
    } catch (failure) {
      isSending.value = false
      copy.cameBack(!page.active)
      throw failure
    }
  }

  /** Without a connection it stays here until there is one: on a full phone only as long as the app is open. */
  async function keepHere(isToSend: boolean) {
    await copy.store({ isToSend })
    const isKept = formCopies.isKept.value
    const next = isToSend
      ? lang.t('There is no connection. You will be asked to send it as soon as there is one.', 'templates')
      : lang.t('There is no connection. You will find it under “Drafts”.', 'templates')
    const warning = lang.t('No answer yet. Keep the app open until there is one.', 'mobileApp')
    const tell = () =>
      void confirmModal.tell({
        headline: isKept ? lang.t('Kept on this device', 'templates') : lang.t('Not sent yet', 'templates'),
        text: isKept ? next : `${next} ${warning}`,
      })
    // A message that is open would take the way back for itself.
    if (page.active) page.run(() => onScopeDispose(tell))
    else tell()
  }

  async function showSaved(saved: Whole) {
    const { entry } = kind.entryIn(saved)
    intent?.resolve(saved)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item: entry })
    // Where it stands in them, only the server knows.
    readListsAgain()
    if (!page.active) return
    // Whoever asked for the entry goes on with it.
    if (opened.asking?.url) return appHistory.leaveFor(opened.asking.url)
    if (intent?.infos.preventOpening) return
    const { dayID, quorlID } = entry
    const url = getItemURL({ itemType: kind.word(), ID: idOf(entry), taskID: entry.taskID, dayID, quorlID })
    if ((saved as Editing).isLost) {
      if (appHistory.get(-2) === url) appHistory.forgetCurrentPage()
      return void leave()
    }
    if (!isNew) return appHistory.leaveFor(url)
    // Where its screen doesn't come, she stays with the form of what she has just made.
    await router.replace(url + (kind.newQuery?.() ?? '')).catch(() => router.replace(kind.editUrl(entry)))
  }

  async function saveAsTemplate() {
    const wereLoose = files.areLoose()
    const saved = await saveTemplate({ type: templateKind.value!, state, others, keep: requests.keepTemplate })
    if (!wereLoose) {
      // What the template got of them is no change that she would lose.
      files.settle()
      void copy.store()
    }
    return saved
  }

  function saveDraft() {
    isWanted = false
    return files.whenThere(async () => {
      await form.whenFilled()
      try {
        if (!(await draft.save())) return undefined
        end()
      } catch (failure) {
        if (!isOffline(failure)) throw failure
        // What a full phone loses with the end of the app isn't left to her memory.
        await keepHere(!formCopies.isKept.value)
      }
      return true
    })
  }
  async function discard() {
    isWanted = false
    await draft.drop()
    end()
    // Otherwise the server does so by itself, only later.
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
    // The button says "Send" by itself.
    buttonText: () => (isNew && !isOfTemplate && !kind.isOnlySaved ? '' : lang.t('Save', 'home')),
    isReady,
    isSending,
    isLoose,
    draft,
    keepsDraft,
    saveDraft,
    discard,
    submit,
  })
  onScopeDispose(() => intent?.reject('cancel'))
  // What other apps share goes into the open form.
  intentHandler.bindUploadApi(() => (isReady.value ? files.uploadApi.value : undefined))

  return {
    ...state,
    ...content,
    others,
    uploadApi: files.uploadApi,
    isNew,
    isReady,
    isSending,
    templateKind,
    hasTemplates: () =>
      keepsDraft() && (templates.templatesEnabled(templateKind.value!, quorlID.value) || !!content.reopened.value),
    saveAsTemplate: () => files.whenThere(() => draft.inTurn(saveAsTemplate)),
    offered: copy.offered,
    goOn: (former: FormCopy) => form.awaits(content.goOn(former)).catch(errorHandler.errorMessage),
    deleteDraft,
    submit,
    leave,
  }
}

/** What the page around any form shows and does. */
export type EntryForm = Omit<ReturnType<typeof useEntryForm<AnyValues, EntryRecord, Answer>>, 'form' | 'entry'> & {
  form: Form
}
