import { entryType } from '@/core/house/entryTypes.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { roomLocations, taskCategories, type TreeQuestions } from '@/core/house/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { DayName, HiddenRole } from '@/entries/form/entryFormKind.ts'
import { givenToForm } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { firstDate, templateTiming, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import { usedTags } from '@/entries/usedTags.ts'
import { useClock } from '@/ui/clock.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { firstValues, sentFields } from '@/ui/forms/genericFields.ts'
import { useReadersHint } from '@/ui/people/useReadersHint.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import { inherited } from '@api/house/inheritance.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { checklistModes, isFilled } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import { newChecklist } from '../checklists/editing.ts'
import { editUrl } from '../formUrls.ts'
import { repeats } from '../repeatText.ts'
import { kindOf } from '../taskKinds.ts'
import { formulateCustomFieldsValues, type CustomFieldInput } from '../types/dataTypes.ts'
import { checklistIn, checklistSaver, continuedList, listElsewhere, listOver } from './checklistOfForm.ts'
import {
  dayEntries,
  dayOf,
  dayToChange,
  needsCreater,
  remindsCreater,
  timezoneOf,
  type DayAnswer,
} from '../dayEntries.ts'
import { mayInForm, templateKinds, titlesOf, typeGiven } from './formKinds.ts'
import { fromEvent, toRequest, type SaveContext } from './formRequest.ts'
import { namesFor } from './names.ts'
import { taskFields } from './taskFields.ts'
import { repairFields } from './repairFields.ts'
import { extraName, isExtra, isRound, isTask, newTaskForm, usualDeadline, type TaskForm } from './taskForm.ts'
import { autoTitle, peopleOfTemplate } from './typeDefaults.ts'

/** Nothing that could be shown is held up by a tree that can't be had. */
const whenKnown = (...trees: (TreeQuestions | undefined)[]) => Promise.allSettled(trees.map(tree => tree?.ready?.()))

function itemsOf(tree: TreeQuestions | undefined, ID: Id | undefined, words?: string): TagInputItem[] {
  const node = ID && tree?.getSearchInputValue(ID)
  return [...(node ? [node] : []), ...(words ? [freeTag(words)] : [])]
}

/** From the root of its hotel down to its type. */
function typePath(tree: TreeQuestions | undefined, quorlID: Id, categoryID?: Id | null): CategoryTreeNode[] {
  const root = tree?.get(quorlID)
  return (categoryID && tree?.getPath(categoryID)) || (root ? [root] : [])
}

/** The first date is reckoned from today. */
function fromTemplate({ repeat, checklist }: TaskForm, options: TemplateOptions, type: string): Partial<TaskForm> {
  const first = firstDate(options as TemplateTiming, new Date())
  const hasList = options.createEmptyChecklist || isRound(type)
  return {
    ...(first.deadline !== undefined && { deadline: first.deadline }),
    repeat: { ...repeat, ...first.repeat },
    checklist: checklist ?? (hasList ? newChecklist(type) : undefined),
  }
}

/** What a hidden entry can't hold. A template doesn't keep its dates, but how the next are found. */
function besidesContent(form: TaskForm, role: HiddenRole): TemplateOptions {
  const { deadline, repeat, checklist } = form
  const tmFields = { public: form.public, taskType: form.taskType }
  if (role === 'draft') return { tmFields: { ...tmFields, escalationTime: form.escalationTime } }
  return {
    tmFields,
    createEmptyChecklist: Boolean(checklist) && !checklist?.quests.some(isFilled),
    ...(deadline === null ? { deadlineOption: 'none' } : templateTiming(deadline, repeat, new Date())),
  }
}

/** The fields that a tool or a data type brings, as the form holds them. */
function extraValuesIn(fields: GenericField[], event?: TaskEvent): Partial<TaskForm> {
  const stored = event?.additionalFields ?? {}
  const values = firstValues(fields.map(field => ({ ...field, value: stored[field.name] ?? field.value })))
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [extraName(name), value]))
}

