import { inWordsOf } from '../../../api/texts/givenNames.ts'
import type { Section } from '../../../api/texts/catalog.ts'
import type { Texts } from '../../core/texts.ts'

/**
 * What the words are that come with it: how the entry begins, what somebody wrote there, did, or left out, why it waits, or a
 * note. A deadline has none, and nobody who says it.
 */
type Words = 'opening' | 'talk' | 'result' | 'lacks' | 'pause' | 'note' | 'deadline'

/**
 * What stands behind it: the time of the entry and its place, or the place alone, where the time would be taken for that of
 * the deed. Some tell the time themselves ("within"), or were said of the time that the entry had then ("former").
 */
type Behind = 'time' | 'place' | 'within' | 'former' | 'nothing'

/** Of a series it is said of one day, once for all days that are hers, or of this and all later ones. */
type Days = 'day' | 'series' | 'later'

/** Somebody has just done it, or it comes with time: by the clock, or at a moment after which it is of no use. */
type Cause = 'deed' | 'clock' | 'moment'

/** News gives way to what comes after it, trouble stays above that. Some stay until she has looked, whatever is over. */
type Stays = 'news' | 'trouble' | 'seen'

type Look = (text: string, section: Section) => string
/** The names stand behind, so that no language has to know there whether they are one or several, men or women. */
type Sentence = (t: Look, labelled: Texts['labelled'], names: string) => string

const told = (words: Words, behind: Behind, days: Days, cause: Cause, stays: Stays, sentence: Sentence) => ({
  words,
  behind,
  days,
  cause,
  stays,
  sentence,
})
type Truth = ReturnType<typeof told>

const edited = (t: Look) => t('Changed by %names', 'activity')
const calledOff = (t: Look) => t('Cancelled by %names', 'activity')
const takenOff = (t: Look) => t('No longer yours: %names', 'activity')
const moved = (t: Look) => t('Now on %time. Are you coming?', 'activity')
const toHandOut = (t: Look) => `${t('inDispatchTaskState', 'tasks')}. ${t('Created by %names', 'activity')}`
const rushed: Sentence = (t, labelled, names) => labelled(t('Rush', 'housekeeping'), names)
const done = (t: Look) => t('Done by %names', 'activity')
const badlyDone = (t: Look) => `${done(t)}. ${t('Problem', 'checklist')}`
const inPart = (t: Look) => t('Incomplete checklist', 'tasks')

