import type { QuestResponse } from '../../api/tasks/checklists.ts'
import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import { noFiles, poolsOf } from '../entries/files/attachments.ts'
import type { EntryPlace } from '../entries/entry.ts'
import { requireRoom } from '../entries/requireRoom.ts'
import { isAnswered, plainAnswer, type Answer } from './answers.ts'
import { madeOf, type StoredChecklist } from './checklists.ts'

export interface ResponseRow extends Answer {
  ID: number
  questID: number
  formerResponse: string | null
  meta: string | null
}

/** Where each answers for herself, two thousand people may have: perhaps only those of one. */
export const responsesOf = (db: Database, { kind, ID, dayID }: EntryPlace, userID: number | null = null) =>
  db.all<ResponseRow>(
    `SELECT * FROM questResponses
     WHERE kind = ? AND entryID = ? AND dayID = ? AND userID = coalesce(?, userID) ORDER BY ID`,
    kind,
    ID,
    dayID,
    userID,
  )

/** In the queries below, CROSS keeps SQLite from reading through everybody's answers to find those of a few entries. */
const listOf = (places: Omit<EntryPlace, 'kind'>[]) => JSON.stringify(places.map(({ ID, dayID }) => [ID, dayID]))

/** The answers of many entries, by `ID dayID`. */
export function responsesOfAll(db: Database, kind: string, places: Omit<EntryPlace, 'kind'>[]) {
  const rows = db.all<ResponseRow & { entryID: number; dayID: number }>(
    `SELECT questResponses.* FROM json_each(?2) AS place
       CROSS JOIN questResponses ON kind = ?1 AND entryID = place.value ->> 0 AND dayID = place.value ->> 1
     ORDER BY questResponses.ID`,
    kind,
    listOf(places),
  )
  return Map.groupBy(rows, ({ entryID, dayID }) => `${entryID} ${dayID}`)
}

/** Which items were a problem in these entries, and how often. */
export const problemsIn = (db: Database, kind: string, places: Omit<EntryPlace, 'kind'>[]) =>
  db.all<{ questID: number; count: number }>(
    `SELECT questID, count(*) AS count FROM json_each(?2) AS place
       CROSS JOIN questResponses ON kind = ?1 AND entryID = place.value ->> 0 AND dayID = place.value ->> 1
     WHERE state = 'problem' GROUP BY questID`,
    kind,
    listOf(places),
  )

/** The answer that counts for this person. */
export const currentResponse = (
  db: Database,
  { kind, ID, dayID }: EntryPlace,
  mode: string,
  questID: number,
  userID: number,
) =>
  db.get<ResponseRow>(
    `SELECT * FROM questResponses
     WHERE kind = ? AND entryID = ? AND dayID = ? AND questID = ? AND (? != 'each' OR userID = ?)`,
    kind,
    ID,
    dayID,
    questID,
    mode,
    userID,
  )

/** Puts an answer in the place of the one that counted. Gives its id. */
export function writeResponse(
  db: Database,
  { kind, ID, dayID }: EntryPlace,
  questID: number,
  answer: Answer & { formerResponse: object | null; meta: object | null },
  existing?: ResponseRow,
): number {
  const { formerResponse, meta } = answer
  const row = {
    ...plainAnswer(answer),
    formerResponse: formerResponse && JSON.stringify(formerResponse),
    meta: meta && JSON.stringify(meta),
  }
  const responseID = existing?.ID ?? db.insert('questResponses', { ...row, kind, entryID: ID, dayID, questID })
  if (existing) db.update('questResponses', existing.ID, row)
  const own = 'questResponses WHERE kind = ? AND entryID = ? AND dayID = ? AND activeUserID = ?'
  requireRoom(db, ['response', 'comment', 'formerResponse', 'meta'], own, [kind, ID, dayID, row.activeUserID])
  return responseID
}

/** How many items each person has answered how. */
export interface AnswerCount extends Pick<Answer, 'userID' | 'state'> {
  count: number
}

/**
 * How far the checklists of many entries are answered, by `ID dayID`. Unless each answers for herself there, the first answer
 * to an item counts: others may have stayed from when each did.
 */
