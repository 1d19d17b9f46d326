import type { QuestResponse } from '../../api/tasks/checklists.ts'
import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import { noFiles, poolsOf } from '../entries/files/attachments.ts'
import type { EntryRef } from '../entries/entry.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { enforceTextLimit } from '../entries/enforceTextLimit.ts'
import { isAnswered, plainAnswer, type Answer } from './answers.ts'
import { questVersionsSql, type StoredChecklist } from './checklists.ts'

export interface ResponseRow extends Answer {
  ID: number
  questID: number
  formerResponse: string | null
  meta: string | null
}

/**
 * Loads the answers to an entry's checklist. In mode "each" there may be thousands, so pass a `userID` to load only
 * those of one user.
 */
export const loadAnswers = (db: Database, { kind, ID, dayID }: EntryRef, userID: number | null = null) =>
  db.all<ResponseRow>(
    `SELECT * FROM questResponses
     WHERE kind = ? AND entryID = ? AND dayID = ? AND userID = coalesce(?, userID) ORDER BY ID`,
    kind,
    ID,
    dayID,
    userID,
  )

/**
 * Returns the keys of the entries as JSON, for the queries below. Their CROSS JOIN makes SQLite look up the answers of
 * each entry, rather than scan all answers.
 */
const entryKeysJson = (places: Omit<EntryRef, 'kind'>[]) => JSON.stringify(places.map(({ ID, dayID }) => [ID, dayID]))

/** Loads the answers to the checklists of many entries. The keys of the result are "ID dayID". */
export function loadAnswersOfAll(db: Database, kind: string, places: Omit<EntryRef, 'kind'>[]) {
  const rows = db.all<ResponseRow & { entryID: number; dayID: number }>(
    `SELECT questResponses.* FROM json_each(?2) AS place
       CROSS JOIN questResponses ON kind = ?1 AND entryID = place.value ->> 0 AND dayID = place.value ->> 1
     ORDER BY questResponses.ID`,
    kind,
    entryKeysJson(places),
  )
  return Map.groupBy(rows, ({ entryID, dayID }) => `${entryID} ${dayID}`)
}

/** Returns how often each checklist item was reported as a problem in these entries. */
export const problemsIn = (db: Database, kind: string, places: Omit<EntryRef, 'kind'>[]) =>
  db.all<{ questID: number; count: number }>(
    `SELECT questID, count(*) AS count FROM json_each(?2) AS place
       CROSS JOIN questResponses ON kind = ?1 AND entryID = place.value ->> 0 AND dayID = place.value ->> 1
     WHERE state = 'problem' GROUP BY questID`,
    kind,
    entryKeysJson(places),
  )

/**
 * Returns the current answer to a checklist item. In mode "each" that is the user's own answer, otherwise that of any
 * user.
 */