/** All that people can be told of an entry, with what is true of it. */
const table = {
  create: told('opening', 'time', 'day', 'deed', 'news', t => t('Published by %names', 'activity')),
  edit: told('opening', 'time', 'day', 'deed', 'news', edited),
  editAll: told('opening', 'time', 'later', 'deed', 'news', edited),
  comment: told('talk', 'nothing', 'day', 'deed', 'news', t => t('Comment by %names', 'activity')),
  unsent: told('note', 'time', 'day', 'clock', 'news', t => t('Message could not be sent.', 'comments')),
  mention: told('talk', 'nothing', 'day', 'deed', 'seen', t => t('Mentions you: %names', 'activity')),
  decide: told('note', 'time', 'day', 'deed', 'news', t => t('Decided by %names', 'activity')),
  remind: told('note', 'time', 'day', 'deed', 'news', t => t('Reminder from %names', 'activity')),
  vote: told('note', 'time', 'day', 'deed', 'news', t => t('Vote requested by %names', 'activity')),
  add: told('opening', 'time', 'day', 'deed', 'news', t => t('Created by %names', 'activity')),
  assign: told('opening', 'time', 'series', 'deed', 'news', t => t('Assigned to you by %names', 'activity')),
  dispatchable: told('opening', 'time', 'series', 'deed', 'news', toHandOut),
  handOver: told('opening', 'time', 'day', 'deed', 'news', t => t('Handed over to you by %names', 'activity')),
  accept: told('note', 'former', 'day', 'deed', 'news', t => t('Accepted by %names', 'activity')),
  process: told('note', 'place', 'day', 'deed', 'news', t => t('In progress: %names', 'activity')),
  do: told('result', 'place', 'day', 'deed', 'news', done),
  doWithProblem: told('result', 'place', 'day', 'deed', 'trouble', badlyDone),
  doInPart: told('lacks', 'place', 'day', 'deed', 'news', t => `${done(t)}. ${inPart(t)}`),
  doInPartWithProblem: told('lacks', 'place', 'day', 'deed', 'trouble', t => `${badlyDone(t)}. ${inPart(t)}`),
  finish: told('note', 'place', 'day', 'deed', 'news', t => t('Result confirmed by %names', 'activity')),
  regress: told('note', 'time', 'day', 'deed', 'news', t => t('Another result requested by %names', 'activity')),
  reopen: told('note', 'time', 'day', 'deed', 'news', t => t('Reopened by %names', 'activity')),
  delete: told('note', 'time', 'day', 'deed', 'news', t => t('Deleted by %names', 'activity')),
  callOff: told('note', 'time', 'day', 'deed', 'news', calledOff),
  callOffAll: told('note', 'time', 'later', 'deed', 'news', calledOff),
  takeOff: told('note', 'time', 'day', 'deed', 'news', takenOff),
  takeOffAll: told('note', 'time', 'later', 'deed', 'news', takenOff),
  rush: told('note', 'time', 'day', 'deed', 'news', rushed),
  cancel: told('note', 'time', 'day', 'deed', 'news', t => t('Given back by %names', 'activity')),
  dispatch: told('note', 'time', 'day', 'deed', 'news', t => t('Handed out by %names', 'activity')),
  park: told('pause', 'place', 'day', 'deed', 'news', t => t('Put on hold by %names', 'activity')),
  unpark: told('note', 'place', 'day', 'deed', 'news', t => t('Resumed by %names', 'activity')),
  deadline: told('deadline', 'former', 'day', 'moment', 'news', t => t('Due soon', 'activity')),
  due: told('deadline', 'former', 'day', 'moment', 'news', t => t('Due now', 'activity')),
  escalation: told('deadline', 'former', 'day', 'clock', 'news', t => t('Still to be done', 'activity')),
  invite: told('opening', 'time', 'series', 'deed', 'news', t => t('Invitation from %names', 'activity')),
  maybe: told('note', 'former', 'day', 'deed', 'news', t => t('May come: %names', 'activity')),
  move: told('opening', 'within', 'day', 'deed', 'news', moved),
  moveAll: told('opening', 'within', 'later', 'deed', 'news', moved),
  deny: told('note', 'former', 'day', 'deed', 'trouble', t => t('Can’t come: %names', 'activity')),
  start: told('note', 'time', 'day', 'moment', 'news', t => t('Begins soon, with %names', 'activity')),
  submit: told('note', 'time', 'day', 'deed', 'news', t => t('Approval requested by %names', 'activity')),
  approve: told('note', 'time', 'day', 'deed', 'news', t => t('Approved by %names', 'activity')),
  decline: told('note', 'time', 'day', 'deed', 'news', t => t('Declined by %names', 'activity')),
  review: told('note', 'time', 'day', 'clock', 'news', t => t('Review requested by %names', 'activity')),
  discard: told('note', 'time', 'day', 'deed', 'news', t => t('Deletion requested by %names', 'activity')),
  stop: told('note', 'time', 'day', 'clock', 'news', t => t('No longer created. Ordered by %names', 'activity')),
  reminder: told('note', 'time', 'day', 'moment', 'seen', t => t('Reminder for %names', 'activity')),
}

export type Action = keyof typeof table

export const truthOf = (action: Action): Truth => table[action]

const actionsWith = (isSo: (action: Action) => boolean) => (Object.keys(table) as Action[]).filter(isSo)

export const isDeed = (action: Action) => ['result', 'lacks'].includes(table[action].words)
export const ofDeeds = actionsWith(isDeed)
/** Done, but not as it should be. */
export const ofLacks = ofDeeds.filter(action => action !== 'do')
export const isDeadline = (action: Action) => table[action].words === 'deadline'
export const ofDeadlines = actionsWith(isDeadline)
export const ofTrouble = actionsWith(action => table[action].stays === 'trouble')
export const untilSeen = actionsWith(action => table[action].stays === 'seen')
export const ofMoments = actionsWith(action => table[action].cause === 'moment')
export const ofSeries = actionsWith(action => table[action].days !== 'day')
export const withOpening = actionsWith(action => table[action].words === 'opening')

/** What has happened, as one sentence or two. */
export const phrase = (action: Action, { t, labelled }: Texts, names: string, time = ''): string =>
  table[action].sentence((text, section) => t(text, section, { '%names': names, '%time': time }), labelled, names)

/** The words that were told with it. What a repair waits for stands before them; what was left out isn't read as done. */
export function toldWith({ action, text }: { action: Action; text: string }, texts: Texts): string {
  const { words } = table[action]
  if (words === 'pause') return text.replace(/^[^:]*/, label => inWordsOf(texts, label))
  return words === 'lacks' && text ? texts.labelled(texts.t('Not done', 'tasks'), text) : text
}
