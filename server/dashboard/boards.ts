import type { BoardType, DashboardModule, DashboardModuleSettings } from '../../api/board/records.ts'
import type { Database } from '../core/data/database.ts'

/** The rows of boards and their modules, whoever asks. */
export interface Board {
  /** Also that of its one container. */
  ID: number
  userID: number
  boardType: BoardType
  /** The numbers of its modules. */
  columns: number[][]
  isArranged: boolean
}

interface BoardRow extends Omit<Board, 'columns' | 'isArranged'> {
  columns: string
  isArranged: number
}

const read = (row: BoardRow | undefined): Board | undefined =>
  row && { ...row, columns: JSON.parse(row.columns), isArranged: !!row.isArranged }

export const boardByType = (db: Database, userID: number, boardType: BoardType) =>
  read(db.get<BoardRow>('SELECT * FROM boards WHERE userID = ? AND boardType = ?', userID, boardType))

export const boardByID = (db: Database, userID: number, boardID: number) =>
  read(db.get<BoardRow>('SELECT * FROM boards WHERE userID = ? AND ID = ?', userID, boardID))

export const boardOfModule = (db: Database, userID: number, moduleID: number) =>
  read(
    db.get<BoardRow>(
      'SELECT * FROM boards WHERE userID = ? AND ID = (SELECT boardID FROM boardModules WHERE ID = ?)',
      userID,
      moduleID,
    ),
  )

export function addBoard(db: Database, userID: number, boardType: BoardType): Board {
  db.insert('boards', { userID, boardType })
  return boardByType(db, userID, boardType)!
}

/** The modules of a board in their places. */
export function columnsOf(db: Database, { ID, userID, columns }: Board): DashboardModule[][] {
  const rows = db.all<{ ID: number; settings: string }>('SELECT ID, settings FROM boardModules WHERE boardID = ?', ID)
  const modules = new Map(
    rows.map(({ ID, settings }): [number, DashboardModule] => [
      ID,
      { ID, createrID: userID, settings: JSON.parse(settings) },
    ]),
  )
  return columns.map(IDs => IDs.flatMap(moduleID => modules.get(moduleID) ?? []))
}

export const addModule = (db: Database, board: Board, settings: DashboardModuleSettings): DashboardModule => ({
  ID: db.insert('boardModules', { boardID: board.ID, settings: JSON.stringify(settings) }),
  createrID: board.userID,
  settings,
})

export const writeSettings = (db: Database, moduleID: number, settings: DashboardModuleSettings) =>
  db.update('boardModules', moduleID, { settings: JSON.stringify(settings) })

export const writeColumns = (db: Database, board: Board, columns: DashboardModule[][], isArranged = true) =>
  db.update('boards', board.ID, {
    columns: JSON.stringify(columns.map(modules => modules.map(({ ID }) => ID))),
    isArranged: Number(isArranged),
  })

/** Puts other modules in the place of all that it had. */
export function refill(db: Database, board: Board, columns: DashboardModuleSettings[][], isArranged: boolean) {
  db.run('DELETE FROM boardModules WHERE boardID = ?', board.ID)
  const modules = columns.map(column => column.map(settings => addModule(db, board, settings)))
  writeColumns(db, board, modules, isArranged)
}
