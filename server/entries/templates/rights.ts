import { areaInfo } from '../../../api/org/entryTypes.ts'
import { templateKinds } from '../../../api/entries/templates.ts'
import type { Database } from '../../core/data/database.ts'
import { isAdminSql, areaAccessSql, isInternalSql } from '../../core/org/rights.ts'

type TemplateInfo = (typeof templateKinds)[keyof typeof templateKinds]

/** Returns an SQL expression with a value for each type of template. */
function valueByTypeSql(valueOf: (info: TemplateInfo) => string | undefined): string {
  const cases = Object.entries(templateKinds).map(([type, info]) => `WHEN '${type}' THEN '${valueOf(info)}'`)
  return `CASE templates.type ${cases.join(' ')} END`
}
const lockSql = valueByTypeSql(({ area }) => areaInfo(area).lock)
const moduleSql = valueByTypeSql(({ rights }) => rights)

const isNamedSql = (actions: string) => `EXISTS (
  SELECT 1 FROM templateRights LEFT JOIN groupMembers ON groupMembers.groupID = templateRights.groupID
  WHERE templateID = templates.ID AND action IN (${actions}) AND ?1 IN (templateRights.userID, groupMembers.userID))`

const writesTemplatesSql = `EXISTS (
  SELECT 1 FROM rights
  WHERE rights.quorlID = templates.quorlID AND rights.module = ${moduleSql} AND rights.action = 'write'
    AND (rights.groupID IS NULL OR rights.groupID IN (SELECT groupID FROM groupMembers WHERE userID = ?1)))`

const isForAllSql = `(templates.base IS NULL AND ${isInternalSql('templates.quorlID')})`
const isOwnerSql = `(templates.createrID = ?1 OR ${isAdminSql('templates.quorlID')})`

const unlessDraftSql = (condition: string) => `(${areaAccessSql('templates.quorlID', lockSql)}
  AND CASE WHEN templates.isDraft THEN templates.createrID = ?1 ELSE (${condition}) END)`

/** SQL condition: user ?1 may use this template or draft. */
export const isUsableSql = unlessDraftSql(`${isForAllSql} OR ${isOwnerSql} OR ${isNamedSql("'use', 'edit'")}`)

/** SQL condition: user ?1 may change or delete this template or draft. */
export const isEditableSql = unlessDraftSql(
  `${isOwnerSql} OR ${isNamedSql("'edit'")} OR ${isForAllSql} AND ${writesTemplatesSql}`,
)

const contentSql = (kind: string, ID: string, condition: string) =>
  `EXISTS (SELECT 1 FROM templates WHERE templates.kind = ${kind} AND templates.entryID = ${ID} AND ${condition})`

/**
 * SQL condition: user ?1 may read the hidden entry that holds a template's content, because they may use the template.
 */
export const mayUseContentSql = (kind: string, ID: string) => contentSql(kind, ID, isUsableSql)

/** Whether the user may change the hidden entry that holds a template's content, because they may edit the template. */
export const mayEditContent = (db: Database, userID: number, kind: string, ID: number): boolean =>
  !!db.get(`SELECT 1 WHERE ${contentSql('?2', '?3', isEditableSql)}`, userID, kind, ID)
