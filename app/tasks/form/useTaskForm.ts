import { entryType } from '@/core/org/entryTypes.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import type { OccurrenceRef } from '@/entries/form/entryFormKind.ts'
import { openingParams } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import { usedTags } from '@/entries/usedTags.ts'
import { useClock } from '@/ui/clock.ts'
import { useReadersHint } from '@/ui/people/useReadersHint.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import { editUrl } from '../formUrls.ts'
import {
  authorReminderLabel,
  dayEntries,
  editedOccurrence,
  editsOneDay,
  needsNewAuthor,
  type DayAnswer,
} from '../occurrenceEntries.ts'
import { kindOf } from '../taskKinds.ts'
import { extraFieldsOf, loadExtraValues, type DataType } from './extraFields.ts'
import { hasFormRight, templateKinds, titlesOf, typeFromUrl } from './formKinds.ts'
import { repairFields } from './repairFields.ts'
import {
  draftOptions,
  fillNewTask,
  requestedItems,
  storedValues,
  templateOptions,
  treesReady,
  typeOfEntry,
  valuesOfDraft,
  valuesOfEntry,
  valuesOfNewTask,
  valuesOfTemplate,
} from './taskContent.ts'
import { taskFields } from './taskFields.ts'
import { defaultDeadline, isExtra, isTask, newTaskForm, renewedDeadline, type TaskForm } from './taskForm.ts'
import { taskRequests } from './taskRequests.ts'
import { autoTitle } from './typeDefaults.ts'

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
 * 5. the user's input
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
  /** Whether the selected type has a dispatcher, who assigns the entry. `useTypeDefaults()` sets it. */
  const isDispatched = ref(false)
  /** The data type of a repair, with its fields. `useExtraFields()` loads it. */
  const dataType = shallowRef<DataType>({})
  const readFields = repairFields()
  const readersHint = ref('')
  const tags = usedTags('tasks2')
  const { prepare, request } = taskRequests(type, dataType)

  /** The default deadline with which the form was filled. For stored input, that may have been days ago. */
  let previousDefault = defaultDeadline()
  /** Returns new values for the default deadline, "tomorrow at nine", if it has to be updated. */
  function refreshDeadline(values: TaskForm, isBegun: boolean) {
    const renewed = renewedDeadline(values, { previousDefault, isBegun })
    if (renewed) previousDefault = renewed.deadline
    return renewed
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
        extras: extraFieldsOf(type.value, quorlID, dataType.value),
        usedTags: tags,
      }),

    fillNew: state => fillNewTask(state, type.value),
    beforeFill(event) {
      type.value = typeOfEntry(event)
    },
    async valuesOf(event, { source, options }, state) {
      await treesReady(typeOfEntry(event), event.quorlID)
      switch (source) {
        case 'copy':
          return storedValues(event)
        case 'draft':
          return valuesOfDraft(event, options, state.entry.value)
        case 'template':
          return valuesOfNewTask(event, options, state)
        case 'itself': {
          // Without `changed`, the user edits a template.
          const values = changed ? valuesOfEntry(event, changed.editMode) : valuesOfTemplate(event, options)
          return { ...values, ...(await loadExtraValues(event, readFields)) }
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
    refreshDefaults(values, time) {
      previousDefault = defaultDeadline(new Date(time))
      return refreshDeadline(values, true) ?? {}
    },
    prepare,
    request,
    submit: ({ form }, send) => submitSeries(form, send, true),
    options: (values, role) => (role === 'draft' ? draftOptions(values) : templateOptions(values)),
    newQuery: () => (isTask(type.value) ? '?fromCreate=create' : ''),
    editUrl,
  })

  const { form, quorlID, opened } = task
  const kind = computed(() => kindOf(type.value, quorlID.value))
  if (task.isNew) {
    // The form may stay open overnight.
    watch(useClock(), () => {
      const isBegun = form.changed || Boolean(task.reopened.value)
      const renewed = refreshDeadline(form.values, isBegun)
      if (renewed) form.replace(renewed)
    })
  }
  // Drafts on the server have a location and category of their own.
  if (task.isNew && !opened.draftID) {
    // Fill in the location and category again when their trees are loaded: offline, that may be later, or never.
    watch(
      () => [kind.value.tree?.isKnown(), roomLocations.isKnown()].join(),
      () => form.fill(requestedItems(opened, type.value, quorlID.value)),
    )
  }
  useReadersHint(
    'tasks2',
    readersHint,
    () => form.values.public === false && { quorlID: quorlID.value, type: type.value },
  )
  return {
    ...task,
    type,
    kind,
    isDispatched,
    dataType,
    readFields,
    extras: computed(() => extraFieldsOf(type.value, quorlID.value, dataType.value)),
  }
}

export type TaskFormApi = ReturnType<typeof useTaskForm>
