import { entryType } from '@/core/org/entryTypes.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { roomLocations, taskCategories, type CategoryTree } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { OccurrenceRef, HiddenRole } from '@/entries/form/entryFormKind.ts'
import { openingParams } from '@/entries/form/formOpening.ts'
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
import { inheritedValue } from '@api/org/inheritance.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { checklistModes, isFilled } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import { newChecklist } from '../checklists/editing.ts'
import { editUrl } from '../formUrls.ts'
import { isRepeating } from '../repeatText.ts'
import { kindOf } from '../taskKinds.ts'
import { formulateCustomFieldsValues, type CustomFieldInput } from '../types/dataTypes.ts'
import {
  checklistIn,
  checklistSaver,
  checklistOfDraft,
  checklistForOtherHotel,
  rebaseChecklist,
} from './checklistOfForm.ts'
import {
  dayEntries,
  occurrenceOf,
  editedOccurrence,
  needsNewAuthor,
  authorReminderLabel,
  timezoneOf,
  type DayAnswer,
} from '../occurrenceEntries.ts'
import { hasFormRight, templateKinds, titlesOf, typeFromUrl } from './formKinds.ts'
import { fromEvent, toRequest, type SaveContext } from './formRequest.ts'
import { namesFor } from './names.ts'
import { taskFields } from './taskFields.ts'
import { repairFields } from './repairFields.ts'
import { extraName, isExtra, needsChecklist, isTask, newTaskForm, defaultDeadline, type TaskForm } from './taskForm.ts'
import { autoTitle, peopleOfTemplate } from './typeDefaults.ts'

/**
 * Waits until the trees of locations and categories are loaded. Errors are ignored: the form also works without them.
 */
const treesReady = (...trees: (CategoryTree | undefined)[]) => Promise.allSettled(trees.map(tree => tree?.ready?.()))

function itemsOf(tree: CategoryTree | undefined, ID: Id | undefined, words?: string): TagInputItem[] {
  const node = ID && tree?.getSearchInputValue(ID)
  return [...(node ? [node] : []), ...(words ? [freeTag(words)] : [])]
}

/** Returns the nodes from the hotel's root down to the type of an entry. */
function typePath(tree: CategoryTree | undefined, quorlID: Id, categoryID?: Id | null): CategoryTreeNode[] {
  const root = tree?.get(quorlID)
  return (categoryID && tree?.getPath(categoryID)) || (root ? [root] : [])
}

/** Applies a template. Its first date is calculated from today. */
function fromTemplate({ repeat, checklist }: TaskForm, options: TemplateOptions, type: string): Partial<TaskForm> {
  const first = firstDate(options as TemplateTiming, new Date())
  const hasList = options.createEmptyChecklist || needsChecklist(type)
  return {
    ...(first.deadline !== undefined && { deadline: first.deadline }),
    repeat: { ...repeat, ...first.repeat },
    checklist: checklist ?? (hasList ? newChecklist(type) : undefined),
  }
}

/**
 * Returns the values that the hidden entry of a draft or template can't store. A template stores how to calculate its
 * dates, not the dates.
 */
function extraOptions(form: TaskForm, role: HiddenRole): TemplateOptions {
  const { deadline, repeat, checklist } = form
  const tmFields = { public: form.public, taskType: form.taskType }
  if (role === 'draft') return { tmFields: { ...tmFields, escalationTime: form.escalationTime } }
  return {
    tmFields,
    createEmptyChecklist: Boolean(checklist) && !checklist?.quests.some(isFilled),
    ...(deadline === null ? { deadlineOption: 'none' } : templateTiming(deadline, repeat, new Date())),
  }
}

/** Returns the form values of the additional fields, from an existing entry or by default. */
function extraValuesIn(fields: GenericField[], event?: TaskEvent): Partial<TaskForm> {
  const stored = event?.additionalFields ?? {}
  const values = firstValues(fields.map(field => ({ ...field, value: stored[field.name] ?? field.value })))
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [extraName(name), value]))
}

