import type { TaggedType, TagType } from '../../../api/tags.ts'
import { randomHex } from '../../core/accounts/secrets.ts'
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

/** A new one, under a code that nobody can guess from another one. */
export function addTag(db: Database, quorlID: number | null, typeName: TagType = 'brisq', code = randomHex()): TagRow {
  const ID = db.insert('smartTags', { quorlID, typeName, code, createTime: unixNow() })
  return { ID, quorlID, typeName, code }
}

export const objectsOf = (db: Database, tagID: number, objType: TaggedType): number[] =>
  db
    .all<{ objID: number }>('SELECT objID FROM tagObjects WHERE tagID = ? AND objType = ?', tagID, objType)
    .map(({ objID }) => objID)
