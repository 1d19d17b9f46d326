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
import { errorHandler } from '@/ui/errorHandler.ts'
import type { AnyValues } from '@/ui/inputs/formFields.ts'
import { useForm, type Form } from '@/ui/inputs/useForm.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftGone, Editing, TemplateRecord } from '@api/templates.ts'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { createTemplateModal } from '../templates/createTemplateModal.ts'
import { templates } from '../templates/templates.ts'
import { intentHandler } from '../uploads/intentHandler.ts'
import { begunWith } from './begun.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState, KnownEntry } from './entryFormKind.ts'
import { formFiles } from './formFiles.ts'
import { formCopies, type FormCopy } from './formCopies.ts'
import { formOpening } from './formOpening.ts'
import { formRequests, idOf } from './formRequests.ts'
import { askAboutGoneDraft, useDraft } from './useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useFormCopy } from './useFormCopy.ts'
import { useFormLife } from './useFormLife.ts'
import { useOthers } from './useOthers.ts'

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

  const quorlID = ref<Id>(opened.quorlID ?? '')
  const template = shallowRef<TemplateRecord>()
  const files = formFiles(kind.filesPath, () => ({ quorlID: quorlID.value }))
  const form = useForm<Values>(kind.empty, values => kind.fields(values, state))
  const entry = shallowRef<Entry>()
  const others = useOthers<Values, KnownEntry<Values, Entry>>(form, {
    read: () => content.readKnown(),
    topics: kind.topics,
    workedOut: kind.workedOut,
    taken({ found }, before) {
      entry.value = found.entry
      files.catchUp(found.files, before?.found.files.attachements ?? [])
    },
  })
  /** Leaving now would lose something. */
  const isLoose = () => form.changed || files.areLoose()
  const state: FormState<Values, Entry> = { opened, quorlID, entry, template, form, files, others }

  const leave = () => appHistory.goBack() || router.replace(getAreaURL(kind.word()))
  /** The entry is on its way: what is typed now would not go along. */
  const isSending = ref(false)
  async function sendEntry(path: string, content: object): Promise<Whole> {
    const body = { ...content, ...draft.toSend() }
    isSending.value = true
    void copy.store({ sent: { path, body } })
    try {
      return await ajax(path).change<Whole>(body, { key: copy.key })
    } catch (failure) {
      isSending.value = false
      // Whoever is signed out by then learns at her next login what has become of it.
      if (ajax.getUID()) copy.cameBack(isLeft)
      throw failure
    }
  }
  const requests = formRequests(kind, state, sendEntry)
  const templateKind = computed(() => kind.templateKind?.())
  const keepsDraft = () => Boolean(templateKind.value) && !isOfTemplate
  const draft = useDraft({
    type: () => templateKind.value!,
    isWorthIt: () => keepsDraft() && content.isReady.value && isLoose(),
    snapshot: () => JSON.stringify([form.values, files.names()]),
    keep: former => requests.keepDraft(former),
    kept: () => void copy.store(),
  })
  const copy = useFormCopy({
    draft,
    isWorthIt: () => !isOfTemplate && content.isReady.value && isLoose(),
    about: () => ({ word: kind.word(), title: titleOf(form.values), quorlID: quorlID.value }),
    content: () => ({
      values: form.values,
      ...begunWith(others),
      uploads: files.toKeep(),
      subject: opened.subject,
      template: template.value,
    }),
    files: () => files.uploadApi.value.files(),
  })
  const { wanted } = copy
  const resume = wanted && (() => goOn(wanted))
  const content = useFormContent(kind, state, requests, { draft, leave, resume })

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

  async function discard() {
    await draft.drop()
    end()
    // Otherwise the server does so by itself, only later.
    files.uploadApi.value.discard().catch(() => {})
  }

  /** With what she had left in the middle. */
  const goOn = (former: FormCopy) => copy.take(former, waiting => fillAgain(former, waiting))
  async function fillAgain(former: FormCopy, waiting: File[]): Promise<void> {
    const { draftID, draftItemID, draftVersion, draftKey, word, quorlID: place, content: kept } = former
    // The server has all of it.
    if (!kept) return content.openDraft(draftID!)
    draft.goOn({ draftID, draftItemID, draftVersion, draftKey })
    kind.resume?.(word)
    quorlID.value = place
    template.value = kept.template
    opened.subject = kept.subject
    files.goOn(kept.uploads)
    if (kind.changed) content.goOnWith(kept.values as Partial<Values>, kept)
    else Object.assign(form.values, kept.values)
    void files.uploadApi.value.uploadAll(waiting)
  }

  /** Asks for its name first. */
  async function saveAsTemplate(): Promise<TemplateRecord | undefined> {
    const type = templateKind.value!
    // How it is called and who may use it, somebody else may have changed since the form was opened.
    const former = editTemplateID
      ? await templates.getTemplateByID(editTemplateID).then(
          answer => answer.template,
          () => template.value,
        )
      : undefined
    const { title, headline = title } = form.values as AnyValues
    const dialog = createTemplateModal.open({
      type,
      quorlID: quorlID.value,
      template: former,
      categoryID: opened.templateCategoryID,
      title: headline,
      async save(settings) {
        const hidden = await others.sendAfterOthers(() => requests.keepTemplate(former?.itemID))
        // What others have written stands in the form below.
        if (!hidden) return void dialog.dismiss()
        const { itemID, quorlID, options } = hidden
        const record = {
          itemID,
          quorlID,
          options,
          itemType: type,
          ...settings,
          ...(former && { templateID: former.ID }),
        }
        return (await templates.editTemplate(type, record)).template
      },
    })
    const saved = await dialog.result.catch(() => undefined)
    if (saved && !isOfTemplate) template.value = saved
    return saved
  }

  async function deleteDraft() {
    const isSure = await confirmModal.askToDelete({
      headline: lang.t('Delete draft', 'templates'),
      text: lang.t('Do you really want to delete this draft?', 'templates'),
    })
    if (!isSure) return
    try {
      await discard()
      leave()
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    }
  }

  /** What somebody has deleted meanwhile becomes an entry of its own. */
  async function send(): Promise<Whole | undefined> {
    const { isGone } = content
    try {
      return await others.sendAfterOthers(() => requests.send(isGone.value ? undefined : kind.changed))
    } catch (failure) {
      if (kind.changed && !isGone.value && isGoneFor(failure)) {
        isGone.value = true
        return undefined
      }
      if (!answerOf<DraftGone>(failure).isDraftGone) throw failure
      const text = lang.t('Send what stands here all the same?', 'templates')
      if (!(await askAboutGoneDraft(text, lang.t('Send', 'ideas')))) return undefined
      draft.forget()
      return send()
    }
  }
  const save = () => files.whenThere(() => (kind.submit ? kind.submit(state, send) : form.submit(send)))

  /** Without a connection it stays here until there is one. */
  async function keepHere(isToSend: boolean): Promise<boolean> {
    await copy.store({ isToSend })
    if (!formCopies.isKept.value) return false
    const tell = () =>
      confirmModal.tell({
        headline: lang.t('Kept on this device', 'templates'),
        text: isToSend
          ? lang.t('There is no connection. As soon as there is one, you are asked to send it.', 'templates')
          : lang.t('There is no connection. You find it under “Drafts”.', 'templates'),
      })
    // A message that is open would take the way back for itself.
    if (isLeft) void tell()
    else afterwards = tell
    return true
  }

  async function showSaved(saved: Whole & Editing) {
    const found = kind.entryIn(saved)
    const { entry } = found
    intent?.resolve(saved)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item: entry })
    // Where it stands in them, only the server knows.
    readListsAgain()
    // Whoever asked for the entry goes on with it.
    if (intent?.infos.preventOpening) return
    const { dayID, quorlID } = entry
    const url = getItemURL({ itemType: kind.word(), ID: idOf(entry), taskID: entry.taskID, dayID, quorlID })
    if (!isNew) return appHistory.leaveFor(url)
    // Where its screen doesn't come, she stays with the form of what she has just made.
    await router.replace(url + (kind.newQuery?.() ?? '')).catch(async failure => {
      await router.replace(kind.editUrl(entry))
      throw failure
    })
  }

  const { submit, busy } = useFormLife<{ saved?: Whole; isKept?: boolean }>({
    title: () => (isOfTemplate ? templateTitles() : kind.titles(quorlID.value))[isNew ? 0 : 1],
    place: () => quorls.getName(quorlID.value),
    // The button says "Send" by itself.
    buttonText: () => (isNew && !isOfTemplate && !kind.isOnlySaved ? '' : lang.t('Save', 'home')),
    isReady: () => content.isReady.value,
    isChanged: isLoose,
    draft,
    isSending,
    saveDraft: () =>
      keepsDraft()
        ? files.whenThere(async () => {
            try {
              if (!(await draft.save())) return undefined
              end()
              return true
            } catch (failure) {
              if (!isOffline(failure) || !(await keepHere(false))) throw failure
              return true
            }
          })
        : undefined,
    keepsDraft,
    discard,
    async save() {
      if (isOfTemplate) return (await saveAsTemplate()) && {}
      if (!navigator.onLine) {
        if (!form.check()) return undefined
        if (await keepHere(true)) return { isKept: true }
      }
      const saved = await save()
      return saved && { saved }
    },
    async done({ saved, isKept }) {
      if (isKept) {
        settle()
        return isLeft || leave()
      }
      draft.sent()
      end()
      if (isLeft) return
      try {
        await (saved ? showSaved(saved) : leave())
      } catch (failure) {
        // Of a screen that doesn't come, the router tells.
        if (!isNotLoaded(failure)) throw failure
      } finally {
        isSending.value = false
      }
    },
  })
  let isLeft = false
  /** What she is told once she has left. */
  let afterwards: (() => unknown) | undefined
  onScopeDispose(() => {
    isLeft = true
    afterwards?.()
    intent?.reject('cancel')
  })
  // What other apps share goes into the open form.
  intentHandler.bindUploadApi(() => (content.isReady.value ? files.uploadApi.value : undefined))

  return {
    ...state,
    ...content,
    uploadApi: files.uploadApi,
    isNew,
    templateKind,
    hasTemplates: () =>
      keepsDraft() && (templates.templatesEnabled(templateKind.value!, quorlID.value) || !!content.reopened.value),
    saveAsTemplate: () => files.whenThere(() => draft.inTurn(saveAsTemplate)),
    offered: copy.offered,
    goOn: (former: FormCopy) => goOn(former).catch(errorHandler.errorMessage),
    isSending,
    deleteDraft,
    submit,
    busy,
    leave,
  }
}

/** What the page around any form shows and does. */
export type EntryForm = Omit<ReturnType<typeof useEntryForm<AnyValues, EntryRecord, Answer>>, 'form' | 'entry'> & {
  form: Form
}