export function progressOf(db: Database, kind: string, places: Omit<EntryPlace, 'kind'>[], isOfEach = false) {
  const answers = `FROM json_each(?2) AS place
    CROSS JOIN questResponses ON kind = ?1 AND entryID = place.value ->> 0 AND dayID = place.value ->> 1`
  const first = `FROM (
    SELECT entryID, dayID, userID, state, min(questResponses.ID) ${answers} GROUP BY entryID, dayID, questID)`
  const rows = db.all<AnswerCount & { entryID: number; dayID: number }>(
    `SELECT entryID, dayID, userID, state, count(*) AS count ${isOfEach ? answers : first}
     GROUP BY entryID, dayID, userID, state`,
    kind,
    listOf(places),
  )
  return Map.groupBy(rows, ({ entryID, dayID }) => `${entryID} ${dayID}`)
}

/** Whether this person has nothing left to answer. */
export function isComplete(
  db: Database,
  place: EntryPlace,
  { mode, quests }: StoredChecklist,
  userID: number,
): boolean {
  const answers = Map.groupBy(responsesOf(db, place, mode === 'each' ? userID : null), response => response.questID)
  return quests
    .filter(quest => quest.questType !== 'headline')
    .every(quest => isAnswered(mode, answers.get(quest.ID) ?? [], userID))
}

/** The part of the entry's files that belongs to an answer. */
export const filesOfResponse = ({ ID }: Pick<ResponseRow, 'ID'>) => `quest/${ID}` as const

/** What an answer's `meta` says of the entry that was made from it, as its reader may see it. */
export type ShowFollowUp = (meta: NonNullable<QuestResponse['meta']>) => QuestResponse['item'] | undefined

/** Answers as they travel, with their files. */
export function sentResponses(
  db: Database,
  place: EntryPlace,
  rows: ResponseRow[],
  showFollowUp: ShowFollowUp,
): QuestResponse[] {
  const pools = rows.length ? poolsOf(db, place) : new Map()
  return rows.map(row => {
    const meta: QuestResponse['meta'] = row.meta ? JSON.parse(row.meta) : null
    const item = meta && showFollowUp(meta)
    return {
      ...plainAnswer(row),
      questID: row.questID,
      instanceID: row.ID,
      meta,
      formerResponse: row.formerResponse ? JSON.parse(row.formerResponse) : null,
      ...(pools.get(filesOfResponse(row)) ?? noFiles),
      ...(item && { item }),
    }
  })
}

/**
 * The entry gets another checklist: the answers to items that stand in both go along, unless it was wished that they don't.
 * A day of a series may have had a list of its own, of the same origin.
 */
export function moveResponses(db: Database, { kind, ID, dayID }: EntryPlace, checklistID: number | null) {
  const isHere = 'kind = ?1 AND entryID = ?2 AND dayID = ?3'
  if (!db.get(`SELECT 1 FROM questResponses WHERE ${isHere}`, kind, ID, dayID)) return
  const isGone = `${isHere} AND questResponses.questID NOT IN (SELECT ID FROM quests WHERE checklistID IS ?4)`
  if (checklistID) {
    db.run(
      `WITH RECURSIVE ${madeOf('answered', `SELECT questID, questID FROM questResponses WHERE ${isHere}`)},
         ${madeOf('kept', 'SELECT ID, ID FROM quests WHERE checklistID = ?4', 'keepsAnswers = 1')}
       UPDATE questResponses SET questID = kept.questID
       FROM answered JOIN kept ON kept.ID = answered.ID
       WHERE answered.questID = questResponses.questID AND ${isGone}`,
      kind,
      ID,
      dayID,
      checklistID,
    )
  }
  db.run(`DELETE FROM questResponses WHERE ${isGone}`, kind, ID, dayID, checklistID)
}

/** Opens all items again. */
export function resetResponses(db: Database, place: EntryPlace, userID: number): ResponseRow[] {
  db.run(
    `UPDATE questResponses SET state = 'unset', response = NULL, activeUserID = ?, createTime = ?
     WHERE kind = ? AND entryID = ? AND dayID = ?`,
    userID,
    unixNow(),
    place.kind,
    place.ID,
    place.dayID,
  )
  return responsesOf(db, place)
}
