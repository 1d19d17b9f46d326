import type { ChangeCategoryRequest, HandbookCategory } from '../../../api/posts/articles.ts'
import type { Answer, Id, RecipientsJson } from '../../../api/common.ts'
import type { CategoryTreeNode, HandbookCategoryTrees } from '../../../api/org/trees.ts'
import type { FastifyInstance } from 'fastify'
import { visibleQuorls } from '../../core/org/directory.ts'
import { quorlsWithArea } from '../../core/org/rights.ts'
import { readTrees } from '../../core/org/trees.ts'
import { sessionOf } from '../../core/org/access.ts'
import { idSchema, optionalIdSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { categoryErrors, treeEditRoutes } from '../../entries/trees/treeEditor.ts'
import { copyRulesDown, visibleCategories, updateCategoryRights } from './categoryTree.ts'
import { moveWikiPages } from './wikiRows.ts'

const IDs = { type: 'array', items: idSchema, maxItems: 1000 }
const people = { ...objectSchema({}, { user: IDs, group: IDs, groups: IDs }), nullable: true }
const name = stringSchema(200, 1)

/** Returns the users and groups that a category names for a permission, or null if it inherits the permission. */
const permissionOf = (people?: (RecipientsJson & { groups?: Id[] }) | null): RecipientsJson | null =>
  people ? { user: people.user ?? [], group: people.group ?? people.groups ?? [] } : null

const ownRules = (body: ChangeCategoryRequest): Partial<HandbookCategory> => ({
  defaultTemplateID: body.defaultTemplateID || null,
  readPermission: permissionOf(body.readRights),
  editPermission: permissionOf(body.editRights),
  approvalPermission:
    body.approvalSetting === 0 ? 0 : body.approvalSetting === 1 ? permissionOf(body.approvalBy) : null,
  approveCount: body.approvalSetting === 1 ? (body.approveCount ?? 1) : null,
})

/** Routes for the categories of the handbook, which define who may read, edit and approve articles. */
export function handbookCategoryRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/handbook/categories', (request, reply) => {
    const session = sessionOf(request)
    const open = quorlsWithArea(db, session.userID, visibleQuorls(db, session).open, 'noHandbook')
    const known = visibleCategories(db, session.userID, open)
    const pruned = (node: CategoryTreeNode): CategoryTreeNode => ({
      ...node,
      children: node.children?.filter(({ ID }) => known.has(Number(ID))).map(pruned),
    })
    return app.responseCache.send(
      request,
      reply,
      `handbook/categories ${open.join()} ${[...known].join()}`,
      (): HandbookCategoryTrees => {
        const trees = Object.entries(readTrees(db, 'handbookCats', open))
        return { success: true, categories: Object.fromEntries(trees.map(([ID, root]) => [ID, pruned(root)])) }
      },
    )
  })

  const editor = treeEditRoutes(app, {
    tree: 'handbookCats',
    right: () => ['handbook', 'category'],
    errors: categoryErrors,
    onChange: quorlID => updateCategoryRights(db, quorlID),
  })

  app.post(
    '/handbook/createCategory',
    {
      schema: {
        body: objectSchema<{ name: string; parentID: Id; defaultTemplateID?: Id | null }>(
          { name, parentID: idSchema },
          { defaultTemplateID: optionalIdSchema },
        ),
      },
    },
    (request): Answer => {
      const { name, parentID, defaultTemplateID } = request.body
      return editor.save(request, { name, parentID }, () => ({ defaultTemplateID: defaultTemplateID || null }))
    },
  )

  app.post(
    '/handbook/changeCategory',
    {
      schema: {
        body: objectSchema<ChangeCategoryRequest>(
          { categoryID: idSchema, name },
          {
            newParent: optionalIdSchema,
            defaultTemplateID: optionalIdSchema,
            readRights: people,
            editRights: people,
            approvalBy: people,
            approveCount: { type: 'integer', minimum: 1, maximum: 100, nullable: true },
            approvalSetting: { enum: [0, 1, 2] },
          },
        ),
      },
    },
    (request): Answer => {
      const { categoryID: ID, newParent: parentID, name } = request.body
      return editor.save(request, { ID, parentID, name }, (_quorlID, previous) => ({
        ...previous,
        ...ownRules(request.body),
      }))
    },
  )

  app.post(
    '/handbook/deleteCategory',
    { schema: { body: objectSchema<{ categoryID: Id }>({ categoryID: idSchema }) } },
    (request): Answer => {
      const ID = Number(request.body.categoryID)
      return editor.remove(request, ID, false, parentID => {
        copyRulesDown(db, ID)
        db.run('UPDATE articles SET categoryID = ? WHERE categoryID = ?', parentID, ID)
        moveWikiPages(db, ID, parentID)
      })
    },
  )
}
