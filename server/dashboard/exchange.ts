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

/** Returns the type and the modules of an exported dashboard. Throws if the text contains something else. */
function parseExport(text: Partial<BoardExport>, requestedType: BoardType | null | undefined) {
  const boardType = requestedType ?? boardTypes.find(type => type === text.boardType)
  const columns: unknown[] = Array.isArray(text.columns) ? text.columns : []
  if (!boardType || !columns.length || !columns.every(Array.isArray)) {
    throw new HttpError(400, 'This text doesn’t contain a dashboard')
  }
  return { boardType, columns: columns as unknown[][] }
}

/** Returns the settings of the imported modules that the user may see. */
function usableSettings(request: FastifyRequest, { currentHotel }: BoardAccess, importedModules: unknown[]) {
  const usable: DashboardModuleSettings[] = []
  for (const importedModule of importedModules) {
    const settings = parseModuleSettings(importedModule)
    if (!settings) continue
    if (isShown(settings, currentHotel) && canSeeReferenced(request, settings)) usable.push(settings)
  }
  return usable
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

  app.post(
    '/dashboard/importDashboard',
    {
      schema: {
        body: objectSchema<ImportRequest>({ dashboardJson: { type: 'object' } }, { dashboardID: idOrNull, boardType }),
      },
    },
    (request): ImportAnswer =>
      db.transaction(() => {
        const { dashboardJson, dashboardID, boardType: requestedType } = request.body
        const access = boardAccess(request)
        requireEdit(access)
        const { boardType, columns } = parseExport(dashboardJson, requestedType)
        const moduleCount = columns.flat().length
        if (moduleCount > maxModules) throw new HttpError(400, 'There is no space for more modules')

        const usableColumns: DashboardModuleSettings[][] = []
        for (let index = 0; index < columnCount; index++) {
          const settings = usableSettings(request, access, columns[index] ?? [])
          usableColumns.push(inColumnOrder(settings))
        }
        const leftOut = moduleCount - usableColumns.flat().length
        if (leftOut === moduleCount) throw new HttpError(400, 'Nothing on this dashboard is available to you')
        const board = findOrCreateBoard(request, access, dashboardID, boardType)
        replaceModules(db, board, usableColumns, true)
        return { success: true, leftOut }
      }),
  )
}
