import { appHistory } from '@/core/appHistory.ts'
import { getItemURL } from '@/core/entryTypes.ts'
import { events } from '@/core/events.ts'
import { router } from '@/core/router.ts'
import { useDraft } from '@/entries/form/useDraft.ts'
import { useEditLock } from '@/entries/form/useEditLock.ts'
import { useFormLife } from '@/entries/form/useFormLife.ts'
import { createTemplateModal } from '@/entries/templates/createTemplateModal.ts'
import { templates } from '@/entries/templates/templates.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { onScopeDispose, watch } from 'vue'
import { listOf } from '../taskKinds.ts'
import { openedForm, type SavedTask } from './openedForm.ts'
import { isTask } from './taskForm.ts'
import { taskFormState } from './taskFormState.ts'
import { useExtraFields } from './useExtraFields.ts'
import { useReaders } from './useReaders.ts'
import { useSameEntries } from './useSameEntries.ts'
import { useTaskContent } from './useTaskContent.ts'
import { useTaskSaving } from './useTaskSaving.ts'
import { useTypeDefaults } from './useTypeDefaults.ts'

const patience = 4000

const titles: Record<string, () => [create: string, change: string]> = {
  WALK: () => [lang.t('New walkthrough', 'tasks'), lang.t('Edit walkthrough', 'tasks')],
  INSPECTION: () => [lang.t('New inspection', 'tasks'), lang.t('Edit inspection', 'tasks')],
  REPAIR: () => [lang.t('New repair order', 'tasks'), lang.t('Edit repair order', 'tasks')],
  GUEST: () => [lang.t('New guest request', 'tasks'), lang.t('Edit guest request', 'tasks')],
}
const taskTitles = (): [string, string] => [lang.t('New task', 'tasks'), lang.t('Edit task', 'tasks')]

/** Writing and changing tasks, walks, inspections, repairs, guest requests and the entries of tools. */
export function useTaskForm() {
  const opened = openedForm()
  const { changed, intent } = opened
  const isOfTemplate = Boolean(opened.editTemplateID || opened.createTemplate)
  const isNew = !changed && !opened.editTemplateID

  const state = taskFormState(opened)
  const { form, type, kind, list, uploadApi, templateKind, template } = state
  const leave = () => appHistory.goBack() || router.replace(listOf(type.value))

  const { path } = useTypeDefaults(state, isNew)
  useExtraFields(state, path)
  useReaders(state)
  const same = useSameEntries({
    type,
    kind,
    category: () => (isNew ? form.values.category : []),
    location: () => (isNew ? form.values.location : []),
  })

  const saving = useTaskSaving(state)
  let isGivenUp = false
  const isChanged = () => !isGivenUp && (form.changed || list.isChanged() || uploadApi.value.ticket !== null)
  const keepsDraft = () => Boolean(templateKind.value) && !isOfTemplate
  const draft = useDraft({
    type: () => templateKind.value!,
    isWorthIt: () => keepsDraft() && content.isReady.value && isChanged(),
    snapshot: () => JSON.stringify([form.values, list.written(), uploadApi.value.uploaded.map(({ ID }) => ID)]),
    store: saving.storeDraft,
  })
  const content = useTaskContent(state, draft, useEditLock(leave))

  const titleOf = (at: 0 | 1) => {
    if (isOfTemplate) return [lang.t('New template', 'templates'), lang.t('Edit template', 'templates')][at]!
    const { tool } = kind.value
    const own = tool && [tool.titleCreate, tool.titleEdit][at]
    return own || (titles[type.value] ?? taskTitles)()[at]
  }

  /** A picture that is nearly there is worth a moment. */
  const uploadsSettle = () =>
    new Promise<void>(done => {
      const isSettled = () => uploadApi.value.uploading.every(({ state: at }) => at === 'failed')
      watch(isSettled, is => is && done(), { immediate: true })
      setTimeout(done, patience)
    })

  async function saveEntry(): Promise<SavedTask | undefined> {
    await uploadsSettle()
    if (!uploadApi.value.uploadIsReady()) {
      let saved: SavedTask | undefined
      await uploadApi.value.notReadyAlert(async () => {
        saved = await saving.save(content.hasConflict.value)
      })
      return saved
    }
    return saving.save(content.hasConflict.value)
  }

  /** Asks for its name first. */
  async function saveAsTemplate(): Promise<TemplateRecord | undefined> {
    const type = templateKind.value!
    const former = opened.editTemplateID ? template.value : undefined
    const saved = await createTemplateModal
      .open({
        type,
        quorlID: state.quorlID.value,
        template: former,
        categoryID: opened.templateCategoryID,
        title: form.values.headline,
        async save(settings) {
          const content = await saving.storeTemplate(former?.itemID)
          const request = { ...content, ...settings, ...(former && { templateID: former.ID }) }
          return (await templates.editTemplate(type, request)).template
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

  async function showSaved(answer: SavedTask | TemplateRecord) {
    if (!('event' in answer)) return leave()
    const { event } = answer
    intent?.resolve(answer)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item: event })
    // Where it stands in them, only the server knows.
    readListsAgain()
    // Whoever asked for the entry goes on with it.
    if (intent?.infos.preventOpening) return
    const url = getItemURL({ itemType: event.type, taskID: event.taskID, dayID: event.dayID, quorlID: event.quorlID })
    if (isNew) await router.replace(isTask(type.value) ? `${url}?fromCreate=create` : url)
    else await appHistory.leaveFor(url)
  }

  const { submit, busy } = useFormLife<SavedTask | TemplateRecord>({
    title: () => titleOf(isNew ? 0 : 1),
    place: () => state.quorlName.value,
    buttonText: () => (isNew && !isOfTemplate ? '' : lang.t('Save', 'tasks')),
    isReady: () => content.isReady.value,
    isChanged,
    draft,
    keepsDraft,
    save: isOfTemplate ? saveAsTemplate : saveEntry,
    done: showSaved,
  })
  onScopeDispose(() => intent?.reject('cancel'))

  return {
    ...state,
    ...content,
    isNew,
    isOfTemplate,
    hasTemplates: () =>
      keepsDraft() && (templates.templatesEnabled(templateKind.value!, state.quorlID.value) || content.reopened.value),
    template,
    draft,
    same,
    saveAsTemplate: () => draft.inTurn(saveAsTemplate),
    deleteDraft,
    submit,
    busy,
    leave,
  }
}

export type TaskFormApi = ReturnType<typeof useTaskForm>
