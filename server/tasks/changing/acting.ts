import { isHeadline } from '../../../api/tasks/quests.ts'
import type { ActionFieldValue } from '../../../api/tasks/taskActions.ts'
import type { StatusActionRequest } from '../../../api/tasks/tasks.ts'
import { act, activeOf, entryState, isOpen, type Target, type Work } from '../../../api/tasks/taskStates.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import { responsesOf } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { Refusal } from '../../core/refusal.ts'
import { hasWaited } from '../../core/requests/tapTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { ofLacks, type Action } from '../../entries/telling/actions.ts'
import { takeNewUploads } from '../../entries/files/takeUploads.ts'
import { notificationsChanged, tellNoLonger } from '../../entries/telling/happenings.ts'
import { requireRoom } from '../../entries/requireRoom.ts'
import { cleanHtml, excerpt } from '../../entries/richText.ts'
import { findOffer } from '../actions.ts'
import { deadlineIsOver } from './alarms.ts'
import { writeState } from './days.ts'
import { writeHolders } from './holders.ts'
import { houseLists, lockOfList } from '../kinds.ts'
import { questTitles } from '../reading/quests.ts'
import { peopleIn } from '../people.ts'
import { mayReadResult, rightsOn } from '../rights.ts'
import {
  filesOfResult,
  optionsOf,
  placeOfDay,
  recipientsOf,
  workOf,
  type DayRow,
  type HistoryRow,
  type RecipientRow,
} from '../rows.ts'
import { tell, tellOfStep } from './tell.ts'

/** Each list that shows an entry brings what people have said of their steps. In bytes. */
const roomForResults = 200_000

/** The app says that somebody was probably faster. */
const invalidAction = () => new Refusal(409, 'INVALID_ACTION', { errors: 'INVALID_ACTION' })

const readTarget = (userID: StatusActionRequest['userID']): Target | undefined =>
  userID === undefined ? undefined : userID === 'global' ? 'global' : Number(userID)

/** Somebody wants more done since; where each does it, of her. */
const isReopened = (db: Database, { eventID }: DayRow, { finishType }: Work, target: Target, time: number) =>
  !!db.get(
    `SELECT 1 FROM taskHistory WHERE eventID = ?1 AND action IN ('reopen', 'regress') AND createTime > ?2
       AND (?3 IS NULL OR userID IS NULL OR userID = ?3)`,
    eventID,
    time,
    finishType === 'all' && target !== 'global' ? target : null,
  )

/** She is at it already: of what has waited for a connection, her answers are here before the "Begin" that she had tapped. */
const hasBegun = (work: Work, userID: number, action: string) =>
  ['accept', 'process'].includes(action) &&
  entryState(work) === 'inProcess' &&
  work.recipients.some(one => one.userID === userID && one.state === 'inProcess')

