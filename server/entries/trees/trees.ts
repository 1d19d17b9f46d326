import type {
  LocationTrees,
  TaskCategoryTrees,
  TemplateCategoryTrees,
  TemplateKind,
  TreeByQuorl,
  TypeTrees,
} from '../../../api/org/trees.ts'
import { areas, type Lock } from '../../../api/org/entryTypes.ts'
import { templateKinds } from '../../../api/entries/templates.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { isAdmin, quorlsWithArea } from '../../core/org/rights.ts'
import { readTrees } from '../../core/org/trees.ts'
import { sessionOf } from '../../core/org/access.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'

/** The trees of categories and types that the app uses in pickers and to show paths, by route. */
const treeRoutes = {
  '/tasks2/categories': (db: Database, quorlIDs: number[]): TaskCategoryTrees => ({
    success: true,
    categories: readTrees(db, 'taskCategories', quorlIDs),
    defaultCategories: defaultCategories(db, quorlIDs),
  }),
  '/repairTypes/get': (db: Database, quorlIDs: number[]): TypeTrees => ({
    success: true,
    types: readTrees(db, 'repairTypes', quorlIDs),
  }),
  '/guestRequestTypes/get': (db: Database, quorlIDs: number[]): TypeTrees => ({
    success: true,
    types: readTrees(db, 'guestTypes', quorlIDs),
  }),
  '/roomLocation/get': (db: Database, quorlIDs: number[]): LocationTrees => ({
    success: true,
    locations: readTrees(db, 'locations', quorlIDs),
  }),
}

/** Users without access to an area can't see its tree either. Locations belong to all areas. */
const locks: Record<keyof typeof treeRoutes, Lock | undefined> = {
  '/tasks2/categories': areas.task.lock,
  '/repairTypes/get': areas.repair.lock,
  '/guestRequestTypes/get': areas.guest.lock,
  '/roomLocation/get': undefined,
}

/** Returns the user's hotels, without those where the user has no access to the area with this lock. */
function accessibleQuorls(request: FastifyRequest, lock?: Lock): number[] {
  const { db } = request.server
  const session = sessionOf(request)
  const { accessibleIDs: quorlIDs } = visibleQuorls(db, session)
  return lock ? quorlsWithArea(db, session.userID, quorlIDs, lock) : quorlIDs
}

/** Returns the categories of all types of templates. */
function templateTrees(db: Database, quorlIDs: number[]) {
  const kinds = Object.keys(templateKinds) as TemplateKind[]
  const treesByKind = kinds.map(kind => [kind, readTrees(db, `template ${kind}`, quorlIDs)] as const)
  return Object.fromEntries(treesByKind) as Record<TemplateKind, TreeByQuorl>
}

/** Routes that return the trees. Users with the same hotels share the cached responses. */
export function treeReadRoutes(app: FastifyInstance) {
  const { db } = app

  for (const [path, createResponse] of Object.entries(treeRoutes)) {
    app.get(path, (request, reply) => {
      const quorlIDs = accessibleQuorls(request, locks[path as keyof typeof treeRoutes])
      return app.responseCache.send(request, reply, `${path} ${quorlIDs.join()}`, () => createResponse(db, quorlIDs))
    })
  }

  app.get('/templateCategories/get', (request, reply) => {
    const quorlIDs = accessibleQuorls(request)
    const readOnly = readOnlyCategories(db, quorlIDs, sessionOf(request).userID)
    const cacheKey = `templateCategories ${quorlIDs.join()} ${readOnly.join()}`
    return app.responseCache.send(request, reply, cacheKey, (): TemplateCategoryTrees => ({
      success: true,
      readOnly,
      ...templateTrees(db, quorlIDs),
    }))
  })

  // Type trees of custom task tools.
  app.get(
    '/tmToolTypes/get',
    { schema: { querystring: objectSchema<{ key: string }>({ key: stringSchema(50, 1) }) } },
    (request): TypeTrees => {
      const quorlIDs = accessibleQuorls(request, areas.tool.lock)
      return { success: true, types: readTrees(db, `tmToolType_${request.query.key}`, quorlIDs) }
    },
  )
}

function defaultCategories(db: Database, quorlIDs: number[]): Record<string, number> {
  const categories = db.all<{ quorlID: number; ID: number }>(
    `SELECT quorlID, ID FROM treeNodes
     WHERE tree = 'taskCategories' AND fields ->> 'isDefault' AND quorlID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(quorlIDs),
  )
  return Object.fromEntries(categories.map(({ quorlID, ID }) => [quorlID, ID]))
}

/** Returns the template categories that are read-only for this user, since only administrators may use them. */
function readOnlyCategories(db: Database, quorlIDs: number[], userID: number): number[] {
  const adminCategories = db.all<{ quorlID: number; ID: number }>(
    `SELECT quorlID, ID FROM treeNodes
     WHERE tree GLOB 'template *' AND fields ->> 'onlyAdmins' AND quorlID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(quorlIDs),
  )
  const managedQuorls = new Set(quorlIDs.filter(quorlID => isAdmin(db, userID, quorlID)))
  return adminCategories.filter(({ quorlID }) => !managedQuorls.has(quorlID)).map(({ ID }) => ID)
}
