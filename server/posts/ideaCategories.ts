import { areas } from '../../api/org/entryTypes.ts'
import type {
  IdeaCategoriesAnswer,
  IdeaCategory,
  IdeaCountsAnswer,
  SaveIdeaCategoriesRequest,
} from '../../api/posts/ideas.ts'
import type { Answer } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { quorlsWithArea, requireRight } from '../core/org/rights.ts'
import { addNode, invalidateTree } from '../core/org/trees.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { unixNow } from '../core/time/time.ts'

const tree = 'ideaCategories'
const maxNameLength = 100

/** Returns the ID of a category in this hotel by its name, since forms send the name. */
export const ideaCategoryNamed = (db: Database, quorlID: number, name: string): number | undefined =>
  db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE tree = ? AND quorlID = ? AND name = ? ORDER BY ID',
    tree,
    quorlID,
    name,
  )?.ID

export const categoriesOf = (db: Database, quorlIDs: number[]) =>
  db.all<Omit<IdeaCategory, 'children'> & { ID: number; quorlID: number }>(
    'SELECT ID, quorlID, name FROM treeNodes WHERE tree = ? AND quorlID IN (SELECT value FROM json_each(?)) ORDER BY ID',
    tree,
    JSON.stringify(quorlIDs),
  )

/** Returns the number of ideas in each category. Empty categories are left out. */
const ideaCounts = (db: Database, quorlIDs: number[]): Record<string, number> =>
  Object.fromEntries(
    db
      .all<{ categoryID: number; count: number }>(
        `SELECT options ->> 'categoryID' AS categoryID, count(*) AS count FROM posts
         WHERE kind = 'idea' AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each(?))
           AND options ->> 'categoryID' IS NOT NULL GROUP BY 1`,
        JSON.stringify(quorlIDs),
      )
      .map(({ categoryID, count }) => [categoryID, count]),
  )

const listOf = (fields: Record<string, object>) => ({ type: 'array', items: objectSchema(fields), maxItems: 500 })
const name = stringSchema(maxNameLength)
const changes = objectSchema<SaveIdeaCategoriesRequest>({
  editedCategories: listOf({ ID: idSchema, newName: name }),
  deletedCategories: listOf({ ID: idSchema }),
  newCategories: listOf({ quorlID: idSchema, name }),
})

function accessibleQuorls(request: FastifyRequest): number[] {
  const { db } = request.server
  const session = sessionOf(request)
  return quorlsWithArea(db, session.userID, visibleQuorls(db, session).accessibleIDs, areas.idea.lock)
}

/** Returns the hotels whose categories a request changes. Throws if one of the categories no longer exists. */
function changedQuorls(request: FastifyRequest<{ Body: SaveIdeaCategoriesRequest }>): number[] {
  const { editedCategories, deletedCategories, newCategories } = request.body
  const categories = categoriesOf(request.server.db, accessibleQuorls(request))
  const quorlOfCategory = new Map(categories.map(({ ID, quorlID }) => [ID, quorlID]))
  const quorlIDs = new Set<number>()
  for (const { ID } of [...editedCategories, ...deletedCategories]) {
    const quorlID = quorlOfCategory.get(Number(ID))
    if (!quorlID) throw new HttpError(404, 'This category no longer exists')
    quorlIDs.add(quorlID)
  }
  for (const { quorlID } of newCategories) quorlIDs.add(Number(quorlID))
  return [...quorlIDs]
}

/** Routes for the categories of ideas. */
export function ideaCategories(app: FastifyInstance) {
  const { db } = app

  app.get('/ideas/categories.json', (request): IdeaCategoriesAnswer => ({
    success: true,
    categories: categoriesOf(db, accessibleQuorls(request)).map(category => ({ ...category, children: [] })),
  }))

  app.get('/ideas/getIdeaCountsOfCategories', (request): IdeaCountsAnswer => ({
    success: true,
    ideaCounts: ideaCounts(db, accessibleQuorls(request)),
  }))

  app.post('/ideas/saveCategories', { schema: { body: changes } }, (request): Answer => {
    const { editedCategories, deletedCategories, newCategories } = request.body
    const quorlIDs = changedQuorls(request)
    for (const quorlID of quorlIDs) requireRight(request, quorlID, 'ideaCategory', 'write')
    const counts = ideaCounts(db, quorlIDs)
    if (deletedCategories.some(({ ID }) => counts[String(ID)])) {
      throw new HttpError(400, 'This category still contains ideas')
    }

    db.transaction(() => {
      for (const { ID } of deletedCategories) db.run('DELETE FROM treeNodes WHERE ID = ?', Number(ID))
      for (const { ID, newName } of editedCategories) db.update('treeNodes', Number(ID), { name: requireName(newName) })
      for (const { quorlID, name } of newCategories) {
        addNode(db, { tree, quorlID: Number(quorlID), parentID: null, name: requireName(name), createTime: unixNow() })
      }
      requireUniqueNames(quorlIDs)
    })
    invalidateTree(app, tree, quorlIDs)
    return { success: true }
  })

  function requireName(text: string): string {
    const name = text.trim()
    if (!name) throw new HttpError(400, 'A category needs a name')
    return name
  }

  /** Names must be unique, since forms refer to a category by its name. */
  function requireUniqueNames(quorlIDs: number[]) {
    const names = categoriesOf(db, quorlIDs).map(({ quorlID, name }) => `${quorlID} ${name}`)
    if (new Set(names).size < names.length) throw new HttpError(400, 'Two categories have the same name')
  }
}
