import { quorls } from '@/core/org/quorls.ts'
import { hasValue } from '@/core/text.ts'
import DeadlineFields from '@/entries/repeats/DeadlineFields.vue'
import RepeatFields from '@/entries/repeats/RepeatFields.vue'
import { isEndInvalid } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { formFieldOf } from '@/ui/forms/genericFields.ts'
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
import KindInput from './KindInput.vue'
import { isForSeveral, needsChecklist, isTask, type TaskForm } from './taskForm.ts'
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

type Rules = Partial<Record<'categoryRequired' | 'locationRequired', unknown>>
type ToolRules = TmToolRecord & Partial<Record<'predefinedCategoryRequired' | 'predefinedLocationRequired', unknown>>

/** Returns which fields the hotel requires for entries of this type. */
function rulesOf(type: string, quorlID: Id): Rules {
  const forms: Record<string, string> = { REPAIR: 'repairForm', GUEST: 'guestForm' }
  const name = forms[type] ?? (isTask(type) ? 'taskForm' : '')
  const quorl = quorls.get()?.[quorlID] as Record<string, unknown> | undefined
  return (quorl?.[name] as Rules | undefined) ?? {}
}

const priorities = (): FieldOption[] => [
  { value: 'low', label: lang.t('priority_low', 'tasks') },
  { value: 'normal', label: lang.t('priority_normal', 'tasks') },
  { value: 'high', label: lang.t('priority_high', 'tasks') },
  { value: 'max', label: lang.t('priority_max', 'tasks') },
]

/** Returns a check that rejects free text if a category or location has to be selected. */
const requireNode = (isNeeded: unknown) => (items: TaskForm['category']) =>
  hasValue(isNeeded) && !items.some(({ ID }) => ID) && lang.t('Please choose one from the list.', 'tasks')

/** Returns the first error in a checklist. Only walks and inspections need at least one item. */
function checklistError(list: Checklist | undefined, type: string): string | false {
  const { errors, wrong } = validateChecklist({ quests: [], ...list, mode: 'alone' })
  const [first] = wrong.values()
  return (
    first ?? (needsChecklist(type) && errors.length > 0 && lang.t('Please fill in at least one item.', 'checklist'))
  )
}