/**
 * Form to create and edit all kinds of tasks: walks, inspections, repairs, guest requests, and entries of tools.
 *
 * Several sources fill a new entry. If they set the same field, the last one in this list wins:
 *
 * 1. `newTaskForm()`: defaults, such as a deadline tomorrow at 9:00
 * 2. the category (`useTypeDefaults()`): recipients, observers and text; for repairs and the like also title and
 *    options
 * 3. the URL, or the page that asks for the entry (`fillNew()`): location, category, title and text
 * 4. the template (`valuesOf()`), which only tasks, walks and inspections have: all fields, so that an empty one also
 *    clears what came from 2 or 3. But if it has no recipients or observers, those of the category are used, and if it
 *    has no location, title or text, those of 3.
 * 5. the user's input, unless the user agrees that a template selected later replaces it
 * 6. a draft that is resumed
 *
 * So a category or template that is loaded or selected after the user has begun fills only what they haven't changed.
 * That is the difference between `form.fill()`, which keeps their input, and `form.replace()`. For one exception, see
 * `setPeople()` in `useTypeDefaults()`.
 */
export function useTaskForm() {
  const urlParams = openingParams()
  const changed = editedOccurrence(urlParams)
  const type = ref(typeFromUrl(urlParams))
  /** Whether the selected type has a dispatcher, who assigns the entry. */
  const isDispatched = ref(false)
  /** Data type of a repair, and its fields; undefined until they are loaded. */
  const dataTypeID = ref<Id>()
  const customFields = shallowRef<CustomFieldInput[]>()
  const readersHint = ref('')
  const saveChecklist = checklistSaver()
  const tags = usedTags('tasks2')
  const readFields = repairFields()
  /** Returns the location and category that the URL asks for, as far as the trees are loaded. */
  let requestedPlaceAndType: (() => Partial<TaskForm>) | undefined

  /** Returns the additional fields of a tool or data type. */
  const extrasOf = (quorlID: Id): GenericField[] =>
    type.value === 'REPAIR' ? (customFields.value ?? []) : (kindOf(type.value, quorlID).tool?.additionalFields ?? [])

  /**
   * Returns the values of an entry's additional fields. If the fields can't be loaded, the entry is shown without them.
   */
  async function extrasIn(event: TaskEvent): Promise<Partial<TaskForm>> {
    const { tree, tool } = kindOf(event.type, event.quorlID)
    if (event.type !== 'REPAIR') return extraValuesIn(tool?.additionalFields ?? [], event)
    const dataTypeID =
      inheritedValue<Id>(typePath(tree, event.quorlID, event.categoryID), 'dataTypeID') ?? event.dataTypeID
    const fields = dataTypeID ? await readFields(dataTypeID, event).catch(() => []) : []
    return extraValuesIn(fields, event)
  }

  /** Converts the additional fields to the format of requests, which differs between tools and repairs. */
  function extraValues(form: TaskForm, quorlID: Id): Partial<SaveContext> {
    const extras = extrasOf(quorlID)
    const values: AnyValues = Object.fromEntries(extras.map(({ name }) => [name, form[extraName(name)]]))
    if (kindOf(type.value, quorlID).tool) return { additionalFields: sentFields(extras, values) }
    const fields = customFields.value?.map(field => ({ ...field, value: values[field.name] }))
    return { dataTypeID: dataTypeID.value, customFieldsValues: fields && formulateCustomFieldsValues(fields) }
  }

  const task = useEntryForm<TaskForm, TaskEvent, DayAnswer<TaskEvent>, OccurrenceRef>({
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
        isSingleOccurrence: changed?.editMode === 'onlyMe' && Boolean(entry && isRepeating(entry)),
        lock: entryType(type.value)?.exclusion,
        canAssignOthers: hasFormRight('give', type.value, quorlID),
        canHide: hasFormRight('hide', type.value, quorlID),
        isDispatched: isDispatched.value,
        needsNewAuthor: needsNewAuthor(entry),
        authorReminderLabel: authorReminderLabel(entry),
        countsInAnalytics: membership.hasProduct('analytics', quorlID),
        readersHint: readersHint.value,
        extras: extrasOf(quorlID).map(field => ({ ...field, name: extraName(field.name) })),
        usedTags: tags,
      }),

    /** Fills in the location and category that the URL asks for. */
    async fillNew({ opened, quorlID, form }) {
      const { locationID, locExtra, locName, categoryID, catExtra, words, text } = opened
      const { tree } = kindOf(type.value, quorlID.value)
      requestedPlaceAndType = () => {
        const defaultCategory = tree === taskCategories ? taskCategories.getDefaultCategory(quorlID.value) : undefined
        const place = itemsOf(roomLocations, urlParams.roomLocation ?? locationID, locExtra)
        const location = place.length || !locName ? place : [freeTag(locName)]
        const category = itemsOf(tree, categoryID ?? defaultCategory, catExtra)
        return { ...(location.length && { location }), ...(category.length && { category }) }
      }
      await treesReady(tree, roomLocations)
      const { category, location } = requestedPlaceAndType()
      if (category) form.fill({ category })
      return form.fill({
        ...(location && { location }),
        ...(words && { headline: words }),
        ...(text && { body: text }),
      })
    },

    beforeFill(event) {
      type.value = event.type.replace('_TEMPLATE', '')
    },
    async valuesOf(event, { as, options }, { entry, quorlID, form }) {
      const { tree } = kindOf(type.value, event.quorlID)
      await treesReady(tree, roomLocations)
      const timezone = timezoneOf(event.quorlID)
      // A draft may have a repeat rule, even if the stored entry has none.
      const editMode = as === 'draft' ? undefined : changed?.editMode
      const values = { ...fromEvent(event, namesFor(tree, event), editMode, timezone), ...options.tmFields }
      if (as === 'draft') {
        return { ...values, checklist: checklistOfDraft(values.checklist, entry.value && checklistIn(entry.value)) }
      }
      if (as === 'template') {
        const { checklist } = values
        const isHere = sameId(event.quorlID, quorlID.value)
        // `fill()` keeps the category if the user has already changed it.
        if (isHere) form.fill({ category: values.category })
        const adapted = isHere
          ? { ...values, ...peopleOfTemplate(values, typePath(tree, event.quorlID, form.values.category[0]?.ID)) }
          : { ...values, checklist: checklist && checklistForOtherHotel(checklist) }
        return { ...adapted, ...fromTemplate(adapted, options, type.value) }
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
    // Generates the title of a repair or request, unless the user has entered one.
    derivedValues: ({ category, location }) =>
      isTask(type.value) ? {} : { headline: autoTitle(type.value, category, location) },

    resume(word) {
      type.value = word
    },
    refreshDefaults({ deadline, repeat }, time) {
      const isOver = deadline === defaultDeadline(new Date(time)) && deadline * 1000 < Date.now()
      const fresh = newTaskForm()
      return isOver && !repeat.useRepeats ? { deadline: fresh.deadline, repeat: fresh.repeat } : {}
    },
    prepare({ form: { values }, files, entry, quorlID }, { changed, role }) {
      const stored = files.areCopies.value || !entry.value ? undefined : checklistIn(entry.value)
      return saveChecklist(files.uploadApi.value, rebaseChecklist(values.checklist, stored), {
        subject: { ...(changed && occurrenceOf(changed)), quorlID: quorlID.value, type: type.value },
        mode: checklistModes[values.taskType ?? 'one'],
        stored,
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
    options: extraOptions,
    newQuery: () => (isTask(type.value) ? '?fromCreate=create' : ''),
    editUrl,
  })

  const { form, quorlID } = task
  // Fill in the location and category again when their trees are loaded: offline, that may be later, or never.
  watch(
    () => [kindOf(type.value, quorlID.value).tree?.isKnown(), roomLocations.isKnown()].join(),
    () => form.fill(requestedPlaceAndType?.() ?? {}),
  )
  /**
   * Updates the default deadline, "tomorrow at nine", if the form stays open overnight. Once the user has begun to fill
   * in the form, the deadline stays until it is over. In a series it always stays, since the series has days of its
   * own.
   */
  let lastDefaultDeadline = form.values.deadline
  watch(useClock(), now => {
    const { deadline, repeat } = newTaskForm()
    const isBegun = form.changed || Boolean(task.reopened.value)
    const keepsDeadline = form.values.repeat.useRepeats || (isBegun && Number(lastDefaultDeadline) * 1000 > now)
    if (
      !task.isNew ||
      keepsDeadline ||
      deadline === lastDefaultDeadline ||
      form.values.deadline !== lastDefaultDeadline
    )
      return
    lastDefaultDeadline = deadline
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
