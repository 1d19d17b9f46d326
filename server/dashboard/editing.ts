import { parseModuleSettings, isShown, typeInfo } from '../../api/dashboard/moduleTypes.ts'
import {
  withNewModule,
  columnCount,
  mayArrange,
  mayChoose,
  mayDelete,
  maxModules,
  withMovedModule,
  positionAmongAll,
} from '../../api/dashboard/modulePositions.ts'
import {
  boardTypes,
  type ContainerModules,
  type DashboardModule,
  type DashboardModuleMove,
  type DashboardModuleSettings,
  type EditModuleAnswer,
  type EditModuleRequest,
} from '../../api/dashboard/records.ts'
import type { Id } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { HttpError } from '../core/httpError.ts'
import { idSchema, idOrNull, objectSchema, nullableStringSchema } from '../core/requests/schemas.ts'
import { boardAccess, canSeeReferenced, requireEdit } from './boardAccess.ts'
import { addModule, columnsOf, writeColumns, writeSettings } from './boards.ts'
import { requireModule, isVisibleTo, visibleColumns, findOrCreateBoard } from './userBoards.ts'

const edited = objectSchema<EditModuleRequest>(
  { settings: { type: 'object' } },
  {
    title: nullableStringSchema(200),
    moduleID: idOrNull,
    insertColumnIndex: { type: 'integer', minimum: 0, maximum: columnCount - 1 },
    module: { enum: [...boardTypes, null] },
    dashboardID: idOrNull,
  },
)
const place = { type: 'integer', minimum: 0, maximum: 1000 }
const move = objectSchema<DashboardModuleMove>(
  { movedModule: idSchema, toColumn: place, toPosition: place },
  { fromContainer: idSchema, fromColumn: place, fromPosition: place, toContainer: idSchema },
)

/** Returns the user's module with its dashboard. Throws if `isAllowed` returns false for this user. */
function requireChangeable(request: FastifyRequest, moduleID: Id, isAllowed: typeof mayArrange) {
  const moduleAndBoard = requireModule(request, moduleID)
  const { module, access } = moduleAndBoard
  if (!isAllowed(module, access)) throw new HttpError(403, 'You don’t have permission to do this.')
  return moduleAndBoard
}

/** Returns the requested settings of a module. Throws if they are invalid, or refer to data that the user may not see. */
function readSettings(request: FastifyRequest, sent: unknown, previous?: DashboardModule): DashboardModuleSettings {
  const settings = parseModuleSettings(sent)
  if (!settings) throw new HttpError(400, 'validationFailure')
  if (!canSeeReferenced(request, settings, previous?.settings)) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
  return settings
}

/** Adds a module to a dashboard of the user. */
function createModule(request: FastifyRequest, body: EditModuleRequest): EditModuleAnswer {
  const { db } = request.server
  const access = boardAccess(request)
  requireEdit(access)
  const settings = readSettings(request, body.settings)
  if (!isShown(settings, access.currentHotel)) throw new HttpError(403, 'You don’t have permission to do this.')

  const { dashboardID, module: boardType, insertColumnIndex } = body
  const board = findOrCreateBoard(request, access, dashboardID, boardType)
  const columns = columnsOf(db, board)
  if (columns.flat().length >= maxModules) throw new HttpError(403, 'There is no space for more modules')

  const newModule = addModule(db, board, settings)
  const newColumns = withNewModule(columns, newModule, insertColumnIndex ?? 0)
  writeColumns(db, board, newColumns)
  return {
    success: true,
    container: { ID: board.ID },
    userSetting: { ID: newModule.ID },
    colums: visibleColumns(access, newColumns),
  }
}

/**
 * Height and protection are changed by other requests. Keep them, so that changes from another window aren't lost.
 */
function withStoredHeight(settings: DashboardModuleSettings, module: DashboardModule): DashboardModuleSettings {
  const { height, autoHeight, protectedAgainstChanges } = module.settings.config
  const config = { ...settings.config, height, autoHeight, protectedAgainstChanges }
  return { ...settings, config } as DashboardModuleSettings
}

