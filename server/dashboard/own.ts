import { defaultBoard } from '../../api/dashboard/offers.ts'
import { isShown, typeInfo } from '../../api/dashboard/moduleTypes.ts'
import type { BoardType, DashboardModule } from '../../api/dashboard/records.ts'
import type { Id } from '../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/refusal.ts'
import { boardAsker, type BoardAsker } from './asker.ts'
import { addBoard, boardByID, boardByType, boardOfModule, columnsOf, refill, type Board } from './boards.ts'

/** Her board with this number. That of somebody else is none to her. */
export function ownBoard(request: FastifyRequest, { userID }: BoardAsker, boardID: Id): Board {
  const board = boardByID(request.server.db, userID, Number(boardID))
  if (!board) throw new Refusal(404, 'This no longer exists.')
  return board
}

/** Until somebody arranges it, a board has what is open to her now, with what everybody may choose as she has it. */
function followed(db: Database, { anyHouse }: BoardAsker, board: Board): Board {
  if (board.isArranged) return board
  const present = columnsOf(db, board).map(column => column.map(({ settings }) => settings))
  const chosen = new Map(
    present.flat().flatMap(one => (typeInfo(one.moduleType).isChosenByAll ? [[one.moduleType, one]] : [])),
  )
  const wish = defaultBoard(anyHouse).map(column => column.map(one => chosen.get(one.moduleType) ?? one))
  if (JSON.stringify(present) === JSON.stringify(wish)) return board
  refill(db, board, wish, false)
  return boardByType(db, board.userID, board.boardType)!
}

/** Her board with this number, or else of this type, which everybody has. */
export function wantedBoard(
  request: FastifyRequest,
  asker: BoardAsker,
  boardID: Id | null | undefined,
  type: BoardType | null | undefined,
): Board {
  const { db } = request.server
  const { userID } = asker
  const boardType = type ?? 'dashboard'
  const board = boardID
    ? ownBoard(request, asker, boardID)
    : (boardByType(db, userID, boardType) ?? addBoard(db, userID, boardType))
  return followed(db, asker, board)
}

/** Her module with this number, wherever it stands by now. */
export function ownModule(request: FastifyRequest, moduleID: Id) {
  const { db } = request.server
  const asker = boardAsker(request)
  const board = boardOfModule(db, asker.userID, Number(moduleID))
  const columns = board && columnsOf(db, board)
  const module = columns?.flat().find(({ ID }) => ID === Number(moduleID))
  if (!module) throw new Refusal(404, 'This no longer exists.')
  return { board: board!, columns: columns!, module, asker }
}

/** What of a board is open to her now. The rest keeps its place, should she get the right again. */
export const seenBy =
  ({ house }: BoardAsker) =>
  ({ settings }: DashboardModule): boolean =>
    isShown(settings, house)

export const seenColumns = (asker: BoardAsker, columns: DashboardModule[][]) =>
  columns.map(modules => modules.filter(seenBy(asker)))
