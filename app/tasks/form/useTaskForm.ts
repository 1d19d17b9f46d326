import { entryType } from '@/core/org/entryTypes.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { roomLocations, taskCategories, type CategoryTree } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { FormState, HiddenRole, OccurrenceRef } from '@/entries/form/entryFormKind.ts'
import { openingParams, type FormOpening } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { firstDate, templateTiming, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import { usedTags } from '@/entries/usedTags.ts'
import { lang } from '@/i18n/lang.ts'
import { useClock } from '@/ui/clock.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { firstValues, sentFields } from '@/ui/forms/genericFields.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import { useReadersHint } from '@/ui/people/useReadersHint.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import { inheritedValue } from '@api/org/inheritance.ts'
import { checklistModes, isFilled } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { newChecklist } from '../checklists/editing.ts'
import { editUrl } from '../formUrls.ts'
import { kindOf } from '../taskKinds.ts'
import { mayCreateIn } from '../taskOffers.ts'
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
  editsOneDay,
  occurrenceOf,
  editedOccurrence,
  needsNewAuthor,
  authorReminderLabel,
  timezoneOf,
  type DayAnswer,
} from '../occurrenceEntries.ts'
import { hasFormRight, templateKinds, titlesOf, typeFromUrl } from './formKinds.ts'
import { fromEvent, nodeAndText, toRequest, type SaveContext } from './formRequest.ts'
import { namesFor } from './names.ts'
import { taskFields } from './taskFields.ts'
import { repairFields } from './repairFields.ts'
import { extraName, isExtra, needsChecklist, isTask, newTaskForm, defaultDeadline, type TaskForm } from './taskForm.ts'
import { autoTitle, peopleOfTemplate, typePath } from './typeDefaults.ts'

/**
 * Waits until the trees of locations and categories are loaded. Errors are ignored: the form also works without them.
 */
const treesReady = (...trees: (CategoryTree | undefined)[]) => Promise.allSettled(trees.map(tree => tree?.ready?.()))

/** Returns the items that a field shows for a location or category: the node with this ID, and the free text. */
function itemsOf(tree: CategoryTree | undefined, ID: Id | undefined, freeText?: string): TagInputItem[] {
  const node = ID ? tree?.getSearchInputValue(ID) : undefined
  return nodeAndText(node, freeText)
}

/**
 * Returns the location and category that the URL or the previous page asks for, as far as the trees are loaded.
 * `locationInUrl` is the ID of a location.
 */
function requestedItems(
  opened: FormOpening,
  locationInUrl: Id | undefined,
  tree: CategoryTree | undefined,
  quorlID: Id,
): Pick<Partial<TaskForm>, 'location' | 'category'> {
  const requested: Pick<Partial<TaskForm>, 'location' | 'category'> = {}

  let location = itemsOf(roomLocations, locationInUrl ?? opened.locationID, opened.locExtra)
  if (!location.length && opened.locName) location = [freeTag(opened.locName)]
  if (location.length) requested.location = location

  const defaultCategory = tree === taskCategories ? taskCategories.getDefaultCategory(quorlID) : undefined
  const category = itemsOf(tree, opened.categoryID ?? defaultCategory, opened.catExtra)
  if (category.length) requested.category = category
  return requested
}

/**
 * Adds what a template doesn't store: the dates, which depend on the day on which it is used, and an empty checklist if
 * the entry needs one.
 */
function completeTemplate(values: TaskForm, options: TemplateOptions, type: string): TaskForm {
  const { repeat, deadline = values.deadline } = firstDate(options as TemplateTiming, new Date())
  const hasChecklist = options.createEmptyChecklist || needsChecklist(type)
  const emptyChecklist = hasChecklist ? newChecklist(type) : undefined
  return {
    ...values,
    repeat: { ...values.repeat, ...repeat },
    checklist: values.checklist ?? emptyChecklist,
    deadline,
  }
}

