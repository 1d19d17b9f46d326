import { areaInfo } from '../../../api/house/entryTypes.ts'
import { templateKinds } from '../../../api/entries/templates.ts'
import type { Database } from '../../core/data/database.ts'
import { adminOf, isLetIn, isOfHouse } from '../../core/house/rights.ts'

const kinds = Object.entries(templateKinds)
const byType = (words: (string | undefined)[][]) =>
  `CASE templates.type ${words.map(([type, word]) => `WHEN '${type}' THEN '${word}'`).join(' ')} END`
const lock = byType(kinds.map(([type, { area }]) => [type, areaInfo(area).lock]))
const module = byType(kinds.map(([type, { rights }]) => [type, rights]))

const isNamed = (actions: string) => `EXISTS (
  SELECT 1 FROM templateRights LEFT JOIN groupMembers ON groupMembers.groupID = templateRights.groupID
  WHERE templateID = templates.ID AND action IN (${actions}) AND ?1 IN (templateRights.userID, groupMembers.userID))`

const writesTemplates = `EXISTS (
  SELECT 1 FROM rights
  WHERE rights.quorlID = templates.quorlID AND rights.module = ${module} AND rights.action = 'write'
    AND (rights.groupID IS NULL OR rights.groupID IN (SELECT groupID FROM groupMembers WHERE userID = ?1)))`

const isForAll = `(templates.base IS NULL AND ${isOfHouse('templates.quorlID')})`
const answersForIt = `(templates.createrID = ?1 OR ${adminOf('templates.quorlID')})`

const unlessDraft = (condition: string) => `(${isLetIn('templates.quorlID', lock)}
  AND CASE WHEN templates.isDraft THEN templates.createrID = ?1 ELSE (${condition}) END)`

/** SQL that tells whether person ?1 may begin with what a row of `templates` stands for. */
export const isUsable = unlessDraft(`${isForAll} OR ${answersForIt} OR ${isNamed("'use', 'edit'")}`)

/** SQL that tells whether she may change or delete it. */
export const isEditable = unlessDraft(`${answersForIt} OR ${isNamed("'edit'")} OR ${isForAll} AND ${writesTemplates}`)

const ofContent = (kind: string, ID: string, condition: string) =>
  `EXISTS (SELECT 1 FROM templates WHERE templates.kind = ${kind} AND templates.entryID = ${ID} AND ${condition})`

/** SQL that tells whether person ?1 may read a hidden entry that somebody else wrote. */
export const mayUseContent = (kind: string, ID: string) => ofContent(kind, ID, isUsable)

/** The same for changing it, once it is there. */
export const mayEditContent = (db: Database, userID: number, kind: string, ID: number): boolean =>
  !!db.get(`SELECT 1 WHERE ${ofContent('?2', '?3', isEditable)}`, userID, kind, ID)