/** Changes the settings of a module. */
function changeModule(request: FastifyRequest, moduleID: Id, sentSettings: unknown): EditModuleAnswer {
  const { db } = request.server
  const { board, columns, module, access } = requireChangeable(request, moduleID, mayChoose)
  const settings = readSettings(request, sentSettings, module)
  if (settings.moduleType !== module.settings.moduleType) throw new HttpError(400, 'validationFailure')
  writeSettings(db, module.ID, withStoredHeight(settings, module))
  // Storing the columns marks the dashboard as arranged by the user, so that it is no longer updated automatically.
  // Options that everybody can choose are kept in any case.
  if (!typeInfo(settings.moduleType).isChosenByAll) writeColumns(db, board, columns)
  return {
    success: true,
    container: { ID: board.ID },
    userSetting: { ID: module.ID },
    colums: visibleColumns(access, columnsOf(db, board)),
  }
}

/** Changes a setting for the height of a module. */
function changeHeight(request: FastifyRequest, moduleID: Id, setting: { height: number } | { autoHeight: boolean }) {
  const { db } = request.server
  return db.transaction((): ContainerModules => {
    const { board, columns, module, access } = requireChangeable(request, moduleID, mayArrange)
    const { settings } = module
    const newSettings = parseModuleSettings({ ...settings, config: { ...settings.config, ...setting } })
    const { hasHeight } = typeInfo(settings.moduleType)
    if (!newSettings || !hasHeight) throw new HttpError(400, 'validationFailure')
    writeSettings(db, module.ID, newSettings)
    writeColumns(db, board, columns)
    return { success: true, colums: visibleColumns(access, columnsOf(db, board)) }
  })
}

/** Routes that change the user's own dashboards. Modules are found by ID, since another window may have moved them. */
export function boardEditRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/dashboard/editModule', { schema: { body: edited } }, (request): EditModuleAnswer =>
    db.transaction(() => {
      const { moduleID, settings } = request.body
      return moduleID ? changeModule(request, moduleID, settings) : createModule(request, request.body)
    }),
  )

  app.post(
    '/dashboard/deleteModule',
    { schema: { body: objectSchema<{ moduleID: Id }>({ moduleID: idSchema }) } },
    (request): ContainerModules & { container: number } =>
      db.transaction(() => {
        const { board, columns, module, access } = requireChangeable(request, request.body.moduleID, mayDelete)
        const remainingColumns = columns.map(modules => modules.filter(({ ID }) => ID !== module.ID))
        writeColumns(db, board, remainingColumns)
        db.run('DELETE FROM boardModules WHERE ID = ?', module.ID)
        return { success: true, container: board.ID, colums: visibleColumns(access, remainingColumns) }
      }),
  )

  app.post(
    '/dashboard/moveModule',
    { schema: { body: move } },
    (request): ContainerModules & { originContainer: number } =>
      db.transaction(() => {
        const { movedModule, toColumn, toPosition } = request.body
        const { board, columns, module, access } = requireChangeable(request, movedModule, mayArrange)
        const visiblePosition = { column: toColumn, position: toPosition }
        // The app only knows the modules that the user may see.
        const position = positionAmongAll(columns, isVisibleTo(access), module.ID, visiblePosition)
        const newColumns = withMovedModule(columns, module.ID, position)
        if (!newColumns) throw new HttpError(403, 'validationFailure')
        writeColumns(db, board, newColumns)
        return { success: true, originContainer: board.ID, colums: visibleColumns(access, newColumns) }
      }),
  )

  app.post(
    '/dashboard/editModuleHeight',
    {
      schema: {
        body: objectSchema<{ moduleID: Id; height: number }>({ moduleID: idSchema, height: { type: 'number' } }),
      },
    },
    request => changeHeight(request, request.body.moduleID, { height: request.body.height }),
  )
  app.post(
    '/dashboard/toggleAutoHeight',
    {
      schema: {
        body: objectSchema<{ moduleID: Id; autoHeight: boolean }>({
          moduleID: idSchema,
          autoHeight: { type: 'boolean' },
        }),
      },
    },
    request => changeHeight(request, request.body.moduleID, { autoHeight: request.body.autoHeight }),
  )
}
