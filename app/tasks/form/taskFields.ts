import type { TagInputItem } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import DeadlineFields from '@/entries/repeats/DeadlineFields.vue'
import RepeatFields from '@/entries/repeats/RepeatFields.vue'
import { isEndInvalid } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { formFieldOf } from '@/ui/forms/genericFields.ts'
import type { RecipientsOptions } from '@/ui/search/recipientsSearch.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import type { Lock } from '@api/org/entryTypes.ts'
import type { GenericField } from '@api/fields.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { hasDeadline } from '@api/tasks/creationRules.ts'
import { validateChecklist } from '../checklists/editing.ts'
import { repeatChoiceText } from '../repeatText.ts'
import type { TaskKind } from '../taskKinds.ts'
import { locationField, newCreaterField, readersField, recipientsField, titleField } from './commonFields.ts'
import { rulesOf } from './formKinds.ts'
import KindInput from './KindInput.vue'
import { extraName, isForSeveral, needsChecklist, isTask, type TaskForm } from './taskForm.ts'
import {
  escalationBases,
  escalationChoices,
  escalationOptions,
  lateReminderWarning,
  remindOptions,
} from './timeOptions.ts'

export interface FieldContext {
  type: string
  quorlID: Id
  kind: TaskKind
  /** The edited entry as it was before the changes. */
  changed?: TaskEvent
  /** Whether only one occurrence of a series is edited. */
  isSingleOccurrence: boolean
  /** Users with this lock have no access to such entries, so they can't be selected. */
  lock: Lock | undefined
  /** Whether the entry can be assigned to others. If not, it is the user's own. */
  canAssignOthers: boolean
  canHide: boolean
  /** Whether a dispatcher assigns the entry later, so that it needs no recipients yet. */
  isDispatched: boolean
  /** Whether the author has left, so that another one has to be selected. */
  needsNewAuthor: boolean
  authorReminderLabel: string
  countsInAnalytics: boolean
  /** Tells who can read the entry even if it is visible only to those involved. */
  readersHint: string
  /** Additional fields of a tool or data type. */
  extras: GenericField[]
  usedTags: () => string[] | undefined
}

type ToolRules = TmToolRecord & Partial<Record<'predefinedCategoryRequired' | 'predefinedLocationRequired', unknown>>

const priorities = (): FieldOption[] => [
  { value: 'low', label: lang.t('priority_low', 'tasks') },
  { value: 'normal', label: lang.t('priority_normal', 'tasks') },
  { value: 'high', label: lang.t('priority_high', 'tasks') },
  { value: 'max', label: lang.t('priority_max', 'tasks') },
]

/** Returns an error if the user has typed free text, but has to select a category or location from the list. */
function freeTextError(items: TagInputItem[], isNodeRequired: boolean): string | false {
  const hasNode = items.some(({ ID }) => ID)
  return isNodeRequired && !hasNode && lang.t('Please choose one from the list.', 'tasks')
}

/** Returns the first error in a checklist. Only walks and inspections need at least one item. */
function checklistError(list: Checklist | undefined, type: string): string | false {
  const { errors, wrong } = validateChecklist({ quests: [], ...list, mode: 'alone' })
  const [firstItemError] = wrong.values()
  if (firstItemError !== undefined) return firstItemError
  return needsChecklist(type) && errors.length > 0 && lang.t('Please fill in at least one item.', 'checklist')
}

type FieldsOfForm = FormEntry<TaskForm>[]
type SelectablePeople = Pick<RecipientsOptions, 'quorlID' | 'exclusionStates'>

/** Returns all fields of the task form, with their validation. The page arranges them. */
export function taskFields(values: TaskForm, context: FieldContext): FieldsOfForm {
  const { quorlID, lock } = context
  const people: SelectablePeople = { quorlID, exclusionStates: lock ? [lock] : [] }
  return [
    ...descriptionFields(context),
    ...responsibilityFields(values, context, people),
    ...timeFields(values, context),
    { name: 'priority', type: 'radio', label: lang.t('Priority', 'tasks'), options: priorities() },
    { ...people, name: 'observers', type: 'people', label: lang.t('Who else gets notified?', 'tasks') },
    ...procedureFields(context),
    ...alertFields(values, context),
    context.countsInAnalytics &&
      values.repeat.useRepeats &&
      flagField('includeInAnalytics', lang.t('Include in analytics', 'tasks')),
    context.needsNewAuthor && newCreaterField(people),
    checklistField(context),
    ...context.extras.map(
      field => formFieldOf({ ...field, name: extraName(field.name) }, quorlID) as FormField<TaskForm> | false,
    ),
  ]
}

/** Whether the user is responsible for the entry: its author, or somebody else who may delete it. */
const isInCharge = ({ changed }: FieldContext) =>
  !changed || Boolean(changed.isTemplate) || Boolean(changed.rights.delete)

/** Fields that say what has to be done, and where. */
function descriptionFields({ type, quorlID, kind, usedTags }: FieldContext): FieldsOfForm {
  const rules = rulesOf(type, quorlID)
  const tool = kind.tool as ToolRules | undefined
  const needsLocation = hasValue(rules.locationRequired) || hasValue(tool?.predefinedLocationRequired)
  const needsCategoryNode = hasValue(rules.categoryRequired) || hasValue(tool?.predefinedCategoryRequired)
  return [
    titleField(isTask(type) ? lang.t('Title', 'tasks') : lang.t('In a few words', 'tasks')),
    { name: 'body', type: 'slot', label: lang.t('Anything else?', 'tasks') },
    {
      ...locationField(quorlID),
      required: needsLocation,
      check: (items: TagInputItem[]) => freeTextError(items, needsLocation),
    },
    Boolean(kind.tree) && {
      name: 'category',
      type: 'own',
      component: KindInput,
      settings: { tree: kind.tree, quorlId: quorlID, isQuiet: isTask(type) },
      label: isTask(type) ? lang.t('Type', 'tasks') : lang.t('What is it about?', 'tasks'),
      required: !isTask(type) || hasValue(rules.categoryRequired),
      check: items => freeTextError(items as TaskForm['category'], needsCategoryNode),
    },
    { name: 'tags', type: 'tags', known: usedTags, label: lang.t('Tags', 'tasks') },
  ]
}

