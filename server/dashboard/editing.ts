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

/** Routes that change the user's own dashboards. Modules are found by ID, since another window may have moved them. */
export function boardEditRoutes(app: FastifyInstance) {
  const { db } = app

  /** Returns the user's module with its dashboard. Throws if the user may not make this change. */
  function requireChangeable(request: FastifyRequest, moduleID: Id, may: typeof mayArrange) {
    const found = requireModule(request, moduleID)
    if (!may(found.module, found.access)) throw new HttpError(403, 'You are not allowed to do this.')
    return found
  }

  function readSettings(request: FastifyRequest, given: unknown, former?: DashboardModule): DashboardModuleSettings {
    const settings = parseModuleSettings(given)
    if (!settings) throw new HttpError(400, 'validationFailure')
    if (!canSeeReferenced(request, settings, former?.settings))
      throw new HttpError(403, 'You are not allowed to do this.')
    return settings
  }

  /** Adds a module to a dashboard of the user. */
  function create(request: FastifyRequest, body: EditModuleRequest) {
    const access = boardAccess(request)
    requireEdit(access)
    const settings = readSettings(request, body.settings)
    if (!isShown(settings, access.currentHotel)) throw new HttpError(403, 'You are not allowed to do this.')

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
  function withStoredHeight(settings: DashboardModuleSettings, { settings: former }: DashboardModule) {
    const { height, autoHeight, protectedAgainstChanges } = former.config
    return { ...settings, config: { ...settings.config, height, autoHeight, protectedAgainstChanges } }
  }

  function change(request: FastifyRequest, moduleID: Id, given: unknown) {
    const { board, columns, module, access } = requireChangeable(request, moduleID, mayChoose)
    const settings = readSettings(request, given, module)
    if (settings.moduleType !== module.settings.moduleType) throw new HttpError(400, 'validationFailure')
    writeSettings(db, module.ID, withStoredHeight(settings, module) as DashboardModuleSettings)
    if (!typeInfo(settings.moduleType).isChosenByAll) writeColumns(db, board, columns)
    return {
      success: true,
      container: { ID: board.ID },
      userSetting: { ID: module.ID },
      colums: visibleColumns(access, columnsOf(db, board)),
    }
  }

  app.post('/dashboard/editModule', { schema: { body: edited } }, (request): EditModuleAnswer =>
    db.transaction(() => {
      const { moduleID, settings } = request.body
      return moduleID ? change(request, moduleID, settings) : create(request, request.body)
    }),
  )

  app.post(
    '/dashboard/deleteModule',
    { schema: { body: objectSchema<{ moduleID: Id }>({ moduleID: idSchema }) } },
    (request): ContainerModules & { container: number } =>
      db.transaction(() => {
        const { board, columns, module, access } = requireChangeable(request, request.body.moduleID, mayDelete)
        const remainingColumns = columns.map(modules => modules.filter(one => one !== module))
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
        const target = { column: toColumn, position: toPosition }
        const next = withMovedModule(
          columns,
          module.ID,
          positionAmongAll(columns, isVisibleTo(access), module.ID, target),
        )
        if (!next) throw new HttpError(403, 'validationFailure')
        writeColumns(db, board, next)
        return { success: true, originContainer: board.ID, colums: visibleColumns(access, next) }
      }),
  )

  /** Changes a setting for the height of a module. */
  function changeHeight(request: FastifyRequest, moduleID: Id, value: { height: number } | { autoHeight: boolean }) {
    return db.transaction((): ContainerModules => {
      const { board, columns, module, access } = requireChangeable(request, moduleID, mayArrange)
      const { settings } = module
      const next = parseModuleSettings({ ...settings, config: { ...settings.config, ...value } })
      if (!next || !typeInfo(settings.moduleType).hasHeight) throw new HttpError(400, 'validationFailure')
      writeSettings(db, module.ID, next)
      writeColumns(db, board, columns)
      return { success: true, colums: visibleColumns(access, columnsOf(db, board)) }
    })
  }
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