export const currentResponse = (
  db: Database,
  { kind, ID, dayID }: EntryRef,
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

/** Stores an answer in place of the previous one. Returns its ID. */
export function writeAnswer(
  db: Database,
  { kind, ID, dayID }: EntryRef,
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
  const ownRowsSql = 'questResponses WHERE kind = ? AND entryID = ? AND dayID = ? AND activeUserID = ?'
  enforceTextLimit(db, ['response', 'comment', 'formerResponse', 'meta'], ownRowsSql, [
    kind,
    ID,
    dayID,
    row.activeUserID,
  ])
  return responseID
}

/** How many items a user has answered with this state. */
export interface AnswerCount extends Pick<Answer, 'userID' | 'state'> {
  count: number
}

/**
 * Returns the progress of many checklists, by "ID dayID". Only the first answer to each item counts, unless every
 * recipient has a checklist of their own (`isOfEach`). Further answers may remain from before that setting was switched
 * off.
 */
export function progressOf(db: Database, kind: string, places: Omit<EntryRef, 'kind'>[], isOfEach = false) {
  const answers = `FROM json_each(?2) AS place
    CROSS JOIN questResponses ON kind = ?1 AND entryID = place.value ->> 0 AND dayID = place.value ->> 1`
  const first = `FROM (
    SELECT entryID, dayID, userID, state, min(questResponses.ID) ${answers} GROUP BY entryID, dayID, questID)`
  const rows = db.all<AnswerCount & { entryID: number; dayID: number }>(
    `SELECT entryID, dayID, userID, state, count(*) AS count ${isOfEach ? answers : first}
     GROUP BY entryID, dayID, userID, state`,
    kind,
    entryKeysJson(places),
  )
  return Map.groupBy(rows, ({ entryID, dayID }) => `${entryID} ${dayID}`)
}

/** Whether the user has answered all items. */
export function isComplete(
  db: Database,
  entryRef: EntryRef,
  { mode, quests }: StoredChecklist,
  userID: number,
): boolean {
  // In mode "each", only the user's own answers count.
  const answers = loadAnswers(db, entryRef, mode === 'each' ? userID : null)
  const answersByQuest = Map.groupBy(answers, answer => answer.questID)
  const questions = quests.filter(quest => quest.questType !== 'headline')
  return questions.every(({ ID }) => isAnswered(mode, answersByQuest.get(ID) ?? [], userID))
}

/** Returns the name of the part of an entry's file pool that contains the files of an answer. */
export const filesOfResponse = ({ ID }: Pick<ResponseRow, 'ID'>) => `quest/${ID}` as const

/** Returns the entry that was created from an answer, if the user may read it. */
export type ShowFollowUp = (meta: NonNullable<QuestResponse['meta']>) => QuestResponse['item'] | undefined

/** Whether the entry that was created from an answer was deleted. */
function isFollowUpDeleted(db: Database, { itemType, itemID, dayID }: NonNullable<QuestResponse['meta']>): boolean {
  const kind = itemType === 'handover' ? 'handover' : 'task'
  return !findEntry(db, { kind, ID: Number(itemID), dayID: Number(dayID ?? 0) })
}

/** Returns answers as the API sends them, with their files. */
export function toAnswerRecords(
  db: Database,
  entryRef: EntryRef,
  rows: ResponseRow[],
  showFollowUp: ShowFollowUp,
): QuestResponse[] {
  const pools = rows.length ? poolsOf(db, entryRef) : new Map()
  return rows.map(row => {
    const meta: QuestResponse['meta'] = row.meta ? JSON.parse(row.meta) : null
    const item = meta ? showFollowUp(meta) : undefined
    const files = pools.get(filesOfResponse(row)) ?? noFiles
    return {
      ...plainAnswer(row),
      questID: row.questID,
      instanceID: row.ID,
      meta,
      formerResponse: row.formerResponse ? JSON.parse(row.formerResponse) : null,
      ...files,
      item,
      isFollowUpDeleted: meta && !item ? isFollowUpDeleted(db, meta) : undefined,
    }
  })
}

/**
 * Call this after the checklist of an entry was replaced. Moves the answers to the same items of the new checklist,
 * unless the user chose to discard them. Both checklists may also be versions of a third one, since an occurrence of a
 * series can have a checklist of its own.
 */
export function moveResponses(db: Database, { kind, ID, dayID }: EntryRef, checklistID: number | null) {
  const ofEntrySql = 'kind = ?1 AND entryID = ?2 AND dayID = ?3'
  if (!db.get(`SELECT 1 FROM questResponses WHERE ${ofEntrySql}`, kind, ID, dayID)) return
  const withoutItemSql = `${ofEntrySql} AND questResponses.questID NOT IN (SELECT ID FROM quests WHERE checklistID IS ?4)`
  if (checklistID) {
    db.run(
      `WITH RECURSIVE ${questVersionsSql('answered', `SELECT questID, questID FROM questResponses WHERE ${ofEntrySql}`)},
         ${questVersionsSql('kept', 'SELECT ID, ID FROM quests WHERE checklistID = ?4', 'keepsAnswers = 1')}
       UPDATE questResponses SET questID = kept.questID
       FROM answered JOIN kept ON kept.ID = answered.ID
       WHERE answered.questID = questResponses.questID AND ${withoutItemSql}`,
      kind,
      ID,
      dayID,
      checklistID,
    )
  }
  db.run(`DELETE FROM questResponses WHERE ${withoutItemSql}`, kind, ID, dayID, checklistID)
}

/** Revokes all answers of an entry. */
export function resetResponses(db: Database, entryRef: EntryRef, userID: number): ResponseRow[] {
  db.run(
    `UPDATE questResponses SET state = 'unset', response = NULL, activeUserID = ?, createTime = ?
     WHERE kind = ? AND entryID = ? AND dayID = ?`,
    userID,
    unixNow(),
    entryRef.kind,
    entryRef.ID,
    entryRef.dayID,
  )
  return loadAnswers(db, entryRef)
}
