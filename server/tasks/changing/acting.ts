import type { StatusActionRequest } from '../../../api/tasks/tasks.ts'
import { act, entryState, isOpen, type Target, type Work } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { hasWaited } from '../../core/requests/tapTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { takeNewUploads } from '../../entries/files/takeUploads.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { ofTrouble, type Action } from '../../entries/telling/actions.ts'
import { tellNoLonger } from '../../entries/telling/happenings.ts'
import { findOffer, invalidAction } from '../actions.ts'
import { houseLists } from '../kinds.ts'
import { mayReadResult, rightsOn } from '../rights.ts'
import { filesOfResult, optionsOf, placeOfDay, recipientsOf, workOf, type DayRow } from '../rows.ts'
import { deadlineIsOver } from './alarms.ts'
import { makeUpFor, toldOfDeed } from './deeds.ts'
import { keepStep, type Step } from './history.ts'
import { endParking } from './parking.ts'
import { openOnes, remind } from './reminding.ts'
import { tellOfStep } from './tell.ts'

/** Takes an entry one step further, or refuses; it may have waited since `now`. To be called in a transaction. */
export function doAction(db: Database, day: DayRow, userID: number, request: StatusActionRequest, now = unixNow()) {
  const { action } = request
  const recipients = recipientsOf(db, [day.eventID])
  const work = workOf(day, recipients)
  if (hasBegun(work, userID, action)) return
  const wish = readTarget(request.userID)
  const target = findOffer(work, { userID, ...rightsOn(db, day, userID) }, action, wish)
  if (target === undefined || action === 'dispatchWithChanges') throw invalidAction()
  if (isReopened(db, day, work, target, now)) throw invalidAction()
  if (action === 'remind') return remind(db, day, userID, target === 'global' ? openOnes(work) : [target])

  const result = request.result ? cleanHtml(request.result) : ''
  const step = { userID, action, target, result, fields: request.additionalFields, time: now }
  const after = workAfter(db, day, work, step)
  // Where each does it, it is about her alone.
  const doer = work.finishType === 'all' && target !== 'global' ? target : undefined
  tellOfStep(db, day, () => {
    const taken = keepStep(db, day, recipients, after, step)
    // Whoever has done it may have left since, and others have come while somebody was at it.
    if (['regress', 'reopen', 'cancel'].includes(action))
      db.run('INSERT OR IGNORE INTO regroupedDays VALUES (?)', day.eventID)
    endWhatIsOver(db, day, after, step)
    takeNewUploads(db, { ticket: request.ticket, userID }, placeOfDay(day), filesOfResult(taken))
    if (action === 'do') makeUpFor(db, day, taken, doer)
    const told = action === 'do' ? toldOfDeed(db, day, taken) : { action: toldAs(action, day), text: result }
    const { privateResult } = optionsOf(day)
    const isFor = (person: number) => mayReadResult(rightsOn(db, day, person), taken, person)
    // Of many who have to read the same, nobody wants to hear of each, nor of what she has left out. What somebody has to say
    // is for her colleagues, too.
    const isForAll = doer === userID && (result || ofTrouble.includes(told.action)) && !privateResult
    const news = { ...told, userID, hasWaited: hasWaited(now), ...(!isForAll && { onlyTo: doer }) }
    return { ...news, ...(privateResult && { isFor }) }
  })
}

const readTarget = (userID: StatusActionRequest['userID']): Target | undefined =>
  userID === undefined ? undefined : userID === 'global' ? 'global' : Number(userID)

/** She is at it already: of what has waited for a connection, her answers are here before the "Begin" that she had tapped. */
const hasBegun = (work: Work, userID: number, action: string) =>
  ['accept', 'process'].includes(action) &&
  entryState(work) === 'inProcess' &&
  work.recipients.some(one => one.userID === userID && one.state === 'inProcess')

/** Somebody wants more done since; where each does it, of her. */
const isReopened = (db: Database, { eventID }: DayRow, { finishType }: Work, target: Target, time: number) =>
  !!db.get(
    `SELECT 1 FROM taskHistory WHERE eventID = ?1 AND action IN ('reopen', 'regress') AND createTime > ?2
       AND (?3 IS NULL OR userID IS NULL OR userID = ?3)`,
    eventID,
    time,
    finishType === 'all' && target !== 'global' ? target : null,
  )

/** Taking back what somebody said for all at once leaves those who had done it themselves. */
function workAfter(db: Database, day: DayRow, work: Work, { action, target, userID }: Step): Work {
  const undone = action === 'reopen' && target === 'global' ? doneByOthers(db, day) : []
  if (!undone.length) return act(work, action, target, userID)
  return undone.reduce((reopened, one) => act(reopened, 'reopen', one, userID), work)
}

/** Those who are done because somebody said it for all at once. */
const doneByOthers = (db: Database, { eventID }: DayRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT taskRecipients.userID FROM taskRecipients JOIN taskHistory ON taskHistory.ID = stepID
       WHERE taskRecipients.eventID = ? AND taskRecipients.state = 'done' AND action = 'do' AND taskHistory.userID IS NULL`,
      eventID,
    )
    .map(({ userID }) => userID)

/** What a step ends: a hold, news of the deadline, and the news that somebody has accepted it. */
function endWhatIsOver(db: Database, day: DayRow, after: Work, { action, userID, time = unixNow() }: Step) {
  const isDone = entryState(after) === 'done'
  // What is done waits for nothing any more.
  if (!['accept', 'cancel', 'dispatch'].includes(action)) endParking(db, day, isDone ? unixNow() : time)
  deadlineIsOver(db, day, isDone ? undefined : after.recipients.flatMap(one => (isOpen(one) ? [] : one.userID)))
  // Whoever gives it back hasn't accepted it any more.
  if (action === 'cancel') tellNoLonger(db, placeOfDay(day), { actions: ['accept', 'process'], doers: [userID] })
}

/** How people hear of a step. */
export function toldAs(action: string, { list }: Pick<DayRow, 'list'>): Action {
  // A lost thing that was given back would be with its owner.
  if (action === 'cancel' && !houseLists.includes(list)) return 'decline'
  return happenings[action] ?? 'edit'
}

const happenings: Record<string, Action> = {
  accept: 'accept',
  process: 'process',
  do: 'do',
  finish: 'finish',
  regress: 'regress',
  reopen: 'reopen',
  cancel: 'cancel',
  dispatch: 'dispatch',
  park: 'park',
  unpark: 'unpark',
}
