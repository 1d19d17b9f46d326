import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { Section } from '../../../api/texts/catalog.ts'
import type { Texts } from '../../core/texts.ts'

/**
 * The kind of text in a notification: the beginning of the entry, a comment, the result of a task, checklist items that
 * were left out, the reason for a pause, or a note. Deadlines have neither text nor author.
 */
type TextKind = 'opening' | 'comment' | 'result' | 'missingItems' | 'pauseReason' | 'note' | 'deadline'

/**
 * The text after the sentence of a notification:
 * - "placeAndTime": place and time of the entry.
 * - "place": only its place, because its time could be mistaken for the time of the action.
 * - "newTime": only its place, because the sentence contains the time. That changes once the notification was read:
 * then place and time follow.
 * - "timeUntilRead": place and time. Once the notification was read, only the place, because the action was about the
 * time that the entry had then.
 */
type Suffix = 'placeAndTime' | 'place' | 'newTime' | 'timeUntilRead' | 'nothing'

/**
 * Whether a notification concerns one occurrence, a whole series (notified once, not per occurrence), or an occurrence
 * and all later ones.
 */
type Scope = 'occurrence' | 'series' | 'later'

/**
 * The cause of a notification: an action of a user, a scheduled job, or a moment such as a deadline. After that moment,
 * the notification is useless.
 */
type Trigger = 'user' | 'schedule' | 'moment'

/**
 * How long a notification matters:
 * - "news": until there is a later notification.
 * - "problem": it stays above later notifications until it is read.
 * - "untilRead": it stays unread until the user reads it, even if the entry has ended.
 */
type Priority = 'news' | 'problem' | 'untilRead'

interface Definition {
  sentence: Sentence
  text: TextKind
  suffix: Suffix
  scope: Scope
  trigger: Trigger
  priority: Priority
}

type Translate = (text: string, section: Section) => string
/**
 * Returns the sentence of a notification, such as "Published by Ann Lee". Names come last, so that no translation
 * depends on their number or gender.
 */
type Sentence = (t: Translate, labelled: Texts['labelled'], names: string) => string

/** Defines an action. Properties that most actions have in common are the defaults. */
const define = (sentence: Sentence, properties: Partial<Omit<Definition, 'sentence'>> = {}): Definition => ({
  sentence,
  text: 'note',
  suffix: 'placeAndTime',
  scope: 'occurrence',
  trigger: 'user',
  priority: 'news',
  ...properties,
})

const edited = (t: Translate) => t('Changed by %names', 'activity')
const cancelled = (t: Translate) => t('Canceled by %names', 'activity')
const taken = (t: Translate) => t('You were removed by %names', 'activity')
const moved = (t: Translate) => t('New time: %time. Are you coming?', 'activity')
const toAssign = (t: Translate) => `${t('inDispatchTaskState', 'tasks')}. ${t('Created by %names', 'activity')}`
const rushed: Sentence = (t, labelled, names) => labelled(t('Rush', 'housekeeping'), names)
const done = (t: Translate) => t('Done by %names', 'activity')
const doneWithProblem = (t: Translate) => `${done(t)}. ${t('Problem', 'checklist')}`
const incomplete = (t: Translate) => t('Incomplete checklist', 'tasks')

