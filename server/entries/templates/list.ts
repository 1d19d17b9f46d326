import type { TemplateListAnswer, TemplateListRequest } from '../../../api/entries/templates.ts'
import type { TemplateKind } from '../../../api/org/trees.ts'
import { wordStart, foldWords } from '../../../api/texts/words.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { nodesBelow } from '../../core/org/trees.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { templateColumns, templateRecords, type TemplateRow } from './records.ts'
import { isEditableSql, isUsableSql } from './rights.ts'

const orderSql = {
  titleAsc: 'words, ID',
  titleDesc: 'words DESC, ID DESC',
  createTimeAsc: 'createTime, ID',
  createTimeDesc: 'createTime DESC, ID DESC',
}

/**
 * Returns the filter for a category and all below it. The root category also contains the hotel's templates without a
 * category.
 */
function categoryFilter(db: Database, categoryID: number): { rootQuorlID?: number; categoryIDs?: number[] } {
  if (!categoryID) return {}
  const root = db.get<{ quorlID: number }>(
    'SELECT quorlID FROM treeNodes WHERE ID = ? AND parentID IS NULL',
    categoryID,
  )
  if (root) return { rootQuorlID: root.quorlID }
  return { categoryIDs: nodesBelow(db, categoryID) }
}

/** Returns a page of the templates that the user may use or, in `editMode`, change. */
export function listTemplates(
  request: FastifyRequest<{ Body: TemplateListRequest }>,
  types: TemplateKind[],
): TemplateListAnswer {
  const { db } = request.server
  const session = sessionOf(request)
  const { orderBy = 'titleAsc', count = 10, first = 0, editMode, search = '', ...filters } = request.body
  const { rootQuorlID, categoryIDs } = categoryFilter(db, Number(filters.templateCategoryID) || 0)
  const selectedQuorlID = Number(filters.targetQuorlID) || Number(filters.quorlID)
  const selectedQuorls = selectedQuorlID
    ? [requireQuorl(request, selectedQuorlID)]
    : visibleQuorls(db, session).accessibleIDs
  const quorlIDs = rootQuorlID ? selectedQuorls.filter(ID => ID === rootQuorlID) : selectedQuorls
  const rows = db.all<TemplateRow>(
    `SELECT ${templateColumns} FROM templates
     WHERE isDraft = 0 AND type IN (SELECT value FROM json_each(?2)) AND quorlID IN (SELECT value FROM json_each(?3))
       AND (?4 IS NULL OR categoryID IN (SELECT value FROM json_each(?4)))
       AND NOT EXISTS (SELECT 1 FROM json_each(?5) WHERE instr(words, value) = 0)
       AND ${editMode ? isEditableSql : isUsableSql}
     ORDER BY ${orderSql[orderBy]} LIMIT ?6 OFFSET ?7`,
    session.userID,
    JSON.stringify(types),
    JSON.stringify(quorlIDs),
    categoryIDs ? JSON.stringify(categoryIDs) : null,
    JSON.stringify(foldWords(search).map(wordStart)),
    count + 1,
    first,
  )
  return {
    success: true,
    templates: templateRecords(db, rows.slice(0, count)),
    next: first + count,
    showMore: rows.length > count,
  }
}
