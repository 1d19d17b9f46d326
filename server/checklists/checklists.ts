import { isDeepStrictEqual } from 'node:util'
import type { Checklist, ChecklistMode, ChecklistSaveRequest, Quest, QuestMeta } from '../../api/tasks/checklists.ts'
import { parseStoredNumber } from '../../api/numbers.ts'
import { isFilled, metaOf } from '../../api/tasks/quests.ts'
import type { Database } from '../core/data/database.ts'
import type { EntryRef } from '../entries/entry.ts'

interface ChecklistRow {
  ID: number
  createrID: number | null
  formerChecklistID: number | null
  keepsAnswers: 0 | 1
  title: string
  mode: ChecklistMode
  flags: string
  fixedOrder: 0 | 1
  questCount: number
}

interface QuestRow extends Pick<Quest, 'questType' | 'response'> {
  ID: number
  checklistID: number
  formerQuestID: number | null
  pos: number
  quest: string
  meta: string
  asset: string | null
}

/** An item of a stored checklist, which always has an ID. */
export interface StoredQuest extends Omit<Quest, 'meta'> {
  ID: number
  pos: number
  meta: QuestMeta
}
export interface StoredChecklist extends Omit<Checklist, 'quests'> {
  ID: number
  mode: ChecklistMode
  flags: string[]
  quests: StoredQuest[]
}

const storedQuest = ({ formerQuestID, meta, asset, ...row }: QuestRow): StoredQuest => ({
  ...row,
  ...(formerQuestID && { formerQuestID }),
  meta: JSON.parse(meta),
  ...(asset && { asset: JSON.parse(asset) }),
})

/** Loads checklist items by their IDs, from any checklist. */
export const readQuests = (db: Database, IDs: number[]): StoredQuest[] =>
  db
    .all<QuestRow>('SELECT * FROM quests WHERE ID IN (SELECT value FROM json_each(?))', JSON.stringify(IDs))
    .map(storedQuest)

export function readChecklist(db: Database, ID: number): StoredChecklist | undefined {
  const row = db.get<ChecklistRow>('SELECT * FROM checklists WHERE ID = ?', ID)
  if (!row) return undefined
  const quests = db.all<QuestRow>('SELECT * FROM quests WHERE checklistID = ? ORDER BY pos', ID)
  const { title, mode, flags, fixedOrder, formerChecklistID } = row
  return {
    ID,
    title,
    mode,
    ...(formerChecklistID && { formerChecklistID }),
    flags: JSON.parse(flags),
    fixedOrder: !!fixedOrder,
    quests: quests.map(storedQuest),
  }
}

/**
 * SQL: a recursive table of the items that `first` selects, each with all of its previous versions. Items get a new ID
 * whenever their checklist is edited. `where` limits how far back this goes.
 */
export const questVersionsSql = (table: string, first: string, where = 'true') => `
  ${table}(questID, ID) AS (
    ${first}
    UNION SELECT questID, formerQuestID
    FROM ${table} JOIN quests ON quests.ID = ${table}.ID JOIN checklists ON checklists.ID = checklistID
    WHERE formerQuestID IS NOT NULL AND ${where})`

/** Returns the checklist among the attachments of an entry. It must have been created by the user who attached it. */
export const attachedChecklist = (db: Database, { kind, ID, dayID }: EntryRef): number | null =>
  db.get<{ checklistID: number }>(
    `SELECT checklists.ID AS checklistID FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
       JOIN checklists ON checklists.ID = CAST(item ->> 'ID' AS INTEGER) AND checklists.createrID IS attachments.createrID
     WHERE kind = ? AND entryID = ? AND dayID = ? AND part = '' AND role = 'checklist'
     ORDER BY attachments.ID DESC LIMIT 1`,
    kind,
    ID,
    dayID,
  )?.checklistID ?? null

/**
 * Stores an edited checklist. This creates a new one, since other entries may use the previous one. It is only changed
 * in place if the request asks for it (`copyList` is false), the user has created it, and nothing else uses it yet.
 */
