import type { ChangeCategoryRequest, HandbookCategory } from '../../../api/articles.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { RecipientsJson } from '../../../api/tasks.ts'
import type { CategoryTreeNode, HandbookCategoryTrees } from '../../../api/trees.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../../core/access.ts'
import { visibleQuorls } from '../../core/directory.ts'
import { Refusal } from '../../core/refusal.ts'
import { letInto, requireRight } from '../../core/rights.ts'
import { id, idOrNothing, record, text } from '../../core/schemas.ts'
import { unixNow } from '../../core/time.ts'
import { addNode, nodesBelow, readTrees, treeChanged } from '../../core/trees.ts'
import { categoryRow, keepRules, knownCategories, spreadRights } from './categoryTree.ts'
import { moveWikiPages } from './wiki/wikiRows.ts'

const IDs = { type: 'array', items: id, maxItems: 1000 }
const people = { ...record({}, { user: IDs, group: IDs, groups: IDs }), nullable: true }
const name = text(200, 1)

/** What a category says of whom it lets; null where it leaves that to those above it. */
const named = (people?: (RecipientsJson & { groups?: Id[] }) | null): RecipientsJson | null =>
  people ? { user: people.user ?? [], group: people.group ?? people.groups ?? [] } : null

const ownRules = (body: ChangeCategoryRequest): Partial<HandbookCategory> => ({
  defaultTemplateID: body.defaultTemplateID || null,
  readPermission: named(body.readRights),
  editPermission: named(body.editRights),
  approvalPermission: body.approvalSetting === 0 ? 0 : body.approvalSetting === 1 ? named(body.approvalBy) : null,
  approveCount: body.approvalSetting === 1 ? (body.approveCount ?? 1) : null,
})

/** How the handbook is divided, and whom each part of it lets read, edit and approve. */
export function categories(app: FastifyInstance) {
  const { db } = app

  app.get('/handbook/categories', (request, reply) => {
    const session = sessionOf(request)
    const open = letInto(db, session.userID, visibleQuorls(db, session).open, 'noHandbook')
    const known = knownCategories(db, session.userID, open)
    const pruned = (node: CategoryTreeNode): CategoryTreeNode => ({
      ...node,
      children: node.children?.filter(({ ID }) => known.has(Number(ID))).map(pruned),
    })
    return app.readyAnswers.send(
      request,
      reply,
      `handbook/categories ${open.join()} ${[...known].join()}`,
      (): HandbookCategoryTrees => {
        const trees = Object.entries(readTrees(db, 'handbookCats', open))
        return { success: true, categories: Object.fromEntries(trees.map(([ID, root]) => [ID, pruned(root)])) }
      },
    )
  })

  /** A category of a quorl whose handbook this person divides. */
  function open(request: FastifyRequest, ID: Id) {
    const category = categoryRow(db, Number(ID))
    if (!category) throw new Refusal(404, 'There is no such category')
    requireRight(request, category.quorlID, 'handbook', 'category')
    return category
  }

  function change(quorlID: number, work: () => void): Answer {
    db.transaction(() => {
      work()
      spreadRights(db, quorlID)
      treeChanged(app, 'handbookCats', [quorlID])
    })
    return { success: true }
  }

  app.post<{ Body: { name: string; parentID: Id; defaultTemplateID?: Id | null } }>(
    '/handbook/createCategory',
    { schema: { body: record({ name, parentID: id }, { defaultTemplateID: idOrNothing }) } },
    (request): Answer => {
      const { name, parentID, defaultTemplateID } = request.body
      const parent = open(request, parentID)
      const node = { tree: 'handbookCats', quorlID: parent.quorlID, parentID: parent.ID, name: name.trim() } as const
      return change(parent.quorlID, () => {
        addNode(db, { ...node, fields: { defaultTemplateID: defaultTemplateID || null }, createTime: unixNow() })
      })
    },
  )

  app.post<{ Body: ChangeCategoryRequest }>(
    '/handbook/changeCategory',
    {
      schema: {
        body: record(
          { categoryID: id, name },
          {
            newParent: idOrNothing,
            defaultTemplateID: idOrNothing,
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
      const { body } = request
      const category = open(request, body.categoryID)
      const parentID =
        body.newParent && category.parentID !== null ? open(request, body.newParent).ID : category.parentID
      if (parentID !== null && parentID !== category.parentID) requirePlace(category, parentID)
      return change(category.quorlID, () =>
        db.update('treeNodes', category.ID, {
          name: body.name.trim(),
          parentID,
          fields: JSON.stringify({ ...JSON.parse(category.fields), ...ownRules(body) }),
        }),
      )
    },
  )

  function requirePlace({ ID, quorlID }: { ID: number; quorlID: number }, parentID: number) {
    if (categoryRow(db, parentID)!.quorlID !== quorlID) throw new Refusal(400, 'A category stays in its quorl')
    if (nodesBelow(db, ID).includes(parentID)) throw new Refusal(400, 'A category can’t lie inside itself')
  }

  app.post<{ Body: { categoryID: Id } }>(
    '/handbook/deleteCategory',
    { schema: { body: record({ categoryID: id }) } },
    (request): Answer => {
      const { ID, parentID, quorlID } = open(request, request.body.categoryID)
      if (parentID === null) throw new Refusal(400, 'The main category stays')
      return change(quorlID, () => {
        keepRules(db, ID)
        db.run('UPDATE articles SET categoryID = ? WHERE categoryID = ?', parentID, ID)
        db.run('UPDATE treeNodes SET parentID = ? WHERE parentID = ?', parentID, ID)
        moveWikiPages(db, ID, parentID)
        db.run('DELETE FROM treeNodes WHERE ID = ?', ID)
      })
    },
  )
}