/** Returns the values of a new entry that is made from a template, which may belong to another hotel. */
function valuesFromTemplate(
  values: TaskForm,
  { template, options, type }: { template: TaskEvent; options: TemplateOptions; type: string },
  { quorlID, form }: FormState<TaskForm, TaskEvent>,
): TaskForm {
  if (!sameId(template.quorlID, quorlID.value)) {
    const checklist = values.checklist && checklistForOtherHotel(values.checklist)
    return completeTemplate({ ...values, checklist }, options, type)
  }

  // `fill()` keeps the category if the user has already changed it. Do this first: the category in the form decides
  // which people the entry gets if the template has none.
  form.fill({ category: values.category })
  const { tree } = kindOf(type, template.quorlID)
  const path = typePath(tree, template.quorlID, form.values.category[0]?.ID)
  return completeTemplate({ ...values, ...peopleOfTemplate(values, path) }, options, type)
}

/**
 * Returns the values that the hidden entry of a draft or template can't store. A template stores how to calculate its
 * dates, not the dates.
 */
function extraOptions(form: TaskForm, role: HiddenRole): TemplateOptions {
  const tmFields = { public: form.public, taskType: form.taskType }
  if (role === 'draft') return { tmFields: { ...tmFields, escalationTime: form.escalationTime } }

  const { deadline, repeat, checklist } = form
  const timing = deadline === null ? { deadlineOption: 'none' } : templateTiming(deadline, repeat, new Date())
  const createEmptyChecklist = checklist ? !checklist.quests.some(isFilled) : false
  return { tmFields, createEmptyChecklist, ...timing }
}

/** Returns the form values of the additional fields, from an existing entry or by default. */
export function extraValuesIn(fields: GenericField[], event?: TaskEvent): Partial<TaskForm> {
  const storedValues = event?.additionalFields ?? {}
  const currentFields = fields.map(field => ({ ...field, value: storedValues[field.name] ?? field.value }))
  const values = Object.entries(firstValues(currentFields))
  return Object.fromEntries(values.map(([name, value]) => [extraName(name), value]))
}

