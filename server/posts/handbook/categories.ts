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
function permissionOf(people?: (RecipientsJson & { groups?: Id[] }) | null): RecipientsJson | null {
  if (!people) return null
  return { user: people.user ?? [], group: people.group ?? people.groups ?? [] }
}

/** Returns who approves articles in a category, and how many approvals they need. */
function approvalRuleIn(body: ChangeCategoryRequest): Pick<HandbookCategory, 'approvalPermission' | 'approveCount'> {
  switch (body.approvalSetting) {
    // Articles need no approval.
    case 0:
      return { approvalPermission: 0, approveCount: null }
    case 1:
      return { approvalPermission: permissionOf(body.approvalBy), approveCount: body.approveCount ?? 1 }
    // The category inherits the rule.
    default:
      return { approvalPermission: null, approveCount: null }
  }
}

/** Returns the fields that a category sets itself. Those that are null are inherited. */
const fieldsIn = (body: ChangeCategoryRequest): Partial<HandbookCategory> => ({
  defaultTemplateID: body.defaultTemplateID || null,
  readPermission: permissionOf(body.readRights),
  editPermission: permissionOf(body.editRights),
  ...approvalRuleIn(body),
})

/** Returns a tree without the categories that the user may not see, and without deleted templates. */
function visibleTree(category: CategoryTreeNode, visibleIDs: Set<number>, templateIDs: Set<number>): CategoryTreeNode {
  const { defaultTemplateID, children } = category
  return {
    ...category,
    // Without a template, a category inherits the one of the category above.
    defaultTemplateID: templateIDs.has(Number(defaultTemplateID)) ? defaultTemplateID : undefined,
    children: children
      ?.filter(({ ID }) => visibleIDs.has(Number(ID)))
      .map(child => visibleTree(child, visibleIDs, templateIDs)),
  }
}

/** Routes for the categories of the handbook, which define who may read, edit and approve articles. */
export function handbookCategoryRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/handbook/categories', (request, reply) => {
    const session = sessionOf(request)
    const quorlIDs = quorlsWithArea(db, session.userID, visibleQuorls(db, session).accessibleIDs, 'noHandbook')
    const visibleIDs = visibleCategories(db, session.userID, quorlIDs)
    // Users who see the same categories share a cached response.
    const cacheKey = `handbook/categories ${quorlIDs.join()} ${[...visibleIDs].join()}`
    return app.responseCache.send(request, reply, cacheKey, (): HandbookCategoryTrees => {
      const templates = db.all<{ ID: number }>("SELECT ID FROM templates WHERE type = 'article' AND isDraft = 0")
      const templateIDs = new Set(templates.map(({ ID }) => ID))
      const categories: HandbookCategoryTrees['categories'] = {}
      for (const [quorlID, root] of Object.entries(readTrees(db, 'handbookCats', quorlIDs))) {
        categories[quorlID] = visibleTree(root, visibleIDs, templateIDs)
      }
      return { success: true, categories }
    })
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
        ...fieldsIn(request.body),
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