export function saveChecklist(
  db: Database,
  userID: number,
  previousID: number | null,
  request: ChecklistSaveRequest,
  isUsedBesides: (checklistID: number) => boolean = () => false,
): StoredChecklist {
  return db.transaction(() => {
    const previous = previousID ? db.get<ChecklistRow>('SELECT * FROM checklists WHERE ID = ?', previousID) : undefined
    const quests = request.allowEmptyQuests ? request.quests : request.quests.filter(isFilled)
    const columns = checklistColumns(request, quests)
    const mayChangeInPlace = request.copyList === false && previous?.createrID === userID
    if (mayChangeInPlace && !isUsedBesides(previous.ID)) {
      db.update('checklists', previous.ID, columns)
      replaceQuests(db, previous.ID, quests)
      return readChecklist(db, previous.ID)!
    }

    const checklistID = db.insert('checklists', {
      ...columns,
      createrID: userID,
      formerChecklistID: previous?.ID ?? null,
      keepsAnswers: previous && request.transferResponses ? 1 : 0,
    })
    for (const [index, quest] of quests.entries()) insertQuest(db, checklistID, quest, index + 1)
    return readChecklist(db, checklistID)!
  })
}

const checklistColumns = ({ title, mode, flags, fixedOrder }: ChecklistSaveRequest, quests: Quest[]) => ({
  title: title ?? '',
  mode: mode ?? 'alone',
  flags: JSON.stringify(flags ?? []),
  fixedOrder: fixedOrder ? 1 : 0,
  questCount: quests.filter(quest => quest.questType !== 'headline').length,
})

/** Replaces the items of a checklist. Existing ones keep their IDs, and so their answers. */
function replaceQuests(db: Database, checklistID: number, quests: Quest[]) {
  const remainingIDs = quests.filter(({ ID }) => ID).map(({ ID }) => Number(ID))
  db.run(
    'DELETE FROM quests WHERE checklistID = ? AND ID NOT IN (SELECT value FROM json_each(?))',
    checklistID,
    JSON.stringify(remainingIDs),
  )
  for (const [index, quest] of quests.entries()) {
    const pos = index + 1
    const exists = updateQuest(db, checklistID, quest, pos)
    if (!exists) insertQuest(db, checklistID, quest, pos)
  }
}

/** Returns the content of a checklist without the tags of its checkpoints, for comparison. */
const withoutTags = ({ fixedOrder, flags, quests }: Checklist) => ({
  fixedOrder: Boolean(fixedOrder),
  flags: flags ?? [],
  quests: quests.map(item => {
    const { ID, quest, questType, response } = item
    const meta = metaOf(item)
    const bounds = { numberMin: parseStoredNumber(meta.numberMin), numberMax: parseStoredNumber(meta.numberMax) }
    const rest = { ...meta, ...bounds, nfcID: undefined, smartTagID: undefined }
    return { ID: Number(ID), quest: quest ?? '', questType, response, meta: rest }
  }),
})

/**
 * Stores the tags of checkpoints without creating a new checklist, so that all occurrences of a series get them, and no
 * answers are lost. Returns undefined if the request changes anything else.
 */
export function storeTags(db: Database, ID: number, requested: Checklist): StoredChecklist | undefined {
  const stored = readChecklist(db, ID)
  if (!stored || !isDeepStrictEqual(withoutTags(stored), withoutTags(requested))) return undefined
  return db.transaction(() => {
    for (const quest of requested.quests) {
      db.run('UPDATE quests SET meta = ? WHERE ID = ?', JSON.stringify(metaOf(quest)), Number(quest.ID))
    }
    return readChecklist(db, ID)!
  })
}

/** Returns the columns `pos`, `quest`, `questType`, `response`, `meta` and `asset` of an item. */
const questValues = (quest: Quest, pos: number) => [
  pos,
  quest.quest ?? '',
  quest.questType,
  quest.response,
  JSON.stringify(metaOf(quest)),
  quest.asset ? JSON.stringify(quest.asset) : null,
]

/** Returns false if the checklist has no such item. */
function updateQuest(db: Database, checklistID: number, quest: Quest, pos: number): boolean {
  if (!quest.ID) return false
  const { changes } = db.run(
    `UPDATE quests SET pos = ?, quest = ?, questType = ?, response = ?, meta = ?, asset = ?, formerQuestID = ID
     WHERE ID = ? AND checklistID = ?`,
    ...questValues(quest, pos),
    Number(quest.ID),
    checklistID,
  )
  return changes > 0
}

function insertQuest(db: Database, checklistID: number, quest: Quest, pos: number) {
  db.run(
    `INSERT INTO quests (pos, quest, questType, response, meta, asset, checklistID, formerQuestID)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    ...questValues(quest, pos),
    checklistID,
    quest.ID ? Number(quest.ID) : null,
  )
}