/** Writing and changing tasks, walks, inspections, repairs, guest requests and the entries of tools. */
export function useTaskForm() {
  const given = givenToForm()
  const changed = dayToChange(given)
  const type = ref(typeGiven(given))
  /** The chosen type says that somebody else hands it out. */
  const isDispatched = ref(false)
  /** The data type of a repair, with its fields; nothing until they are known. */
  const dataTypeID = ref<Id>()
  const customFields = shallowRef<CustomFieldInput[]>()
  const readersHint = ref('')
  const saveChecklist = checklistSaver()
  const tags = usedTags('tasks2')
  const readFields = repairFields()
  /** What the way here says of a new one, as far as the trees are known. */
  let placeAndKind: (() => Partial<TaskForm>) | undefined

  /** What a tool or a data type asks for besides. */
  const extrasOf = (quorlID: Id): GenericField[] =>
    type.value === 'REPAIR' ? (customFields.value ?? []) : (kindOf(type.value, quorlID).tool?.additionalFields ?? [])

  /** What an entry holds in those fields. It goes without them rather than not being shown. */
  async function extrasIn(event: TaskEvent): Promise<Partial<TaskForm>> {
    const { tree, tool } = kindOf(event.type, event.quorlID)
    if (event.type !== 'REPAIR') return extraValuesIn(tool?.additionalFields ?? [], event)
    const dataTypeID = inherited<Id>(typePath(tree, event.quorlID, event.categoryID), 'dataTypeID') ?? event.dataTypeID
    const fields = dataTypeID ? await readFields(dataTypeID, event).catch(() => []) : []
    return extraValuesIn(fields, event)
  }

  /** What stands in those fields, each kind in the way in which it travels. */
  function extraValues(form: TaskForm, quorlID: Id): Partial<SaveContext> {
    const extras = extrasOf(quorlID)
    const values: AnyValues = Object.fromEntries(extras.map(({ name }) => [name, form[extraName(name)]]))
    if (kindOf(type.value, quorlID).tool) return { additionalFields: sentFields(extras, values) }
    const fields = customFields.value?.map(field => ({ ...field, value: values[field.name] }))
    return { dataTypeID: dataTypeID.value, customFieldsValues: fields && formulateCustomFieldsValues(fields) }
  }

  const task = useEntryForm<TaskForm, TaskEvent, DayAnswer<TaskEvent>, DayName>({
    ...dayEntries<TaskEvent>('tasks2/detail'),
    word: () => type.value,
    templateKind: () => templateKinds[type.value],
    titles: quorlID => titlesOf(type.value, quorlID),
    changed,
    empty: newTaskForm(),

    fields: (values, { quorlID: { value: quorlID }, entry: { value: entry } }) =>
      taskFields(values, {
        type: type.value,
        quorlID,
        kind: kindOf(type.value, quorlID),
        changed: changed && entry,
        isOneOfMany: changed?.editMode === 'onlyMe' && Boolean(entry && repeats(entry)),
        lock: entryType(type.value)?.exclusion,
        mayChooseOthers: mayInForm('give', type.value, quorlID),
        mayHide: mayInForm('hide', type.value, quorlID),
        isDispatched: isDispatched.value,
        needsCreater: needsCreater(entry),
        remindsCreater: remindsCreater(entry),
        countsInAnalytics: membership.hasProduct('analytics', quorlID),
        readersHint: readersHint.value,
        extras: extrasOf(quorlID).map(field => ({ ...field, name: extraName(field.name) })),
        usedTags: tags,
      }),

    /** Place and kind may be known already. */
    async begin({ opened, quorlID, form }) {
      const { locationID, locExtra, locName, categoryID, catExtra, words, text } = opened
      const { tree } = kindOf(type.value, quorlID.value)
      placeAndKind = () => {
        const usual = tree === taskCategories ? taskCategories.getDefaultCategory(quorlID.value) : undefined
        const place = itemsOf(roomLocations, given.roomLocation ?? locationID, locExtra)
        const location = place.length || !locName ? place : [freeTag(locName)]
        const category = itemsOf(tree, categoryID ?? usual, catExtra)
        return { ...(location.length && { location }), ...(category.length && { category }) }
      }
      await whenKnown(tree, roomLocations)
      form.fill({ ...placeAndKind(), ...(words && { headline: words }), ...(text && { body: text }) })
    },

    begins(event) {
      type.value = event.type.replace('_TEMPLATE', '')
    },
    async valuesOf(event, { as, options }, { entry, quorlID, form }) {
      const { tree } = kindOf(type.value, event.quorlID)
      await whenKnown(tree, roomLocations)
      const timezone = timezoneOf(event.quorlID)
      // A draft may repeat what stands alone until now.
      const editMode = as === 'draft' ? undefined : changed?.editMode
      const values = { ...fromEvent(event, namesFor(tree, event), editMode, timezone), ...options.tmFields }
      if (as === 'draft') {
        return { ...values, checklist: continuedList(values.checklist, entry.value && checklistIn(entry.value)) }
      }
      if (as === 'template') {
        const { checklist } = values
        const isHere = sameId(event.quorlID, quorlID.value)
        // She may have chosen another type already.
        if (isHere) form.fill({ category: values.category })
        const own = isHere
          ? { ...values, ...peopleOfTemplate(values, typePath(tree, event.quorlID, form.values.category[0]?.ID)) }
          : { ...values, checklist: checklist && listElsewhere(checklist) }
        return { ...own, ...fromTemplate(own, options, type.value) }
      }
      if (as === 'copy') return values
      const besides = changed ? { escalationTime: 'keep' } : fromTemplate(values, options, type.value)
      return { ...values, ...(await extrasIn(event)), ...besides }
    },
    topics: values => [
      { leads: ['toAll'], rest: ['recipientList'] },
      { leads: ['public'] },
      { leads: ['deadline', 'repeat'] },
      { leads: ['category'], rest: Object.keys(values).filter(isExtra) },
    ],
    // A title of one's own stays.
    workedOut: ({ category, location }) =>
      isTask(type.value) ? {} : { headline: autoTitle(type.value, category, location) },

    resume(word) {
      type.value = word
    },
    renewed({ deadline, repeat }, time) {
      const isOver = deadline === usualDeadline(new Date(time)) && deadline * 1000 < Date.now()
      const fresh = newTaskForm()
      return isOver && !repeat.useRepeats ? { deadline: fresh.deadline, repeat: fresh.repeat } : {}
    },
    prepare({ form: { values }, files, entry, quorlID }, { changed, role }) {
      const own = files.areCopies.value || !entry.value ? undefined : checklistIn(entry.value)
      return saveChecklist(files.uploadApi.value, listOver(values.checklist, own), {
        subject: { ...(changed && dayOf(changed)), quorlID: quorlID.value, type: type.value },
        mode: checklistModes[values.taskType ?? 'one'],
        own,
        isDraft: role === 'draft',
        transferResponses: values.keepsAnswers,
      })
    },
    request(values, saving, { entry }) {
      const { tool } = kindOf(type.value, saving.quorlID)
      const body = toRequest(values, {
        ...saving,
        ...extraValues(values, saving.quorlID),
        type: type.value,
        timezone: timezoneOf(saving.quorlID),
        before: entry.value,
      })
      return { path: tool ? `${tool.baseCtrl}/edit` : 'tasks2/edit', body }
    },
    submit: ({ form }, send) => submitSeries(form, send, true),
    options: besidesContent,
    newQuery: () => (isTask(type.value) ? '?fromCreate=create' : ''),
    editUrl,
  })

  const { form, quorlID } = task
  // Without network the trees may come later, or never.
  watch(
    () => [kindOf(type.value, quorlID.value).tree?.isKnown(), roomLocations.isKnown()].join(),
    () => form.fill(placeAndKind?.() ?? {}),
  )
  /**
   * "Tomorrow at nine" is another day in a form that is left open overnight. In one that is begun it stays until it is over,
   * and in a series, which has its own days.
   */
  let usual = form.values.deadline
  watch(useClock(), now => {
    const { deadline, repeat } = newTaskForm()
    const isBegun = form.changed || Boolean(task.reopened.value)
    const isMeant = form.values.repeat.useRepeats || (isBegun && Number(usual) * 1000 > now)
    if (!task.isNew || isMeant || deadline === usual || form.values.deadline !== usual) return
    usual = deadline
    form.fill({ deadline, repeat })
  })
  useReadersHint(
    'tasks2',
    readersHint,
    () => form.values.public === false && { quorlID: quorlID.value, type: type.value },
  )
  return {
    ...task,
    type,
    kind: computed(() => kindOf(type.value, quorlID.value)),
    isDispatched,
    dataTypeID,
    customFields,
    readFields,
    extraValuesIn,
    extras: computed(() => extrasOf(quorlID.value)),
  }
}

export type TaskFormApi = ReturnType<typeof useTaskForm>
