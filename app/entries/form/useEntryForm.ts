import { events } from '@/core/events.ts'
import { getAreaURL, getItemURL } from '@/core/house/entryTypes.ts'
import { quorls } from '@/core/house/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { AnyValues } from '@/ui/inputs/formFields.ts'
import { useForm, type Form } from '@/ui/inputs/useForm.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { createTemplateModal } from '../templates/createTemplateModal.ts'
import { templates } from '../templates/templates.ts'
import { intentHandler } from '../uploads/intentHandler.ts'
import type { EntryFormKind, EntryName, EntryRecord, FormState } from './entryFormKind.ts'
import { formFiles } from './formFiles.ts'
import { formOpening } from './formOpening.ts'
import { formRequests, idOf } from './formRequests.ts'
import { useDraft } from './useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useFormLife } from './useFormLife.ts'

const templateTitles = () => [lang.t('New template', 'templates'), lang.t('Edit template', 'templates')] as const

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
  const state: FormState<Values, Entry> = { opened, quorlID, entry: shallowRef(), template, form, files, isChanged }

  const leave = () => appHistory.goBack() || router.replace(getAreaURL(kind.word()))
  const requests = formRequests(kind, state)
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
  const content = useFormContent(kind, state, requests, { draft, leave })

  /** Asks for its name first. */
  async function saveAsTemplate(): Promise<TemplateRecord | undefined> {
    const type = templateKind.value!
    const former = editTemplateID ? template.value : undefined
    const { title, headline = title } = form.values as AnyValues
    const saved = await createTemplateModal
      .open({
        type,
        quorlID: quorlID.value,
        template: former,
        categoryID: opened.templateCategoryID,
        title: headline,
        async save(settings) {
          const hidden = await requests.keep('template', former?.itemID)
          const record = { ...hidden, itemType: type, ...settings, ...(former && { templateID: former.ID }) }
          return (await templates.editTemplate(type, record)).template
        },
      })
      .result.catch(() => undefined)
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
      isGivenUp = true
      leave()
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    }
  }

  /** An entry that somebody else has changed since the draft was kept stays, and this becomes one of its own. */
  function save(): Promise<Whole | undefined> {
    const send = () => requests.send(content.hasConflict.value ? undefined : kind.changed)
    return files.whenThere(() => (kind.submit ? kind.submit(state, send) : form.submit(send)))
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

  const { submit, busy } = useFormLife<{ saved?: Whole }>({
    title: () => (isOfTemplate ? templateTitles() : kind.titles(quorlID.value))[isNew ? 0 : 1],
    place: () => quorls.getName(quorlID.value),
    // The button says "Send" by itself.
    buttonText: () => (isNew && !isOfTemplate && !kind.isOnlySaved ? '' : lang.t('Save', 'home')),
    isReady: () => content.isReady.value,
    isChanged,
    draft,
    keepsDraft,
    async save() {
      if (isOfTemplate) return (await saveAsTemplate()) && {}
      const saved = await save()
      return saved && { saved }
    },
    done: ({ saved }) => (saved ? showSaved(saved) : leave()),
  })
  onScopeDispose(() => intent?.reject('cancel'))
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
    saveAsTemplate: () => draft.inTurn(saveAsTemplate),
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
