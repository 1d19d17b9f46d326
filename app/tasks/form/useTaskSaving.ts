import type { AnyValues } from '@/ui/inputs/formFields.ts'
import { sentFields } from '@/ui/inputs/genericFields.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import { templateTiming } from '@/entries/repeats/firstDate.ts'
import type { KeptContent } from '@/entries/form/useDraft.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import { checklistModes, isFilled } from '@api/quests.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { TemplateOptions, TemplateRecord } from '@api/templates.ts'
import { validateChecklist } from '../checklists/editing.ts'
import { formulateCustomFieldsValues } from '../types/dataTypes.ts'
import { toRequest, type SaveContext } from './formRequest.ts'
import type { SavedTask } from './openedForm.ts'
import { storeTask } from './storeTask.ts'
import { extraName, isRound } from './taskForm.ts'
import type { TaskFormState } from './taskFormState.ts'

type Target = Pick<SaveContext, 'changed' | 'isTemplate' | 'isDraft' | 'templateID'>

/** Sends what stands in the form: as the entry itself, as a draft of it, or as what a template holds. */
export function useTaskSaving(state: TaskFormState) {
  const { form, list, type, quorlID, kind, entry, extras, files, template, opened } = state

  /** What a tool or a data type has asked for, each kind in the way in which it travels. */
  function extraValues(): Pick<SaveContext, 'additionalFields' | 'dataTypeID' | 'customFieldsValues'> {
    const values: AnyValues = Object.fromEntries(extras.value.map(({ name }) => [name, form.values[extraName(name)]]))
    if (kind.value.tool) return { additionalFields: sentFields(extras.value, values) }
    const fields = state.customFields.value?.map(field => ({ ...field, value: values[field.name] }))
    return { dataTypeID: state.dataTypeID.value, customFieldsValues: fields && formulateCustomFieldsValues(fields) }
  }

  /** `there` are the files of what is written over, where the form began with others. */
  async function store(target: Target, there: AttachmentRecord[] = []): Promise<TaskEvent> {
    const { changed, isDraft = false, isTemplate = false } = target
    const subject = { ...changed, quorlID: quorlID.value, type: type.value }
    await list.save(files.uploadApi.value, subject, checklistModes[form.values.taskType ?? 'one'], isDraft)
    await files.linkOrigin(opened.intent?.infos.subject)
    const request = toRequest(form.values, {
      ...target,
      ...extraValues(),
      quorlID: quorlID.value,
      type: type.value,
      timezone: state.timezone.value,
      ticket: await files.ticketFor(Boolean(changed) && !isTemplate, there),
      wasRepeated: (entry.value?.repeat?.type ?? 'noRepeat') !== 'noRepeat',
    })
    const { event } = await storeTask(request, kind.value.tool, !isDraft)
    return event
  }

  /** Walks and inspections are nothing without their points; any other list may be left empty. */
  function isListWrong(): boolean {
    const { value } = list.checklist
    const { errors } = value ? validateChecklist({ ...value, mode: 'alone' }) : { errors: ['NO_QUESTS' as const] }
    return errors.some(error => error !== 'NO_QUESTS' || isRound(type.value))
  }

  /** What a hidden entry can't hold: choices that nobody has made yet. */
  const openChoices = () => ({ public: form.values.public, taskType: form.values.taskType })

  return {
    /** A draft of an entry that was changed meanwhile becomes an entry of its own. */
    async save(isOwn = false): Promise<SavedTask | undefined> {
      const changed = isOwn ? undefined : opened.changed
      state.hasListErrors.value = isListWrong()
      if (state.hasListErrors.value) return void form.check()
      const templateID = template.value?.ID ?? entry.value?.templateID
      const there = changed && state.hasOthersFiles.value ? entry.value?.attachements : undefined
      const send = async () => ({ success: true, event: await store({ changed, templateID }, there) })
      return submitSeries(form, send, true)
    },

    /** As a hidden entry, with what that can't hold. A template doesn't keep its dates, but how the next are found. */
    async storeContent(role: 'draft' | 'template', former?: KeptContent | Pick<TemplateRecord, 'itemID'>) {
      const hidden = former && { taskID: former.itemID, dayID: 0, editMode: 'onlyMe' as const }
      const isDraft = role === 'draft'
      const there = former && 'draft' in former ? former.draft.attachements : undefined
      const event = await store({ changed: hidden, isTemplate: true, isDraft }, there)
      const { deadline, repeat } = form.values
      const checklist = list.checklist.value
      const options: TemplateOptions = {
        tmFields: openChoices(),
        ...(isDraft && opened.changed && { isEdit: true, originalPostID: opened.changed }),
        ...(!isDraft && {
          createEmptyChecklist: Boolean(checklist) && !checklist?.quests.some(isFilled),
          ...(deadline === null ? { deadlineOption: 'none' } : templateTiming(deadline, repeat, new Date())),
        }),
      }
      return { itemID: event.taskID, quorlID: event.quorlID, options, content: { ...event, ID: event.taskID } }
    },
  }
}