/** All types of activities and notifications, with their properties. */
const definitions = {
  create: define(t => t('Published by %names', 'activity'), { text: 'opening' }),
  edit: define(edited, { text: 'opening' }),
  editAll: define(edited, { text: 'opening', scope: 'later' }),
  comment: define(t => t('Comment by %names', 'activity'), { text: 'comment', suffix: 'nothing' }),
  unsent: define(t => t('Message could not be sent.', 'comments'), { trigger: 'schedule' }),
  mention: define(t => t('Mentions you: %names', 'activity'), {
    text: 'comment',
    suffix: 'nothing',
    priority: 'untilRead',
  }),
  decide: define(t => t('Decided by %names', 'activity')),
  remind: define(t => t('Reminder from %names', 'activity')),
  vote: define(t => t('Vote requested by %names', 'activity')),
  add: define(t => t('Created by %names', 'activity'), { text: 'opening' }),
  assign: define(t => t('Assigned to you by %names', 'activity'), { text: 'opening', scope: 'series' }),
  dispatchable: define(toAssign, { text: 'opening', scope: 'series' }),
  handOver: define(t => t('Handed over to you by %names', 'activity'), { text: 'opening' }),
  accept: define(t => t('Accepted by %names', 'activity'), { suffix: 'timeUntilRead' }),
  process: define(t => t('In progress: %names', 'activity'), { suffix: 'place' }),
  do: define(done, { text: 'result', suffix: 'place' }),
  doWithProblem: define(doneWithProblem, { text: 'result', suffix: 'place', priority: 'problem' }),
  doInPart: define(t => `${done(t)}. ${incomplete(t)}`, { text: 'missingItems', suffix: 'place' }),
  doInPartWithProblem: define(t => `${doneWithProblem(t)}. ${incomplete(t)}`, {
    text: 'missingItems',
    suffix: 'place',
    priority: 'problem',
  }),
  finish: define(t => t('Result confirmed by %names', 'activity'), { suffix: 'place' }),
  regress: define(t => t('Another result requested by %names', 'activity')),
  reopen: define(t => t('Reopened by %names', 'activity')),
  delete: define(t => t('Deleted by %names', 'activity')),
  callOff: define(cancelled),
  callOffAll: define(cancelled, { scope: 'later' }),
  takeOff: define(taken),
  takeOffAll: define(taken, { scope: 'later' }),
  rush: define(rushed),
  cancel: define(t => t('Given back by %names', 'activity')),
  dispatch: define(t => t('Handed out by %names', 'activity')),
  park: define(t => t('Put on hold by %names', 'activity'), { text: 'pauseReason', suffix: 'place' }),
  unpark: define(t => t('Resumed by %names', 'activity'), { suffix: 'place' }),
  deadline: define(t => t('Due soon', 'activity'), { text: 'deadline', suffix: 'timeUntilRead', trigger: 'moment' }),
  due: define(t => t('Due now', 'activity'), { text: 'deadline', suffix: 'timeUntilRead', trigger: 'moment' }),
  escalation: define(t => t('Still to do', 'activity'), {
    text: 'deadline',
    suffix: 'timeUntilRead',
    trigger: 'schedule',
  }),
  invite: define(t => t('Invitation from %names', 'activity'), { text: 'opening', scope: 'series' }),
  maybe: define(t => t('Might come: %names', 'activity'), { suffix: 'timeUntilRead' }),
  move: define(moved, { text: 'opening', suffix: 'newTime' }),
  moveAll: define(moved, { text: 'opening', suffix: 'newTime', scope: 'later' }),
  deny: define(t => t('Can’t come: %names', 'activity'), { suffix: 'timeUntilRead', priority: 'problem' }),
  start: define(t => t('Starting soon, with %names', 'activity'), { trigger: 'moment' }),
  submit: define(t => t('Approval requested by %names', 'activity')),
  approve: define(t => t('Approved by %names', 'activity')),
  decline: define(t => t('Declined by %names', 'activity')),
  review: define(t => t('Review requested by %names', 'activity'), { trigger: 'schedule' }),
  discard: define(t => t('Deletion requested by %names', 'activity')),
  stop: define(t => t('Report paused. Scheduled by %names', 'activity'), { trigger: 'schedule' }),
  reminder: define(t => t('Reminder for %names', 'activity'), { trigger: 'moment', priority: 'untilRead' }),
}

export type ActionType = keyof typeof definitions

export const definitionOf = (action: ActionType): Definition => definitions[action]

const typesWhere = (condition: (action: ActionType) => boolean) =>
  (Object.keys(definitions) as ActionType[]).filter(condition)

export const isCompletion = (action: ActionType) => ['result', 'missingItems'].includes(definitions[action].text)
export const completionTypes = typesWhere(isCompletion)
/** Notifications that a task was completed, but with a problem or an incomplete checklist. */
export const incompleteTypes = completionTypes.filter(action => action !== 'do')
export const isDeadline = (action: ActionType) => definitions[action].text === 'deadline'
export const deadlineTypes = typesWhere(isDeadline)
export const problemTypes = typesWhere(action => definitions[action].priority === 'problem')
export const persistentTypes = typesWhere(action => definitions[action].priority === 'untilRead')
export const urgentTypes = typesWhere(action => definitions[action].trigger === 'moment')
export const seriesTypes = typesWhere(action => definitions[action].scope !== 'occurrence')
export const typesWithOpening = typesWhere(action => definitions[action].text === 'opening')

/** Returns the sentence of an action for the headline. */
export const headlineSentence = (action: ActionType, { t, labelled }: Texts, names: string, time = ''): string =>
  definitions[action].sentence((text, section) => t(text, section, { '%names': names, '%time': time }), labelled, names)

/**
 * Returns the text of a notification. The reason for a pause is translated, and "Not done" precedes checklist items
 * that were left out.
 */
export function notificationBody({ action, text }: { action: ActionType; text: string }, texts: Texts): string {
  const { text: kind } = definitions[action]
  if (kind === 'pauseReason') return text.replace(/^[^:]*/, label => translateDefaultNames(texts, label))
  return kind === 'missingItems' && text ? texts.labelled(texts.t('Not done', 'tasks'), text) : text
}
