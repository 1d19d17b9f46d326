import { codeLength, codeCharacters, type TaggedType, type TagType } from '../../../api/operations/tags.ts'
import { randomInt } from 'node:crypto'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'

export interface TagRow {
  ID: number
  quorlID: number | null
  typeName: TagType
  code: string
}

export const findTag = (db: Database, ID: number) => db.get<TagRow>('SELECT * FROM smartTags WHERE ID = ?', ID)

export const findTagByCode = (db: Database, typeName: TagType, code: string) =>
  db.get<TagRow>('SELECT * FROM smartTags WHERE code = ? AND typeName = ?', code, typeName)

/** Generates the code of a tag, which is short enough to be typed, and can't be guessed from another code. */
const generateCode = () =>
  Array.from({ length: codeLength }, () => codeCharacters[randomInt(codeCharacters.length)]).join('')

export function addTag(
  db: Database,
  quorlID: number | null,
  typeName: TagType = 'brisq',
  code = generateCode(),
): TagRow {
  const ID = db.insert('smartTags', { quorlID, typeName, code, createTime: unixNow() })
  return { ID, quorlID, typeName, code }
}

export const bindTag = (db: Database, tagID: number, objType: TaggedType, objID: number) =>
  db.run('INSERT OR IGNORE INTO tagObjects (tagID, objType, objID) VALUES (?, ?, ?)', tagID, objType, objID)

export const objectsOf = (db: Database, tagID: number, objType: TaggedType): number[] =>
  db
    .all<{ objID: number }>('SELECT objID FROM tagObjects WHERE tagID = ? AND objType = ?', tagID, objType)
    .map(({ objID }) => objID)

/** Returns the location of the machine that a tag is attached to. */
export const locationOfMachine = (db: Database, tagID: number): number | undefined =>
  db.get<{ locationID: number }>(
    `SELECT locationID FROM tagObjects JOIN assets ON assets.ID = objID
     WHERE tagID = ? AND objType = 'asset' AND locationID IS NOT NULL ORDER BY objID`,
    tagID,
  )?.locationID
