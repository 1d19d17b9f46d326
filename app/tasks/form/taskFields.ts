import { quorls } from '@/core/house/quorls.ts'
import { hasValue } from '@/core/text.ts'
import DeadlineFields from '@/entries/repeats/DeadlineFields.vue'
import RepeatFields from '@/entries/repeats/RepeatFields.vue'
import { isEndWrong } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import type { Choice, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { formFieldOf } from '@/ui/forms/genericFields.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/house/directory.ts'
import type { Lock } from '@api/house/entryTypes.ts'
import type { GenericField } from '@api/fields.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { hasDeadline } from '@api/tasks/writing.ts'
import { validateChecklist } from '../checklists/editing.ts'
import { choiceText } from '../repeatText.ts'
import type { TaskKind } from '../taskKinds.ts'
import { locationField, newCreaterField, readersField, recipientsField, titleField } from './commonFields.ts'
import KindInput from './KindInput.vue'
import { isForSeveral, isRound, isTask, type TaskForm } from './taskForm.ts'
import { escalationBases, escalationChoices, escalationOptions, lateReminder, remindOptions } from './timeOptions.ts'

export interface FieldContext {
  type: string
  quorlID: Id
  kind: TaskKind
  /** The entry as it was before somebody began to change it. */
  changed?: TaskEvent
  /** Only this day of a series is changed. */
  isOneOfMany: boolean
  /** The state of people who are kept out of this list. */
  lock: Lock | undefined
  /** It may be given to others; else it is her own. */
  mayChooseOthers: boolean
  mayHide: boolean
  /** Somebody else hands it out, so it needs no recipients yet. */
  isDispatched: boolean
  /** Only the creator answers for it, and she has left. */
  needsCreater: boolean
  remindsCreater: string
  countsInAnalytics: boolean
  /** Who reads it even when it is only for those involved. */
  readersHint: string
  /** What a tool or a data type asks for besides. */
  extras: GenericField[]
  usedTags: () => string[] | undefined
}

type Rules = Partial<Record<'categoryRequired' | 'locationRequired', unknown>>
type ToolRules = TmToolRecord & Partial<Record<'predefinedCategoryRequired' | 'predefinedLocationRequired', unknown>>

/** What the quorl demands of the entries of a list. */
function rulesOf(type: string, quorlID: Id): Rules {
  const forms: Record<string, string> = { REPAIR: 'repairForm', GUEST: 'guestForm' }
  const name = forms[type] ?? (isTask(type) ? 'taskForm' : '')
  const quorl = quorls.get()?.[quorlID] as Record<string, unknown> | undefined
  return (quorl?.[name] as Rules | undefined) ?? {}
}

const priorities = (): Choice[] => [
  { value: 'low', label: lang.t('priority_low', 'tasks') },
  { value: 'normal', label: lang.t('priority_normal', 'tasks') },
  { value: 'high', label: lang.t('priority_high', 'tasks') },
  { value: 'max', label: lang.t('priority_max', 'tasks') },
]

/** Words alone won't do where a node has to be chosen. */
const needsNode = (isNeeded: unknown) => (items: TaskForm['category']) =>
  hasValue(isNeeded) && !items.some(({ ID }) => ID) && lang.t('Please choose one from the list.', 'tasks')

/** Walks and inspections are nothing without their points; any other list may be left empty. */
function wrongList(list: Checklist | undefined, type: string): string | false {
  const { errors, wrong } = validateChecklist({ quests: [], ...list, mode: 'alone' })
  const [first] = wrong.values()
  return first ?? (isRound(type) && errors.length > 0 && lang.t('Please add at least one item.', 'checklist'))
}

/** All that the form may ask for, with what is wrong with it. The screen places it. */
export function taskFields(values: TaskForm, at: FieldContext): FormEntry<TaskForm>[] {
  const { type, quorlID, kind, lock } = at
  const rules = rulesOf(type, quorlID)
  const tool = kind.tool as ToolRules | undefined
  const people = { quorlID, exclusionStates: lock ? [lock] : [] }
  const answersForIt = !at.changed || !!(at.changed.isTemplate || at.changed.rights.delete)
  const { options, stateString } = at.changed ?? {}
  // What each has answered in private doesn't become everybody's by one of them.
  const isForEach = options?.privateResult && options.finishType === 'all' && stateString !== 'inDispatch'
  const asksWhoOfThem = isForSeveral(values) && (answersForIt || !isForEach)
  const bases = escalationBases(values, type)
  const yesOrNo = (name: FlagName, label: string): FormField<TaskForm> => ({ name, type: 'flag', label })
  const remind = (name: 'remindRecipients' | 'remindCreater', label: string): FormField<TaskForm> | false =>
    hasDeadline(type) &&
    values.deadline !== null && {
      name,
      type: 'choice',
      label,
      options: remindOptions(),
      hint: values.repeat.useRepeats ? undefined : lateReminder(values.deadline, values[name]),
    }
  return [
    titleField(isTask(type) ? lang.t('Title', 'tasks') : lang.t('In a few words', 'tasks')),
    { name: 'body', type: 'slot', label: lang.t('Anything else?', 'tasks') },
    {
      ...locationField(quorlID),
      required: hasValue(rules.locationRequired) || hasValue(tool?.predefinedLocationRequired),
      check: needsNode(hasValue(rules.locationRequired) || tool?.predefinedLocationRequired),
    },
    Boolean(kind.tree) && {
      name: 'category',
      type: 'own',
      component: KindInput,
      settings: { tree: kind.tree, quorlId: quorlID, isQuiet: isTask(type) },
      label: isTask(type) ? lang.t('Type', 'tasks') : lang.t('What is it about?', 'tasks'),
      required: !isTask(type) || hasValue(rules.categoryRequired),
      check: items =>
        needsNode(hasValue(rules.categoryRequired) || tool?.predefinedCategoryRequired)(items as TaskForm['category']),
    },
    { name: 'tags', type: 'tags', known: at.usedTags, label: lang.t('Tags', 'tasks') },
    at.mayChooseOthers && {
      ...recipientsField(people, lang.t('Who will do it?', 'tasks')),
      required: !values.toAll && !at.isDispatched,
      disable: values.toAll,
    },
    at.mayChooseOthers && yesOrNo('toAll', lang.t('Everybody in the hotel', 'tasks')),
    asksWhoOfThem && {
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
    at.mayHide && !values.toAll && readersField(values.public === false ? at.readersHint : undefined),
    hasDeadline(type) && {
      name: 'deadline',
      type: 'own',
      component: DeadlineFields,
      settings: { canBeNone: !isRound(type), quorlID: at.quorlID },
      label: lang.t('Due', 'tasks'),
      required: isRound(type),
      reasons: { DAYID_COLLISION: lang.t('Two appointments of repeat are on the same date.', 'tasks') },
    },
    hasDeadline(type) &&
      values.deadline !== null &&
      !at.isOneOfMany && {
        name: 'repeat',
        type: 'own',
        component: RepeatFields,
        settings: { deadline: values.deadline },
        label: lang.t('Repeat', 'tasks'),
        inWords: repeat => choiceText(repeat as TaskForm['repeat'], values.deadline ?? 0),
        check: repeat =>
          isEndWrong(repeat as TaskForm['repeat'], values.deadline) &&
          lang.t('The last day is before the first one.', 'tasks'),
      },
    { name: 'priority', type: 'radio', label: lang.t('Priority', 'tasks'), options: priorities() },
    { ...people, name: 'observers', type: 'people', label: lang.t('Who else is told?', 'tasks') },
    yesOrNo('needsAcception', lang.t('Has to be accepted first', 'tasks')),
    yesOrNo('needsResult', lang.t('A result has to be submitted.', 'tasks')),
    // It holds also for checklists, and for what people say of their own accord.
    answersForIt && yesOrNo('privateResult', lang.t('Only I can read the results', 'tasks')),
    yesOrNo('needsEval', lang.t('I confirm the result', 'tasks')),
    yesOrNo('recipientEdit', lang.t('Those responsible may make changes', 'tasks')),
    remind('remindRecipients', lang.t('Remind those responsible', 'tasks')),
    remind('remindCreater', at.remindsCreater),
    {
      name: 'escalationTime',
      type: 'choice',
      label: lang.t('If it is still not done', 'tasks'),
      options: escalationOptions(values, at.changed),
    },
    !['no', 'keep'].includes(values.escalationTime) &&
      bases.length > 1 && {
        name: 'escalationType',
        type: 'radio',
        label: lang.t('The time starts', 'tasks'),
        options: escalationChoices(bases, !at.changed),
      },
    yesOrNo('sendCreateNotification', lang.t('Tell people about it now', 'tasks')),
    at.countsInAnalytics &&
      values.repeat.useRepeats &&
      yesOrNo('includeInAnalytics', lang.t('Include in analytics', 'tasks')),
    at.needsCreater && newCreaterField(people),
    {
      name: 'checklist',
      type: 'slot',
      label: lang.t('Checklist', 'checklist'),
      required: isRound(type),
      check: list => wrongList(list as TaskForm['checklist'], type),
    },
    ...at.extras.map(field => formFieldOf(field, quorlID) as FormField<TaskForm> | false),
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
