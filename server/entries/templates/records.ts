import type { TemplateBase, TemplateRecord, TemplateRights } from '../../../api/entries/templates.ts'
import { foldWords, otherSpellings } from '../../../api/texts/words.ts'
import type { TemplateKind } from '../../../api/org/trees.ts'
import type { Database } from '../../core/data/database.ts'
import { isEditableSql, isUsableSql } from './rights.ts'

export interface TemplateRow {
  ID: number
  type: TemplateKind
  itemType: string
  kind: string
  entryID: number
  quorlID: number
  isDraft: 0 | 1
  title: string
  description: string
  categoryID: number | null
  base: TemplateBase
  options: string
  createrID: number
  createTime: number
  mayEdit: 0 | 1
}

/** Returns the words by which a template is found, each after a space. */
export function searchedWords({ title, description }: Pick<TemplateRow, 'title' | 'description'>): string {
  const texts = `${title} ${description}`
  return [...foldWords(texts), ...otherSpellings(texts)].map(word => ` ${word}`).join('')
}

/** SQL: the columns of a template or draft. `mayEdit` tells whether user ?1 may edit it. */
export const templateColumns = `templates.*, ${isEditableSql} AS mayEdit`

/** Returns a template that the user may use, or one of their drafts. */
export const findTemplate = (db: Database, userID: number, ID: number) =>
  db.get<TemplateRow>(`SELECT ${templateColumns} FROM templates WHERE ID = ?2 AND ${isUsableSql}`, userID, ID)

interface RightRow {
  templateID: number
  userID: number | null
  groupID: number | null
  action: 'use' | 'edit'
}

/** Returns the rights of users or groups by their ID, or null if none of them is named. */
function rightsBy(key: 'userID' | 'groupID', rows: RightRow[]): TemplateRights | null {
  const rights: TemplateRights = {}
  for (const row of rows) {
    const ID = row[key]
    if (ID !== null) rights[ID] = row.action
  }
  return Object.keys(rights).length ? rights : null
}

/** Returns templates for the app. Only users who may edit a template see who else may use it. */
export function templateRecords(db: Database, rows: TemplateRow[]): TemplateRecord[] {
  const editableIDs = rows.filter(row => row.mayEdit).map(({ ID }) => ID)
  const rights = db.all<RightRow>(
    'SELECT * FROM templateRights WHERE templateID IN (SELECT value FROM json_each(?))',
    JSON.stringify(editableIDs),
  )
  const rightsByTemplate = Map.groupBy(rights, ({ templateID }) => templateID)
  return rows.map(row => ({
    ID: row.ID,
    title: row.title,
    description: row.description,
    categoryID: row.categoryID ?? 0,
    itemType: row.itemType,
    itemID: row.entryID,
    quorlID: row.quorlID,
    userRights: rightsBy('userID', rightsByTemplate.get(row.ID) ?? []),
    groupRights: rightsBy('groupID', rightsByTemplate.get(row.ID) ?? []),
    base: row.base,
    options: JSON.parse(row.options),
    currentUserRights: { edit: !!row.mayEdit },
    createTime: row.createTime,
  }))
}