/** Fields that say who has to do it, and who may read it. */
function responsibilityFields(values: TaskForm, context: FieldContext, people: SelectablePeople): FieldsOfForm {
  const { canAssignOthers, canHide, isDispatched, readersHint } = context
  const { options, stateString } = context.changed ?? {}
  // If each recipient's results are private, recipients must not turn them into shared ones.
  const hasPrivateResults = options?.privateResult && options.finishType === 'all' && stateString !== 'inDispatch'
  const mayChangeFinishType = isInCharge(context) || !hasPrivateResults
  return [
    canAssignOthers && {
      ...recipientsField(people, lang.t('Who will do it?', 'tasks')),
      required: !values.toAll && !isDispatched,
      disable: values.toAll,
    },
    canAssignOthers && flagField('toAll', lang.t('Everybody in the hotel', 'tasks')),
    isForSeveral(values) &&
      mayChangeFinishType && {
        name: 'taskType',
        type: 'radio',
        label: lang.t('Which of them?', 'tasks'),
        required: true,
        options: [
          { value: 'one', label: lang.t('One of them', 'tasks') },
          { value: 'all', label: lang.t('Each of them', 'tasks') },
          { value: 'coop', label: lang.t('Together', 'tasks') },
        ],
      },
    canHide && !values.toAll && readersField(values.public === false ? readersHint : undefined),
  ]
}

/** The deadline, and how the entry repeats. Some types have neither. */
function timeFields({ deadline }: TaskForm, { type, quorlID, isSingleOccurrence }: FieldContext): FieldsOfForm {
  if (!hasDeadline(type)) return []
  return [
    {
      name: 'deadline',
      type: 'own',
      component: DeadlineFields,
      settings: { canBeNone: !needsChecklist(type), quorlID },
      label: lang.t('Due', 'tasks'),
      required: needsChecklist(type),
      reasons: { DAYID_COLLISION: lang.t('Two appointments of repeat are on the same date.', 'tasks') },
    },
    deadline !== null &&
      !isSingleOccurrence && {
        name: 'repeat',
        type: 'own',
        component: RepeatFields,
        settings: { deadline },
        label: lang.t('Repeat', 'tasks'),
        inWords: repeat => repeatChoiceText(repeat as TaskForm['repeat'], deadline),
        check: repeat =>
          isEndInvalid(repeat as TaskForm['repeat'], deadline) &&
          lang.t('The last day can’t be before the first one.', 'tasks'),
      },
  ]
}

/** Fields that say how the work is accepted, changed and confirmed. */
function procedureFields(context: FieldContext): FieldsOfForm {
  return [
    flagField('needsAcception', lang.t('Has to be accepted first', 'tasks')),
    flagField('needsResult', lang.t('A result has to be submitted.', 'tasks')),
    // Offered even if no result is required: it also covers checklists, and results that are submitted voluntarily.
    isInCharge(context) && flagField('privateResult', lang.t('Only I can read the results', 'tasks')),
    flagField('needsEval', lang.t('I confirm the result', 'tasks')),
    flagField('recipientEdit', lang.t('The people responsible can make changes', 'tasks')),
  ]
}

/** Fields for reminders, escalation, and the notification of a new entry. */
function alertFields(values: TaskForm, { type, changed, authorReminderLabel }: FieldContext): FieldsOfForm {
  const hasReminders = hasDeadline(type) && values.deadline !== null
  const isEscalated = values.escalationTime !== 'no' && values.escalationTime !== 'keep'
  const bases = escalationBases(values, type)
  return [
    hasReminders && reminderField('remindRecipients', lang.t('Remind the people responsible', 'tasks'), values),
    hasReminders && reminderField('remindCreater', authorReminderLabel, values),
    {
      name: 'escalationTime',
      type: 'choice',
      label: lang.t('Notify people if it’s still not done', 'tasks'),
      options: escalationOptions(values, changed),
    },
    isEscalated &&
      bases.length > 1 && {
        name: 'escalationType',
        type: 'radio',
        label: lang.t('Countdown starts', 'tasks'),
        options: escalationChoices(bases, !changed),
      },
    flagField('sendCreateNotification', lang.t('Notify people now', 'tasks')),
  ]
}

const checklistField = ({ type }: FieldContext): FormField<TaskForm> => ({
  name: 'checklist',
  type: 'slot',
  label: lang.t('Checklist', 'checklist'),
  required: needsChecklist(type),
  check: list => checklistError(list as TaskForm['checklist'], type),
})

const reminderField = (
  name: 'remindRecipients' | 'remindCreater',
  label: string,
  { deadline, repeat, [name]: minutesBefore }: TaskForm,
): FormField<TaskForm> => ({
  name,
  type: 'choice',
  label,
  options: remindOptions(),
  // In a series, the reminders of later occurrences are still to come.
  hint: repeat.useRepeats ? undefined : lateReminderWarning(deadline, minutesBefore),
})

const flagField = (name: FlagName, label: string): FormField<TaskForm> => ({ name, type: 'flag', label })

type FlagName =
  | 'toAll'
  | 'needsAcception'
  | 'needsResult'
  | 'privateResult'
  | 'needsEval'
  | 'recipientEdit'
  | 'sendCreateNotification'
  | 'includeInAnalytics'
