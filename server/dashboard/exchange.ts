import { allowedSettings, isShown } from '../../api/dashboard/moduleTypes.ts'
import { columnCount, inPlace, mostModules } from '../../api/dashboard/places.ts'
import {
  boardTypes,
  type BoardExport,
  type BoardType,
  type DashboardModuleSettings,
  type ImportAnswer,
} from '../../api/dashboard/records.ts'
import type { Answer, Id } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Refusal } from '../core/refusal.ts'
import { idOrNull, record } from '../core/requests/schemas.ts'
import { boardAsker, knowsNamed, requireEdit, type BoardAsker } from './asker.ts'
import { columnsOf, refill } from './boards.ts'
import { wantedBoard } from './own.ts'

const boardType = { enum: [...boardTypes, null] }

interface ImportRequest {
  dashboardJson: Partial<BoardExport>
  dashboardID?: Id | null
  boardType?: BoardType | null
}

/** Takes boards along as text. */
export function boardExchange(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/dashboard/exportDashboard',
    { schema: { body: record<{ boardType?: BoardType | null }>({}, { boardType }) } },
    (request): Answer & { dashboardExport: BoardExport } => {
      const board = wantedBoard(request, boardAsker(request), null, request.body.boardType)
      const columns = columnsOf(db, board).map(modules => modules.map(({ settings }) => settings))
      return { success: true, dashboardExport: { boardType: board.boardType, columns } }
    },
  )

  /** What can be shown to her of one entry of the text. */
  const usable =
    (request: FastifyRequest, { house }: BoardAsker) =>
    (given: unknown): DashboardModuleSettings[] => {
      const settings = allowedSettings(given)
      return settings && isShown(settings, house) && knowsNamed(request, settings) ? [settings] : []
    }

  app.post(
    '/dashboard/importDashboard',
    {
      schema: {
        body: record<ImportRequest>({ dashboardJson: { type: 'object' } }, { dashboardID: idOrNull, boardType }),
      },
    },
    (request): ImportAnswer =>
      db.transaction(() => {
        const { dashboardJson: text, dashboardID, boardType } = request.body
        const asker = boardAsker(request)
        requireEdit(asker)
        const type = boardType ?? boardTypes.find(one => one === text.boardType)
        const given: unknown[] = Array.isArray(text.columns) ? text.columns : []
        if (!type || !given.length || !given.every(Array.isArray)) {
          throw new Refusal(400, 'There is no dashboard in this text')
        }
        const columns = Array.from({ length: columnCount }, (_, at) => (given[at] ?? []) as unknown[])
        const count = given.flat().length
        if (count > mostModules) throw new Refusal(400, 'There is no space for more modules')
        const kept = columns.map(modules => inPlace(modules.flatMap(usable(request, asker))))
        const leftOut = count - kept.flat().length
        if (leftOut === count) throw new Refusal(400, 'You are not allowed to see anything on this dashboard')
        refill(db, wantedBoard(request, asker, dashboardID, type), kept, true)
        return { success: true, leftOut }
      }),
  )
}
