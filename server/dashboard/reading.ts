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
import { visibleQuorls } from '../core/house/directory.ts'
import { sessionOf } from '../core/house/access.ts'
import { id, idOrNull, record } from '../core/requests/schemas.ts'
import { boardAsker, requireEdit } from './asker.ts'
import { boardByType, columnsOf, refill } from './boards.ts'
import { ownBoard, ownModule, seenColumns, wantedBoard } from './own.ts'

interface Wanted {
  ID?: Id | null
  dashboardID?: Id | null
  boardType?: BoardType | null
}

const wanted = record<Wanted>({}, { ID: idOrNull, dashboardID: idOrNull, boardType: { enum: [...boardTypes, null] } })

/** What a board shows, and in which order. */
export function boardReading(app: FastifyInstance) {
  const { db } = app

  app.post('/dashboard/getDashboard', { schema: { body: wanted } }, (request): DashboardBoard =>
    db.transaction(() => {
      const { ID, boardType } = request.body
      const asker = boardAsker(request)
      const board = wantedBoard(request, asker, ID, boardType)
      const seen = seenColumns(asker, columnsOf(db, board))
      const columns = seen.map(modules => modules.map(module => module.ID))
      return { success: true, modules: seen.flat(), containers: [{ ID: board.ID, settings: { columns } }] }
    }),
  )

  function modulesOf(request: FastifyRequest, containerID: Id): ContainerModules {
    const asker = boardAsker(request)
    return { success: true, colums: seenColumns(asker, columnsOf(db, ownBoard(request, asker, containerID))) }
  }
  const container = record<{ containerID: Id }>({ containerID: id })
  app.post('/dashboard/getModulesForContainer', { schema: { body: container } }, request =>
    modulesOf(request, request.body.containerID),
  )
  app.get('/dashboard/getModulesForContainer', { schema: { querystring: container } }, request =>
    modulesOf(request, request.query.containerID),
  )

  app.get(
    '/dashboard/getModule',
    { schema: { querystring: record<{ moduleID: Id }>({ moduleID: id }) } },
    (request): Answer & { module: DashboardModule } => ({
      success: true,
      module: ownModule(request, request.query.moduleID).module,
    }),
  )

  app.post('/dashboard/setupDefaultDashboard', { schema: { body: wanted } }, (request): Answer =>
    db.transaction(() => {
      const asker = boardAsker(request)
      requireEdit(asker)
      const { dashboardID, boardType } = request.body
      refill(db, wantedBoard(request, asker, dashboardID, boardType), defaultBoard(asker.anyHouse), false)
      return { success: true }
    }),
  )

  app.get('/dashboard/getDashboardMobile', (request): HomeStreamAnswer => {
    const session = sessionOf(request)
    const board = boardByType(db, session.userID, 'mobileAppBoard')
    const stream =
      board &&
      columnsOf(db, board)
        .flat()
        .find(({ settings }) => settings.moduleType === 'activityStream')
    if (stream?.settings.moduleType !== 'activityStream') return { success: true }
    const { streamType, streamQuorl } = stream.settings.config
    const isOpen = streamQuorl && visibleQuorls(db, session).open.includes(Number(streamQuorl))
    return { success: true, homeScreenStreamType: streamType, homeScreenStreamQuorl: isOpen ? streamQuorl : 'false' }
  })
}
