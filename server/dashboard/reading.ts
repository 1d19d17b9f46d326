import { defaultBoard } from '../../api/dashboard/offers.ts'
import {
  boardTypes,
  type BoardType,
  type ContainerModules,
  type DashboardBoard,
  type DashboardModule,
  type HomeStreamAnswer,
} from '../../api/dashboard/records.ts'
import type { Answer, Id } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../core/org/directory.ts'
import { sessionOf } from '../core/org/access.ts'
import { idSchema, idOrNull, objectSchema } from '../core/requests/schemas.ts'
import { boardAccess, requireEdit } from './boardAccess.ts'
import { boardByType, columnsOf, replaceModules } from './boards.ts'
import { requireBoard, requireModule, visibleColumns, findOrCreateBoard } from './userBoards.ts'

interface BoardRequest {
  ID?: Id | null
  dashboardID?: Id | null
  boardType?: BoardType | null
}

const boardSchema = objectSchema<BoardRequest>(
  {},
  { ID: idOrNull, dashboardID: idOrNull, boardType: { enum: [...boardTypes, null] } },
)

/** Routes that return the modules of a dashboard in their order. */
export function boardReadRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/dashboard/getDashboard', { schema: { body: boardSchema } }, (request): DashboardBoard =>
    db.transaction(() => {
      const { ID, boardType } = request.body
      const access = boardAccess(request)
      const board = findOrCreateBoard(request, access, ID, boardType)
      const columns = visibleColumns(access, columnsOf(db, board))
      const moduleIDs = columns.map(modules => modules.map(module => module.ID))
      const container = { ID: board.ID, settings: { columns: moduleIDs } }
      return { success: true, modules: columns.flat(), containers: [container] }
    }),
  )

  /** Returns the modules of a dashboard. Its ID is also that of its only container. */
  function modulesOf(request: FastifyRequest, containerID: Id): ContainerModules {
    const access = boardAccess(request)
    const board = requireBoard(request, access, containerID)
    return { success: true, colums: visibleColumns(access, columnsOf(db, board)) }
  }
  const container = objectSchema<{ containerID: Id }>({ containerID: idSchema })
  app.post('/dashboard/getModulesForContainer', { schema: { body: container } }, request =>
    modulesOf(request, request.body.containerID),
  )
  app.get('/dashboard/getModulesForContainer', { schema: { querystring: container } }, request =>
    modulesOf(request, request.query.containerID),
  )

  app.get(
    '/dashboard/getModule',
    { schema: { querystring: objectSchema<{ moduleID: Id }>({ moduleID: idSchema }) } },
    (request): Answer & { module: DashboardModule } => ({
      success: true,
      module: requireModule(request, request.query.moduleID).module,
    }),
  )

  app.post('/dashboard/setupDefaultDashboard', { schema: { body: boardSchema } }, (request): Answer =>
    db.transaction(() => {
      const access = boardAccess(request)
      requireEdit(access)
      const { dashboardID, boardType } = request.body
      const board = findOrCreateBoard(request, access, dashboardID, boardType)
      replaceModules(db, board, defaultBoard(access.anyHotel), false)
      return { success: true }
    }),
  )

  app.get('/dashboard/getDashboardMobile', (request): HomeStreamAnswer => {
    const session = sessionOf(request)
    const board = boardByType(db, session.userID, 'mobileAppBoard')
    const modules = board ? columnsOf(db, board).flat() : []
    const streamSettings = modules
      .map(({ settings }) => settings)
      .find(settings => settings.moduleType === 'activityStream')
    if (!streamSettings) return { success: true }
    const { streamType, streamQuorl } = streamSettings.config
    const isAccessible = streamQuorl && visibleQuorls(db, session).accessibleIDs.includes(Number(streamQuorl))
    return {
      success: true,
      homeScreenStreamType: streamType,
      // "false" stands for all hotels.
      homeScreenStreamQuorl: isAccessible ? streamQuorl : 'false',
    }
  })
}
