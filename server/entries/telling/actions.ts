import { inWordsOf } from '../../../api/texts/givenNames.ts'
import type { Texts } from '../../core/texts.ts'

type Phrase = (texts: Texts, words: { '%names': string; '%time': string }) => string

const callOff: Phrase = ({ t }, words) => t('Cancelled by %names', 'activity', words)
const edit: Phrase = ({ t }, words) => t('Changed by %names', 'activity', words)
const takeOff: Phrase = ({ t }, words) => t('No longer yours: %names', 'activity', words)
const move: Phrase = ({ t }, words) => t('Now on %time. Do you come?', 'activity', words)

/**
 * What people have done with entries. The names stand behind, so that no language has to know there whether they are
 * one or several, men or women.
 */
const phrases = {
  create: ({ t }, words) => t('Published by %names', 'activity', words),
  edit,
  editAll: edit,
  comment: ({ t }, words) => t('Comment by %names', 'activity', words),
  unsent: ({ t }) => t('Message could not be sent.', 'comments'),
  mention: ({ t }, words) => t('Mentions you: %names', 'activity', words),
  decide: ({ t }, words) => t('Decided by %names', 'activity', words),
  remind: ({ t }, words) => t('Reminder from %names', 'activity', words),
  vote: ({ t }, words) => t('Vote wanted by %names', 'activity', words),
  add: ({ t }, words) => t('Created by %names', 'activity', words),
  assign: ({ t }, words) => t('Assigned to you by %names', 'activity', words),
  dispatchable: ({ t }, words) => `${t('inDispatchTaskState', 'tasks')}. ${t('Created by %names', 'activity', words)}`,
  handOver: ({ t }, words) => t('Handed over to you by %names', 'activity', words),
  accept: ({ t }, words) => t('Accepted by %names', 'activity', words),
  process: ({ t }, words) => t('In progress: %names', 'activity', words),
  do: ({ t }, words) => t('Done by %names', 'activity', words),
  doWithProblem: ({ t }, words) => `${t('Done by %names', 'activity', words)}. ${t('Problem', 'checklist')}`,
  doInPart: ({ t }, words) => `${t('Done by %names', 'activity', words)}. ${t('Incomplete checklist', 'tasks')}`,
  doInPartWithProblem: ({ t }, words) =>
    [t('Done by %names', 'activity', words), t('Problem', 'checklist'), t('Incomplete checklist', 'tasks')].join('. '),
  finish: ({ t }, words) => t('Result confirmed by %names', 'activity', words),
  regress: ({ t }, words) => t('Another result wanted by %names', 'activity', words),
  reopen: ({ t }, words) => t('Reopened by %names', 'activity', words),
  delete: ({ t }, words) => t('Deleted by %names', 'activity', words),
  callOff,
  callOffAll: callOff,
  takeOff,
  takeOffAll: takeOff,
  rush: ({ t, labelled }, words) => labelled(t('Rush', 'housekeeping'), words['%names']),
  cancel: ({ t }, words) => t('Given back by %names', 'activity', words),
  dispatch: ({ t }, words) => t('Handed out by %names', 'activity', words),
  park: ({ t }, words) => t('Put on hold by %names', 'activity', words),
  unpark: ({ t }, words) => t('Taken up again by %names', 'activity', words),
  deadline: ({ t }) => t('Due soon', 'activity'),
  due: ({ t }) => t('Due now', 'activity'),
  escalation: ({ t }) => t('Still to be done', 'activity'),
  invite: ({ t }, words) => t('Invitation from %names', 'activity', words),
  maybe: ({ t }, words) => t('May come: %names', 'activity', words),
  move,
  moveAll: move,
  deny: ({ t }, words) => t('Can’t come: %names', 'activity', words),
  start: ({ t }, words) => t('Begins soon, with %names', 'activity', words),
  submit: ({ t }, words) => t('Approval wanted by %names', 'activity', words),
  approve: ({ t }, words) => t('Approved by %names', 'activity', words),
  decline: ({ t }, words) => t('Declined by %names', 'activity', words),
  review: ({ t }, words) => t('Review wanted by %names', 'activity', words),
  discard: ({ t }, words) => t('Deletion wanted by %names', 'activity', words),
  stop: ({ t }, words) => t('Comes no longer. Ordered by %names', 'activity', words),
  reminder: ({ t }, words) => t('Reminder for %names', 'activity', words),
} satisfies Record<string, Phrase>

export type Action = keyof typeof phrases

/** These tell first what was left out of a checklist. */
const inPart: readonly Action[] = ['doInPart', 'doInPartWithProblem']
/** Done, but not as it should be. */
export const ofLacks: readonly Action[] = ['doWithProblem', ...inPart]
export const ofDeeds: readonly Action[] = ['do', ...ofLacks]

/** These stay in sight, whoever comes or has done well after them. */
export const ofTrouble: readonly Action[] = ['deny', 'doWithProblem', 'doInPartWithProblem']

/** What is said of a deadline, by nobody: it stands beside what people have done. */
export const ofDeadlines: readonly Action[] = ['deadline', 'due', 'escalation']

/** Comes at a time that somebody has chosen, and is of no use later. */
export const ofMoments: readonly Action[] = ['deadline', 'due', 'start', 'reminder']

/** Said of one day, and true of all later ones. */
export const ofAllLater: readonly Action[] = ['editAll', 'callOffAll', 'takeOffAll', 'moveAll']

/** Told on the first day of a series that it concerns, and of no other. */
export const ofSeries: readonly Action[] = ['assign', 'dispatchable', 'invite', 'editAll', 'moveAll']

/** Told with the beginning of what the entry itself says. */
export const inOwnWords: readonly Action[] = [
  'create',
  'add',
  'edit',
  'editAll',
  'assign',
  'dispatchable',
  'handOver',
  'invite',
  'move',
  'moveAll',
]

/** What was written follows these, and nothing stands between. */
export const ofTalk: readonly Action[] = ['comment', 'mention']

/** Behind these, the time of the entry would be taken for that of the deed. */
export const withoutTime: readonly Action[] = [...ofTalk, ...ofDeeds, 'process', 'finish', 'park', 'unpark']

/** These tell the time themselves. */
export const ofMoves: readonly Action[] = ['move', 'moveAll']

/** These were said of the time that the entry had then. */
export const ofFormerTime: readonly Action[] = [...ofDeadlines, 'accept', 'maybe', 'deny']

export const phrase = (action: Action, texts: Texts, names: string, time = ''): string =>
  phrases[action](texts, { '%names': names, '%time': time })

/** The words that were told with it. What a repair waits for stands before them; what was left out isn't read as done. */
export function toldWith({ action, text }: { action: Action; text: string }, texts: Texts): string {
  if (action === 'park') return text.replace(/^[^:]*/, label => inWordsOf(texts, label))
  return inPart.includes(action) && text ? texts.labelled(texts.t('Not done', 'tasks'), text) : text
}