/** Takes an entry one step further, or refuses; it may have waited since `now`. To be called in a transaction. */
export function doAction(db: Database, day: DayRow, userID: number, request: StatusActionRequest, now = unixNow()) {
  const recipients = recipientsOf(db, [day.eventID])
  const work = workOf(day, recipients)
  if (hasBegun(work, userID, request.action)) return
  const result = request.result ? cleanHtml(request.result) : ''
  const wish = readTarget(request.userID)
  const target = findOffer(work, { userID, ...rightsOn(db, day, userID) }, request.action, wish)
  if (target === undefined || request.action === 'dispatchWithChanges') throw invalidAction()
  if (isReopened(db, day, work, target, now)) throw invalidAction()
  if (request.action === 'remind') return remind(db, day, userID, target === 'global' ? openOnes(work) : [target])

  const undone = request.action === 'reopen' && target === 'global' ? doneByOthers(db, day) : []
  const after = undone.length
    ? undone.reduce((reopened, one) => act(reopened, 'reopen', one, userID), work)
    : act(work, request.action, target, userID)
  tellOfStep(db, day, () => {
    const { action, additionalFields: fields } = request
    const step = takeStep(db, day, recipients, after, { userID, action, target, result, fields, time: now })
    // Whoever has done it may have left since.
    if (['regress', 'reopen'].includes(action)) db.run('INSERT OR IGNORE INTO regroupedDays VALUES (?)', day.eventID)
    const isOver = entryState(after) === 'done'
    // What is done waits for nothing any more.
    if (!['accept', 'cancel', 'dispatch'].includes(action)) endParking(db, day, isOver ? unixNow() : now)
    deadlineIsOver(db, day, isOver ? undefined : after.recipients.flatMap(one => (isOpen(one) ? [] : one.userID)))
    takeNewUploads(db, { ticket: request.ticket, userID }, placeOfDay(day), filesOfResult(step))
    const isFor = (person: number) => mayReadResult(rightsOn(db, day, person), step, person)
    // Whoever gives it back hasn't accepted it any more.
    if (action === 'cancel') tellNoLonger(db, placeOfDay(day), { actions: ['accept', 'process'], doers: [userID] })
    // Where each does it, it is about her alone.
    const doer = work.finishType === 'all' && target !== 'global' ? target : undefined
    if (action === 'do') makeUpFor(db, day, step, doer)
    const told = action === 'do' ? toldOfDeed(db, day, step) : { action: toldAs(action, day), text: result }
    const { privateResult } = optionsOf(day)
    // Of many who have to read the same, nobody wants to hear of each. What somebody has to say is for her colleagues, too.
    const isForAll = doer === userID && told.text && !privateResult
    const news = { ...told, userID, hasWaited: hasWaited(now), ...(!isForAll && { onlyTo: doer }) }
    return { ...news, ...(privateResult && { isFor }) }
  })
}

/** How people hear of a step. */
export function toldAs(action: string, { list }: Pick<DayRow, 'list'>): Action {
  // A lost thing that was given back would be with its owner.
  if (action === 'cancel' && !houseLists.includes(list)) return 'decline'
  return happenings[action] ?? 'edit'
}

/** How people hear that it is done. */
export function toldOfDeed(
  db: Database,
  day: DayRow,
  { userID, result }: HistoryRow,
): { action: Action; text: string } {
  const lack = lackOn(db, day, optionsOf(day).finishType === 'all' ? userID : null)
  return { action: lack?.action ?? 'do', text: [lack?.text, result].filter(Boolean).join(' · ') }
}

/** What was not in order on a round, or left out. Whoever comes next may never open an entry that is done. */
function lackOn(db: Database, day: DayRow, doer: number | null): { action: Action; text: string } | undefined {
  const checklist = day.checklistID ? readChecklist(db, day.checklistID) : undefined
  if (!checklist) return undefined
  const given = responsesOf(db, placeOfDay(day), doer).filter(({ state }) => state !== 'unset')
  const answers = Map.groupBy(given, ({ questID }) => questID)
  const wanted = [...questTitles(checklist.quests)].filter(([quest]) => !isHeadline(quest))
  const problems = wanted.flatMap(([quest, title]) =>
    (answers.get(quest.ID) ?? [])
      .filter(({ state }) => state === 'problem')
      .map(({ response, comment }) => {
        const found = [response, comment].filter(Boolean).join(', ')
        return [title, found].filter(Boolean).join(': ')
      }),
  )
  const left = wanted.flatMap(([quest, title]) => (answers.has(quest.ID) ? [] : title))
  const problem = escapeHtml(problems.join(', '))
  if (!left.length) return problems.length ? { action: 'doWithProblem', text: problem } : undefined
  // Of all that is told only the beginning is kept, and what she has written herself stands behind.
  const missing = escapeHtml(excerpt(left.join(', '), 60))
  return problems.length
    ? { action: 'doInPartWithProblem', text: `${missing} · ${problem}` }
    : { action: 'doInPart', text: missing }
}

/**
 * Where it was done before, what was wrong or left out then holds no more; where each does it, of her part alone. Whoever has
 * to check results is still asked to.
 */
