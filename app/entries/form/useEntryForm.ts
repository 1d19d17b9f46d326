import { events } from '@/core/events.ts'
import { getAreaURL, getItemURL } from '@/core/house/entryTypes.ts'
import { quorls } from '@/core/house/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { FailedReply } from '@/core/requests/reply.ts'
import { answerOf, isOffline } from '@/core/requests/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { AnyValues } from '@/ui/inputs/formFields.ts'
import { useForm, type Form } from '@/ui/inputs/useForm.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import type { EditConflict, TemplateRecord } from '@api/templates.ts'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { createTemplateModal } from '../templates/createTemplateModal.ts'
import { templates } from '../templates/templates.ts'
import { intentHandler } from '../uploads/intentHandler.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState } from './entryFormKind.ts'
import { formFiles } from './formFiles.ts'
import { formCopies, type FormCopy } from './formCopies.ts'
import { formOpening } from './formOpening.ts'
import { formRequests, idOf } from './formRequests.ts'
import { useDraft } from './useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useFormCopy } from './useFormCopy.ts'
import { useFormLife } from './useFormLife.ts'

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
  let isGivenUp = false
  const isChanged = () => !isGivenUp && (form.changed || files.uploadApi.value.ticket !== null)
  const state: FormState<Values, Entry> = {
    opened,
    quorlID,
    entry: shallowRef(),
    template,
    form,
    files,
    editVersion: ref(),
    isChanged,
  }

  const leave = () => appHistory.goBack() || router.replace(getAreaURL(kind.word()))
  /** The entry is on its way: what is typed now would not go along. */
  const isSending = ref(false)
  async function sendEntry(path: string, body: object): Promise<Whole> {
    isSending.value = true
    void copy.store({ sent: { path, body } })
    try {
      return await ajax(path).change<Whole>(body, { key: copy.key })
    } catch (failure) {
      // Whoever is signed out by then learns at her next login what has become of it.
      if (ajax.getUID()) copy.cameBack(isLeft)
      if (kind.changed && (failure as FailedReply).status === 404) content.isGone.value = true
      throw failure
    } finally {
      isSending.value = false
    }
  }
  const requests = formRequests(kind, state, sendEntry)
  const templateKind = computed(() => kind.templateKind?.())
  const keepsDraft = () => Boolean(templateKind.value) && !isOfTemplate
  const draft = useDraft({
    type: () => templateKind.value!,
    isWorthIt: () => keepsDraft() && content.isReady.value && isChanged(),
    snapshot: () => JSON.stringify([form.values, files.uploadApi.value.uploaded.map(({ ID }) => ID)]),
    async keep(former) {
      const { options, ...hidden } = await requests.keep('draft', former)
      return { ...hidden, options: { ...options, originalTemplateID: template.value?.ID } }
    },
  })
  const copy = useFormCopy({
    draft,
    isWorthIt: () => !isOfTemplate && content.isReady.value && isChanged(),
    about: () => ({ word: kind.word(), title: titleOf(form.values), quorlID: quorlID.value }),
    content() {
      const touched = form.touched()
      const former = Object.fromEntries(
        touched.flatMap(name => (name in form.former ? [[name, form.former[name]!]] : [])),
      )
      const knows = { former, editVersion: state.editVersion.value }
      return { values: form.values, touched, ...knows, uploads: files.toKeep(), subject: opened.subject }
    },
    files: () => files.uploadApi.value.files(),
  })
  const { wanted } = copy
  const resume = wanted && (() => goOn(wanted))
  const content = useFormContent(kind, state, requests, { draft, leave, resume })

  /** With what she had left in the middle. */
  const goOn = (former: FormCopy) => copy.take(former, waiting => fillAgain(former, waiting))
  async function fillAgain(former: FormCopy, waiting: File[]) {
    const { draftID, word, content: kept } = former
    // Where the draft is gone, or can't be reached, the device has what it lacked.
    if (draftID && String(draftID) !== String(opened.draftID)) {
      await content.openDraft(draftID).catch(failure => {
        if (!kept) throw failure
      })
    }
    if (!kept) return
    kind.resume?.(word)
    quorlID.value = former.quorlID
    opened.subject = kept.subject
    files.goOn(kept.uploads)
    const values = Object.entries(kept.values)
    const isChange = state.entry.value && kind.changed
    await content.others.allThere().catch(() => undefined)
    const own = isChange ? values.filter(([name]) => kept.touched.includes(name)) : values
    Object.assign(form.values, Object.fromEntries(own))
    if (isChange && kept.former) {
      // What others have saved since she began has to meet her words, as if she had never been away.
      form.setFormer(kept.former)
      state.editVersion.value = kept.editVersion
    }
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
    let conflict: unknown
    const dialog = createTemplateModal.open({
      type,
      quorlID: quorlID.value,
      template: former,
      categoryID: opened.templateCategoryID,
      title: headline,
      async save(settings) {
        const keep = () => requests.keep('template', former?.itemID)
        const hidden = await content.others.sendAfterOthers(keep).catch(failure => {
          if (answerOf<EditConflict>(failure).changedBy) {
            conflict = failure
            dialog.dismiss()
          }
          throw failure
        })
        const record = { ...hidden, itemType: type, ...settings, ...(former && { templateID: former.ID }) }
        return (await templates.editTemplate(type, record)).template
      },
    })
    const saved = await dialog.result.catch(() => undefined)
    // What others have written stands in the form.
    if (conflict) await form.submit(() => Promise.reject(conflict))
    if (saved && !isOfTemplate) template.value = saved
    return saved
  }

  async function deleteDraft() {
    const isSure = await confirmModal.ask({
      headline: lang.t('Delete draft', 'templates'),
      text: lang.t('Do you really want to delete this draft?', 'templates'),
      yes: lang.t('Delete', 'templates'),
      danger: true,
    })
    if (!isSure) return
    try {
      await draft.drop()
      copy.end()
      isGivenUp = true
      leave()
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    }
  }

  /** What somebody else has changed since the draft was kept stays, and what she has deleted, too: this becomes an entry of its own. */
  function save(): Promise<Whole | undefined> {
    const send = () =>
      content.others.sendAfterOthers(() =>
        requests.send(content.hasConflict.value || content.isGone.value ? undefined : kind.changed),
      )
    return files.whenThere(() => (kind.submit ? kind.submit(state, send) : form.submit(send)))
  }

  /** Without a connection it stays here until there is one. */
  async function keepHere(isToSend: boolean): Promise<boolean> {
    await copy.store({ isToSend })
    if (!formCopies.isKept.value) return false
    void confirmModal.tell({
      headline: lang.t('Kept on this device', 'templates'),
      text: isToSend
        ? lang.t('There is no connection. As soon as there is one, you are asked to send it.', 'templates')
        : lang.t('There is no connection. You find it under “Drafts”.', 'templates'),
    })
    return true
  }

  async function showSaved(saved: Whole) {
    const { entry } = kind.entryIn(saved)
    intent?.resolve(saved)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item: entry })
    // Where it stands in them, only the server knows.
    readListsAgain()
    // Whoever asked for the entry goes on with it.
    if (intent?.infos.preventOpening) return
    const { dayID, quorlID } = entry
    const url = getItemURL({ itemType: kind.word(), ID: idOf(entry), taskID: entry.taskID, dayID, quorlID })
    if (isNew) await router.replace(url + (kind.newQuery?.() ?? ''))
    else await appHistory.leaveFor(url)
  }

  const { submit, busy } = useFormLife<{ saved?: Whole; isKept?: boolean }>({
    title: () => (isOfTemplate ? templateTitles() : kind.titles(quorlID.value))[isNew ? 0 : 1],
    place: () => quorls.getName(quorlID.value),
    // The button says "Send" by itself.
    buttonText: () => (isNew && !isOfTemplate && !kind.isOnlySaved ? '' : lang.t('Save', 'home')),
    isReady: () => content.isReady.value,
    isChanged,
    draft,
    isSending,
    saveDraft: () =>
      keepsDraft()
        ? files.whenThere(async () => {
            try {
              await draft.save()
              copy.end()
              return true
            } catch (failure) {
              if (!isOffline(failure) || !(await keepHere(false))) throw failure
              return true
            }
          })
        : undefined,
    keepsDraft,
    async discard() {
      await draft.drop()
      copy.end()
    },
    async save() {
      if (isOfTemplate) return (await saveAsTemplate()) && {}
      if (!navigator.onLine) {
        if (!form.check()) return undefined
        if (await keepHere(true)) return { isKept: true }
      }
      const saved = await save()
      return saved && { saved }
    },
    done({ saved, isKept }) {
      if (!isKept) {
        copy.end()
        // What is left of it can be deleted in the list of drafts.
        void draft.drop().catch(() => undefined)
      }
      if (isLeft) return undefined
      return saved ? showSaved(saved) : leave()
    },
  })
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    intent?.reject('cancel')
  })
  // What other apps share goes into the open form.
  intentHandler.bindUploadApi(() => (content.isReady.value ? files.uploadApi.value : undefined))

  return {
    ...state,
    ...content,
    follow: content.others.follow,
    changedBy: content.others.changedBy,
    uploadApi: files.uploadApi,
    isNew,
    templateKind,
    hasTemplates: () =>
      keepsDraft() && (templates.templatesEnabled(templateKind.value!, quorlID.value) || !!content.reopened.value),
    saveAsTemplate: () => files.whenThere(() => draft.inTurn(saveAsTemplate)),
    offered: copy.offered,
    hideOffer: copy.hideOffer,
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
