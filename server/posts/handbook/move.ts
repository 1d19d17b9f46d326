import type { MoveSelectionAnswer, MoveSelectionRequest } from '../../../api/posts/articles.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { hasRight, requireArea } from '../../core/org/rights.ts'
import { nodesBelow, invalidateTree, type TreeNode } from '../../core/org/trees.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { categoryErrors } from '../../entries/trees/treeEditor.ts'
import { categoryRow, visibleCategories, updateCategoryRights } from './categoryTree.ts'
import { articleRights, mayRead, relationTo, writesInCategory } from './rights.ts'
import { articleRef, articleRow } from './rows.ts'

/** The category to which articles and categories are moved, and whether the user may move them there. */
interface Destination {
  category: TreeNode
  allowsArticles: boolean
  allowsCategories: boolean
}

/** Moves an article. If the user may not do that, returns what the app shows of it. */
function moveArticle(request: FastifyRequest, ID: number, { category, allowsArticles }: Destination) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const article = articleRow(db, ID)
  if (!article || article.isTemplate || !mayRead(db, ID, userID)) return undefined
  const isSameHotel = article.quorlID === category.quorlID
  if (!allowsArticles || !isSameHotel || !articleRights(relationTo(db, article, userID)).edit) {
    return { ID, itemType: 'article', curentVersion: { title: article.title } }
  }
  recordChange(request, articleRef(article))
  db.update('articles', ID, { categoryID: category.ID })
  return undefined
}

/**
 * Moves a category with its contents. If the user may not do that, returns what the app shows of it. Throws if the
 * category would be inside itself, so that the user can choose another destination.
 */
function moveCategory(request: FastifyRequest, ID: number, { category: parent, allowsCategories }: Destination) {
  const { db } = request.server
  const category = categoryRow(db, ID)
  if (category?.quorlID !== parent.quorlID) return undefined
  const isRoot = category.parentID === null
  if (!allowsCategories || isRoot) return { ID, type: 'category', name: category.name }
  if (nodesBelow(db, ID).includes(parent.ID)) throw categoryErrors.belowItself()
  recordChange(request, { kind: 'treeNode', ID })
  db.update('treeNodes', ID, { parentID: parent.ID })
  return undefined
}

/** Moves several articles and categories, and returns those that the user may not move. */
export function articleMoveRoutes(app: FastifyInstance) {
  const { db } = app
  const items = { type: 'object', maxProperties: 2001 }

  app.post(
    '/article/moveSelection',
    { schema: { body: objectSchema<MoveSelectionRequest>({ itemsList: items, destinationID: idSchema }) } },
    (request): MoveSelectionAnswer => {
      const { userID } = sessionOf(request)
      const category = categoryRow(db, Number(request.body.destinationID))
      if (!category || !visibleCategories(db, userID, [category.quorlID]).has(category.ID)) {
        throw new HttpError(404, 'This category no longer exists')
      }
      const quorlID = requireArea(request, category.quorlID, 'noHandbook')
      const destination: Destination = {
        category,
        allowsArticles: writesInCategory(db, category.ID, userID),
        allowsCategories: hasRight(db, userID, quorlID, 'handbook', 'category'),
      }

      return db.transaction(() => {
        const unsuccessfulEdits: MoveSelectionAnswer['unsuccessfulEdits'] = []
        let hasCategories = false
        for (const key of Object.keys(request.body.itemsList)) {
          // The keys are "12article" or "34category".
          const [, ID, type] = /^(\d{1,15})(article|category)$/.exec(key) ?? []
          if (!ID) continue
          if (type === 'category') hasCategories = true
          const move = type === 'category' ? moveCategory : moveArticle
          const unmovedItem = move(request, Number(ID), destination)
          if (unmovedItem) unsuccessfulEdits.push(unmovedItem)
        }
        if (hasCategories) {
          updateCategoryRights(db, quorlID)
          invalidateTree(app, 'handbookCats', [quorlID])
        }
        return { success: true, criticalError: null, unsuccessfulEdits }
      })
    },
  )
}