/** Returns all fields of the task form, with their validation. The page arranges them. */
export function taskFields(values: TaskForm, context: FieldContext): FormEntry<TaskForm>[] {
  const { type, quorlID, kind, lock } = context
  const rules = rulesOf(type, quorlID)
  const tool = kind.tool as ToolRules | undefined
  const people = { quorlID, exclusionStates: lock ? [lock] : [] }
  const isResponsible = !context.changed || !!(context.changed.isTemplate || context.changed.rights.delete)
  const { options, stateString } = context.changed ?? {}
  // If each recipient's results are private, recipients must not turn them into shared ones.
  const isForEach = options?.privateResult && options.finishType === 'all' && stateString !== 'inDispatch'
  const asksFinishType = isForSeveral(values) && (isResponsible || !isForEach)
  const bases = escalationBases(values, type)
  const flagField = (name: FlagName, label: string): FormField<TaskForm> => ({ name, type: 'flag', label })
  const reminderField = (name: 'remindRecipients' | 'remindCreater', label: string): FormField<TaskForm> | false =>
    hasDeadline(type) &&
    values.deadline !== null && {
      name,
      type: 'choice',
      label,
      options: remindOptions(),
      hint: values.repeat.useRepeats ? undefined : lateReminderWarning(values.deadline, values[name]),
    }
  return [
    titleField(isTask(type) ? lang.t('Title', 'tasks') : lang.t('In a few words', 'tasks')),
    { name: 'body', type: 'slot', label: lang.t('Anything else?', 'tasks') },
    {
      ...locationField(quorlID),
      required: hasValue(rules.locationRequired) || hasValue(tool?.predefinedLocationRequired),
      check: requireNode(hasValue(rules.locationRequired) || tool?.predefinedLocationRequired),
    },
    Boolean(kind.tree) && {
      name: 'category',
      type: 'own',
      component: KindInput,
      settings: { tree: kind.tree, quorlId: quorlID, isQuiet: isTask(type) },
      label: isTask(type) ? lang.t('Type', 'tasks') : lang.t('What is it about?', 'tasks'),
      required: !isTask(type) || hasValue(rules.categoryRequired),
      check: items =>
        requireNode(hasValue(rules.categoryRequired) || tool?.predefinedCategoryRequired)(
          items as TaskForm['category'],
        ),
    },
    { name: 'tags', type: 'tags', known: context.usedTags, label: lang.t('Tags', 'tasks') },
    context.canAssignOthers && {
      ...recipientsField(people, lang.t('Who will do it?', 'tasks')),
      required: !values.toAll && !context.isDispatched,
      disable: values.toAll,
    },
    context.canAssignOthers && flagField('toAll', lang.t('Everybody in the hotel', 'tasks')),
    asksFinishType && {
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
    context.canHide && !values.toAll && readersField(values.public === false ? context.readersHint : undefined),
    hasDeadline(type) && {
      name: 'deadline',
      type: 'own',
      component: DeadlineFields,
      settings: { canBeNone: !needsChecklist(type), quorlID: context.quorlID },
      label: lang.t('Due', 'tasks'),
      required: needsChecklist(type),
      reasons: { DAYID_COLLISION: lang.t('Two appointments of repeat are on the same date.', 'tasks') },
    },
    hasDeadline(type) &&
      values.deadline !== null &&
      !context.isSingleOccurrence && {
        name: 'repeat',
        type: 'own',
        component: RepeatFields,
        settings: { deadline: values.deadline },
        label: lang.t('Repeat', 'tasks'),
        inWords: repeat => repeatChoiceText(repeat as TaskForm['repeat'], values.deadline ?? 0),
        check: repeat =>
          isEndInvalid(repeat as TaskForm['repeat'], values.deadline) &&
          lang.t('The last day is before the first one.', 'tasks'),
      },
    { name: 'priority', type: 'radio', label: lang.t('Priority', 'tasks'), options: priorities() },
    { ...people, name: 'observers', type: 'people', label: lang.t('Who else is told?', 'tasks') },
    flagField('needsAcception', lang.t('Has to be accepted first', 'tasks')),
    flagField('needsResult', lang.t('A result has to be submitted.', 'tasks')),
    // Offered even if no result is required: it also covers checklists, and results that are submitted voluntarily.
    isResponsible && flagField('privateResult', lang.t('Only I can read the results', 'tasks')),
    flagField('needsEval', lang.t('I confirm the result', 'tasks')),
    flagField('recipientEdit', lang.t('Those responsible may make changes', 'tasks')),
    reminderField('remindRecipients', lang.t('Remind those responsible', 'tasks')),
    reminderField('remindCreater', context.authorReminderLabel),
    {
      name: 'escalationTime',
      type: 'choice',
      label: lang.t('If it is still not done', 'tasks'),
      options: escalationOptions(values, context.changed),
    },
    !['no', 'keep'].includes(values.escalationTime) &&
      bases.length > 1 && {
        name: 'escalationType',
        type: 'radio',
        label: lang.t('The time starts', 'tasks'),
        options: escalationChoices(bases, !context.changed),
      },
    flagField('sendCreateNotification', lang.t('Tell people about it now', 'tasks')),
    context.countsInAnalytics &&
      values.repeat.useRepeats &&
      flagField('includeInAnalytics', lang.t('Include in analytics', 'tasks')),
    context.needsNewAuthor && newCreaterField(people),
    {
      name: 'checklist',
      type: 'slot',
      label: lang.t('Checklist', 'checklist'),
      required: needsChecklist(type),
      check: list => checklistError(list as TaskForm['checklist'], type),
    },
    ...context.extras.map(field => formFieldOf(field, quorlID) as FormField<TaskForm> | false),
  ]
}

type FlagName =
  | 'toAll'
  | 'needsAcception'
  | 'needsResult'
  | 'privateResult'
  | 'needsEval'
  | 'recipientEdit'
  | 'sendCreateNotification'
  | 'includeInAnalytics'