function makeUpFor(db: Database, day: DayRow, step: HistoryRow, doer?: number) {
  const doers = db.all<{ createrID: number }>(
    `SELECT createrID FROM taskHistory WHERE eventID = ? AND ID < ? AND action = 'do'
     GROUP BY createrID HAVING min(userID IS coalesce(?, userID))`,
    day.eventID,
    step.ID,
    doer ?? null,
  )
  if (!doers.length) return
  const told = db.all<{ userID: number }>(
    `UPDATE notifications SET action = 'do', text = '', isOpen = isOpen AND isAsked
     WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action IN (SELECT value FROM json_each(?))
       AND createrID IN (SELECT value FROM json_each(?))
     RETURNING userID`,
    day.taskID,
    day.dayID,
    JSON.stringify(ofLacks),
    JSON.stringify(doers.map(({ createrID }) => createrID)),
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}

/** Whoever is at it has taken it up again, unless somebody has put it on hold since that `time`. */
export function endParking(db: Database, { eventID, secondaryState }: DayRow, time: number) {
  const isParkedSince = () =>
    db.get(`SELECT 1 FROM taskHistory WHERE eventID = ? AND action = 'park' AND createTime > ?`, eventID, time)
  if (secondaryState && !isParkedSince()) {
    db.update('taskDays', eventID, { secondaryState: '', parkingReason: '' }, 'eventID')
  }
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

const openOnes = (work: Work) => activeOf(work).flatMap(one => (one.state === 'done' ? [] : [one.userID]))

/** Those who are done because somebody said it for all at once. Taking that back leaves who had done it herself. */
const doneByOthers = (db: Database, { eventID }: DayRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT taskRecipients.userID FROM taskRecipients JOIN taskHistory ON taskHistory.ID = stepID
       WHERE taskRecipients.eventID = ? AND taskRecipients.state = 'done' AND action = 'do' AND taskHistory.userID IS NULL`,
      eventID,
    )
    .map(({ userID }) => userID)

interface Step {
  userID: number
  action: string
  target: Target
  result?: string
  fields?: ActionFieldValue[]
  /** When, if not now. */
  time?: number
}

/** Keeps a step, and where it has brought those who have the entry. */
export function takeStep(db: Database, day: DayRow, recipients: RecipientRow[], after: Work, step: Step): HistoryRow {
  const taken = addHistory(db, day, step, entryState(after))
  const former = new Map(recipients.map(one => [one.userID, one]))
  const holders = after.recipients.map(({ userID, state }) => {
    const before = former.get(userID)!
    return state === before.state ? before : { userID, state, stepID: taken.ID }
  })
  writeHolders(db, day, recipients, holders, step.time)
  writeState(db, day, after, step.time)
  return taken
}

/** `state` is the entry's afterwards. */
export function addHistory(db: Database, { eventID }: Pick<DayRow, 'eventID'>, step: Step, state: string): HistoryRow {
  const added = db.get<HistoryRow>(
    `INSERT INTO taskHistory (eventID, userID, createrID, action, state, result, fields, createTime)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    eventID,
    step.target === 'global' ? null : step.target,
    step.userID,
    step.action,
    state,
    step.result ?? '',
    step.fields?.length ? JSON.stringify(step.fields) : null,
    step.time ?? unixNow(),
  )!
  const own = 'taskHistory WHERE eventID = ? AND createrID = ?'
  requireRoom(db, ['result', 'fields'], own, [eventID, step.userID], roomForResults)
  return added
}

const shortestPause = 10

/** Reminds people of an entry. A double tap reminds them once. Of who has left, nobody is to think that she will do it. */
function remind(db: Database, day: DayRow, userID: number, people: number[]) {
  const isHeard = !people.length || peopleIn(db, day.quorlID, { user: people }, lockOfList(day.list)).length > 0
  if (!isHeard) throw new Refusal(409, 'No longer works here')
  const reminded = db.all<{ userID: number }>(
    `SELECT userID FROM notifications
     WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action = 'remind' AND createrID = ? AND timestamp > ?`,
    day.taskID,
    day.dayID,
    userID,
    unixNow() - shortestPause,
  )
  const recently = new Set(reminded.map(one => one.userID))
  const others = people.filter(one => !recently.has(one))
  if (others.length) tell(db, day, { action: 'remind', userID }, others, others)
}

/** Reminds everybody who still has something to do. To be called in a transaction. */
export function remindAll(db: Database, day: DayRow, userID: number) {
  if (!rightsOn(db, day, userID).manage || day.state === 'done') throw invalidAction()
  remind(db, day, userID, openOnes(workOf(day, recipientsOf(db, [day.eventID]))))
}
