import { appHistory } from '@/core/appHistory.ts'
import { getItemURL } from '@/core/entryTypes.ts'
import { router } from '@/core/router.ts'
import { useEditLock } from '@/entries/form/useEditLock.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { lang } from '@/i18n/lang.ts'
import type { TaskDetailAnswer } from '@api/tasks.ts'
import { listOf } from '../taskKinds.ts'
import { openedForm, type SavedTask } from './openedForm.ts'
import { taskContent } from './taskContent.ts'
import { isTask } from './taskForm.ts'
import { taskFormState } from './taskFormState.ts'
import { useExtraFields } from './useExtraFields.ts'
import { useReaders } from './useReaders.ts'
import { useSameEntries } from './useSameEntries.ts'
import { useTaskSaving } from './useTaskSaving.ts'
import { useTypeDefaults } from './useTypeDefaults.ts'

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
  const isNew = !opened.changed && !opened.editTemplateID
  const state = taskFormState(opened)
  const { form, type, kind, list, files, quorlID, template, templateKind } = state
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
  const entryForm = useEntryForm<TaskDetailAnswer, SavedTask>({
    files,
    ...taskContent(state, useEditLock(leave)),
    opened,
    isChange: Boolean(opened.changed),
    kind: templateKind,
    quorlID: () => quorlID.value,
    template,
    titles() {
      const [create, change] = (titles[type.value] ?? taskTitles)()
      const { tool } = kind.value
      return [tool?.titleCreate || create, tool?.titleEdit || change]
    },
    entryTitle: () => form.values.headline,
    place: () => state.quorlName.value,
    saveText: () => lang.t('Save', 'tasks'),
    isChanged: () => form.changed || list.isChanged() || files.uploadApi.value.ticket !== null,
    snapshot: () => JSON.stringify([form.values, list.written(), files.uploadApi.value.uploaded.map(({ ID }) => ID)]),
    storeContent: saving.storeContent,
    save: isOwn => files.whenThere(() => saving.save(isOwn)),
    entryOf({ event }) {
      const { taskID, dayID } = event
      const url = getItemURL({ itemType: event.type, taskID, dayID, quorlID: event.quorlID })
      return { item: event, url: isNew && isTask(type.value) ? `${url}?fromCreate=create` : url }
    },
    leave,
  })
  return { ...entryForm, ...state, same }
}

export type TaskFormApi = ReturnType<typeof useTaskForm>
