import type { Id } from '../../../api/common.ts'
import type { MoveSelectionAnswer, MoveSelectionRequest } from '../../../api/posts/articles.ts'
import type { FastifyInstance } from 'fastify'
import { hasRight, requireArea } from '../../core/org/rights.ts'
import { nodesBelow, invalidateTree } from '../../core/org/trees.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { categoryRow, visibleCategories, updateCategoryRights } from './categoryTree.ts'
import { articleRights, mayRead, relationTo, writesInCategory } from './rights.ts'
import { articleRef, articleRow } from './rows.ts'

/** Moves several articles and categories, and returns those that the user may not move. */
export function articleMoveRoutes(app: FastifyInstance) {
  const { db } = app
  const items = { type: 'object', maxProperties: 2001 }

  app.post(
    '/article/moveSelection',
    { schema: { body: objectSchema<MoveSelectionRequest>({ itemsList: items, destinationID: idSchema }) } },
    (request): MoveSelectionAnswer => {
      const { userID } = sessionOf(request)
      const target = categoryRow(db, Number(request.body.destinationID))
      if (!target || !visibleCategories(db, userID, [target.quorlID]).has(target.ID)) {
        throw new HttpError(404, 'This category does not exist any more')
      }
      const quorlID = requireArea(request, target.quorlID, 'noHandbook')
      const mayWrite = writesInCategory(db, target.ID, userID)
      const mayMoveCategories = hasRight(db, userID, quorlID, 'handbook', 'category')

      /** Moves an article, or returns it if the user may not move it. */
      function moveArticle(ID: number) {
        const article = articleRow(db, ID)
        if (!article || article.isTemplate || !mayRead(db, ID, userID)) return []
        const isMovable = mayWrite && article.quorlID === quorlID && articleRights(relationTo(db, article, userID)).edit
        if (!isMovable) return [{ ID, itemType: 'article' as const, curentVersion: { title: article.title } }]
        recordChange(request, articleRef(article))
        db.update('articles', ID, { categoryID: target!.ID })
        return []
      }
      function moveCategory(ID: number) {
        const category = categoryRow(db, ID)
        if (category?.quorlID !== quorlID) return []
        const isMovable = mayMoveCategories && category.parentID !== null && !nodesBelow(db, ID).includes(target!.ID)
        if (!isMovable) return [{ ID, type: 'category' as const, name: category.name }]
        recordChange(request, { kind: 'treeNode', ID })
        db.update('treeNodes', ID, { parentID: target!.ID })
        return []
      }

      return db.transaction(() => {
        const selected = Object.keys(request.body.itemsList).flatMap(key => {
          const [, ID, type] = /^(\d{1,15})(article|category)$/.exec(key) ?? []
          return ID ? [{ ID: Number(ID), type }] : []
        })
        const unsuccessfulEdits = selected.flatMap<{ ID: Id }>(({ ID, type }) =>
          type === 'article' ? moveArticle(ID) : moveCategory(ID),
        )
        if (selected.some(({ type }) => type === 'category')) {
          updateCategoryRights(db, quorlID)
          invalidateTree(app, 'handbookCats', [quorlID])
        }
        return { success: true, criticalError: null, unsuccessfulEdits }
      })
    },
  )
}
