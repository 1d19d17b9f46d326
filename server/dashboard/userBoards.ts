import { defaultBoard } from '../../api/dashboard/offers.ts'
import { isShown, typeInfo } from '../../api/dashboard/moduleTypes.ts'
import type { BoardType, DashboardModule } from '../../api/dashboard/records.ts'
import type { Id } from '../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'
import { boardAccess, type BoardAccess } from './boardAccess.ts'
import { addBoard, boardByID, boardByType, boardOfModule, columnsOf, replaceModules, type Board } from './boards.ts'

/** Returns the user's dashboard with this ID. Throws if there is none, or if it belongs to another user. */
export function requireBoard(request: FastifyRequest, { userID }: BoardAccess, boardID: Id): Board {
  const board = boardByID(request.server.db, userID, Number(boardID))
  if (!board) throw new HttpError(404, 'This no longer exists.')
  return board
}

/**
 * Updates the modules of a dashboard to the user's current permissions, until the user edits it. Options that everybody
 * can choose are kept.
 */
function updateUnarranged(db: Database, { anyHotel }: BoardAccess, board: Board): Board {
  if (board.isArranged) return board
  const currentColumns = columnsOf(db, board).map(column => column.map(({ settings }) => settings))
  const settingsToKeep = currentColumns.flat().filter(({ moduleType }) => typeInfo(moduleType).isChosenByAll)
  const keptByType = new Map(settingsToKeep.map(settings => [settings.moduleType, settings]))
  const newColumns = defaultBoard(anyHotel).map(column =>
    column.map(settings => keptByType.get(settings.moduleType) ?? settings),
  )
  if (JSON.stringify(currentColumns) === JSON.stringify(newColumns)) return board
  replaceModules(db, board, newColumns, false)
  return boardByType(db, board.userID, board.boardType)!
}

/** Returns the user's dashboard with this ID, or else their dashboard of this type. Creates it if necessary. */
export function findOrCreateBoard(
  request: FastifyRequest,
  access: BoardAccess,
  boardID: Id | null | undefined,
  type: BoardType | null | undefined,
): Board {
  const { db } = request.server
  const { userID } = access
  const boardType = type ?? 'dashboard'
  const board = boardID
    ? requireBoard(request, access, boardID)
    : (boardByType(db, userID, boardType) ?? addBoard(db, userID, boardType))
  return updateUnarranged(db, access, board)
}

/** Returns the user's module with this ID, and the dashboard that contains it. */
export function requireModule(request: FastifyRequest, moduleID: Id) {
  const { db } = request.server
  const access = boardAccess(request)
  const board = boardOfModule(db, access.userID, Number(moduleID))
  const columns = board && columnsOf(db, board)
  const module = columns?.flat().find(({ ID }) => ID === Number(moduleID))
  if (!module) throw new HttpError(404, 'This no longer exists.')
  return { board: board!, columns: columns!, module, access }
}

/**
 * Returns a check for modules that the user may see. The others keep their position, in case the user gets access
 * again.
 */
export const isVisibleTo =
  ({ currentHotel }: BoardAccess) =>
  ({ settings }: DashboardModule): boolean =>
    isShown(settings, currentHotel)

export const visibleColumns = (access: BoardAccess, columns: DashboardModule[][]) =>
  columns.map(modules => modules.filter(isVisibleTo(access)))
