import { parseModuleSettings, isShown } from '../../api/dashboard/moduleTypes.ts'
import { columnCount, inColumnOrder, maxModules } from '../../api/dashboard/modulePositions.ts'
import {
  boardTypes,
  type BoardExport,
  type BoardType,
  type DashboardModuleSettings,
  type ImportAnswer,
} from '../../api/dashboard/records.ts'
import type { Answer, Id } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { HttpError } from '../core/httpError.ts'
import { idOrNull, objectSchema } from '../core/requests/schemas.ts'
import { boardAccess, canSeeReferenced, requireEdit, type BoardAccess } from './boardAccess.ts'
import { columnsOf, replaceModules } from './boards.ts'
import { findOrCreateBoard } from './userBoards.ts'

const boardType = { enum: [...boardTypes, null] }

interface ImportRequest {
  dashboardJson: Partial<BoardExport>
  dashboardID?: Id | null
  boardType?: BoardType | null
}

/** Routes that export and import dashboards as text. */
export function boardExchangeRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/dashboard/exportDashboard',
    { schema: { body: objectSchema<{ boardType?: BoardType | null }>({}, { boardType }) } },
    (request): Answer & { dashboardExport: BoardExport } => {
      const board = findOrCreateBoard(request, boardAccess(request), null, request.body.boardType)
      const columns = columnsOf(db, board).map(modules => modules.map(({ settings }) => settings))
      return { success: true, dashboardExport: { boardType: board.boardType, columns } }
    },
  )

  /** Returns the settings of an imported module, or nothing if the user may not see it. */
  const usableSettings =
    (request: FastifyRequest, { currentHotel }: BoardAccess) =>
    (given: unknown): DashboardModuleSettings[] => {
      const settings = parseModuleSettings(given)
      return settings && isShown(settings, currentHotel) && canSeeReferenced(request, settings) ? [settings] : []
    }

  app.post(
    '/dashboard/importDashboard',
    {
      schema: {
        body: objectSchema<ImportRequest>({ dashboardJson: { type: 'object' } }, { dashboardID: idOrNull, boardType }),
      },
    },
    (request): ImportAnswer =>
      db.transaction(() => {
        const { dashboardJson: text, dashboardID, boardType } = request.body
        const access = boardAccess(request)
        requireEdit(access)
        const type = boardType ?? boardTypes.find(boardType => boardType === text.boardType)
        const given: unknown[] = Array.isArray(text.columns) ? text.columns : []
        if (!type || !given.length || !given.every(Array.isArray)) {
          throw new HttpError(400, 'There is no dashboard in this text')
        }
        const columns = Array.from({ length: columnCount }, (_, at) => (given[at] ?? []) as unknown[])
        const count = given.flat().length
        if (count > maxModules) throw new HttpError(400, 'There is no space for more modules')
        const importedColumns = columns.map(modules => inColumnOrder(modules.flatMap(usableSettings(request, access))))
        const leftOut = count - importedColumns.flat().length
        if (leftOut === count) throw new HttpError(400, 'Nothing on this dashboard can be shown to you')
        replaceModules(db, findOrCreateBoard(request, access, dashboardID, type), importedColumns, true)
        return { success: true, leftOut }
      }),
  )
}