/** Loads the values of an entry's additional fields. If the fields can't be loaded, the entry is shown without them. */
async function loadExtraValues(
  event: TaskEvent,
  readFields: ReturnType<typeof repairFields>,
): Promise<Partial<TaskForm>> {
  const { tree, tool } = kindOf(event.type, event.quorlID)
  if (event.type !== 'REPAIR') return extraValuesIn(tool?.additionalFields ?? [], event)
  const path = typePath(tree, event.quorlID, event.categoryID)
  const dataTypeID = inheritedValue<Id>(path, 'dataTypeID') ?? event.dataTypeID
  const fields = dataTypeID ? await readFields(dataTypeID, event).catch(() => []) : []
  return extraValuesIn(fields, event)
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
 * `setPeople()` in `useTypeDefaults.ts`.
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
  /** Returns the location and category with which a new entry was opened. `fillNew()` sets this function. */
  let findRequestedItems: (() => Partial<TaskForm>) | undefined

  /** Returns the additional fields of a tool or data type. */
  function extrasOf(quorlID: Id): GenericField[] {
    if (type.value === 'REPAIR') return customFields.value ?? []
    return kindOf(type.value, quorlID).tool?.additionalFields ?? []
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
        isSingleOccurrence: editsOneDay(changed, entry),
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

    /** Fills in what the URL or the previous page asks for. */
    async fillNew({ opened, quorlID, form }) {
      // Tell users before they fill in a form that the server would reject.
      if (!mayCreateIn(quorlID.value, type.value)) {
        form.refusal.value = lang.t('You don’t have permission to write this here.', 'tasks')
      }

      const { tree } = kindOf(type.value, quorlID.value)
      findRequestedItems = () => requestedItems(opened, urlParams.roomLocation, tree, quorlID.value)
      await treesReady(tree, roomLocations)
      const { category, location } = findRequestedItems()
      // The category isn't returned with the other values: a template may clear it.
      if (category) form.fill({ category })

      const values: Partial<TaskForm> = {}
      if (location) values.location = location
      if (opened.words) values.headline = opened.words
      if (opened.text) values.body = opened.text
      return form.fill(values)
    },

    beforeFill(event) {
      type.value = event.type.replace('_TEMPLATE', '')
    },
    /**
     * Converts an entry to the form's values. `source` is "itself" for the entry that is edited. Others only provide
     * content, as a copy, draft or template.
     */
    async valuesOf(event, { source, options }, state) {
      const { tree } = kindOf(type.value, event.quorlID)
      await treesReady(tree, roomLocations)
      // A draft may have a repeat rule, even if the stored entry has none.
      const editMode = source === 'draft' ? undefined : changed?.editMode
      const storedValues = fromEvent(event, namesFor(tree, event), editMode, timezoneOf(event.quorlID))
      const values = { ...storedValues, ...options.tmFields }

      switch (source) {
        case 'copy':
          return values
        case 'draft': {
          const storedChecklist = state.entry.value && checklistIn(state.entry.value)
          return { ...values, checklist: checklistOfDraft(values.checklist, storedChecklist) }
        }
        case 'template':
          return valuesFromTemplate(values, { template: event, options, type: type.value }, state)
        case 'itself': {
          // Without `changed`, the user edits a template.
          const ownValues = changed
            ? { ...values, escalationTime: 'keep' }
            : completeTemplate(values, options, type.value)
          return { ...ownValues, ...(await loadExtraValues(event, readFields)) }
        }
      }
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
      const isDefaultOver = deadline === defaultDeadline(new Date(time)) && deadline * 1000 < Date.now()
      if (!isDefaultOver || repeat.useRepeats) return {}
      const currentDefaults = newTaskForm()
      return { deadline: currentDefaults.deadline, repeat: currentDefaults.repeat }
    },
    /** Saves the checklist. It is stored as a file of the entry, so it comes first. */
    prepare({ form: { values }, files, entry, quorlID }, { changed, role }) {
      // If the files are copies, the checklist stored with `entry` belongs to another entry.
      const storedEntry = files.areCopies.value ? undefined : entry.value
      const storedChecklist = storedEntry && checklistIn(storedEntry)
      const checklist = rebaseChecklist(values.checklist, storedChecklist)
      const occurrence = changed ? occurrenceOf(changed) : undefined
      return saveChecklist(files.uploadApi.value, checklist, {
        subject: { ...occurrence, quorlID: quorlID.value, type: type.value },
        mode: checklistModes[values.taskType ?? 'one'],
        stored: storedChecklist,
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
    () => form.fill(findRequestedItems?.() ?? {}),
  )
  if (task.isNew) refreshDefaultDeadline(form, task.reopened)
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
    extras: computed(() => extrasOf(quorlID.value)),
  }
}

/**
 * Updates the default deadline, "tomorrow at nine", if the form stays open overnight. `reopened` is set if the form was
 * opened with stored input.
 */
function refreshDefaultDeadline(form: ReturnType<typeof useForm<TaskForm>>, reopened: Readonly<Ref<unknown>>) {
  let lastDefaultDeadline = form.values.deadline
  watch(useClock(), now => {
    const { deadline, repeat } = newTaskForm()
    const isUnchanged = form.values.deadline === lastDefaultDeadline
    if (!isUnchanged || deadline === lastDefaultDeadline) return
    // A series keeps its first date, since it has days of its own.
    if (form.values.repeat.useRepeats) return
    // Once the user has begun to fill in the form, the deadline stays until it is over.
    const isBegun = form.changed || Boolean(reopened.value)
    const isOver = Number(lastDefaultDeadline) * 1000 <= now
    if (isBegun && !isOver) return

    lastDefaultDeadline = deadline
    form.fill({ deadline, repeat })
  })
}

export type TaskFormApi = ReturnType<typeof useTaskForm>
