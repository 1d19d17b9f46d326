import type { BoardType, DashboardModule, DashboardModuleSettings } from '../../api/dashboard/records.ts'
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

/**
 * Puts other modules in the place of all that it had. One that stays as it was keeps its number, by which another window
 * may be about to move it.
 */
export function refill(db: Database, board: Board, columns: DashboardModuleSettings[][], isArranged: boolean) {
  const former = columnsOf(db, board).flat()
  function moduleOf(settings: DashboardModuleSettings): DashboardModule {
    const at = former.findIndex(one => JSON.stringify(one.settings) === JSON.stringify(settings))
    return at < 0 ? addModule(db, board, settings) : former.splice(at, 1)[0]!
  }
  const modules = columns.map(column => column.map(moduleOf))
  for (const { ID } of former) db.run('DELETE FROM boardModules WHERE ID = ?', ID)
  writeColumns(db, board, modules, isArranged)
}
