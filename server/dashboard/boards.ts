import type { BoardType, DashboardModule, DashboardModuleSettings } from '../../api/dashboard/records.ts'
import type { Database } from '../core/data/database.ts'

/** A stored dashboard. The functions in this file don't check access. */
export interface Board {
  /** ID of the dashboard. The API also uses it as the ID of its only container. */
  ID: number
  userID: number
  boardType: BoardType
  /** The IDs of the modules in each column. */
  columns: number[][]
  isArranged: boolean
}

interface BoardRow extends Omit<Board, 'columns' | 'isArranged'> {
  columns: string
  isArranged: number
}

const parseRow = (row: BoardRow | undefined): Board | undefined =>
  row && { ...row, columns: JSON.parse(row.columns), isArranged: !!row.isArranged }

export const boardByType = (db: Database, userID: number, boardType: BoardType) =>
  parseRow(db.get<BoardRow>('SELECT * FROM boards WHERE userID = ? AND boardType = ?', userID, boardType))

export const boardByID = (db: Database, userID: number, boardID: number) =>
  parseRow(db.get<BoardRow>('SELECT * FROM boards WHERE userID = ? AND ID = ?', userID, boardID))

export const boardOfModule = (db: Database, userID: number, moduleID: number) =>
  parseRow(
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

/** Returns the modules of a dashboard, by column. */
export function columnsOf(db: Database, { ID, userID, columns }: Board): DashboardModule[][] {
  const rows = db.all<{ ID: number; settings: string }>('SELECT ID, settings FROM boardModules WHERE boardID = ?', ID)
  const modules = new Map<number, DashboardModule>()
  for (const { ID: moduleID, settings } of rows) {
    modules.set(moduleID, { ID: moduleID, createrID: userID, settings: JSON.parse(settings) })
  }
  return columns.map(moduleIDs => moduleIDs.map(ID => modules.get(ID)).filter(module => module !== undefined))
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
 * Replaces all modules of a dashboard. Those with the same settings keep their ID, since another window may be about to
 * move them.
 */
export function replaceModules(db: Database, board: Board, columns: DashboardModuleSettings[][], isArranged: boolean) {
  /** The previous modules that aren't on the new dashboard yet. */
  const unusedModules = new Set(columnsOf(db, board).flat())
  function reuseOrAdd(settings: DashboardModuleSettings): DashboardModule {
    const settingsText = JSON.stringify(settings)
    const sameModule = [...unusedModules].find(module => JSON.stringify(module.settings) === settingsText)
    if (!sameModule) return addModule(db, board, settings)
    unusedModules.delete(sameModule)
    return sameModule
  }
  const newColumns = columns.map(column => column.map(reuseOrAdd))
  for (const { ID } of unusedModules) db.run('DELETE FROM boardModules WHERE ID = ?', ID)
  writeColumns(db, board, newColumns, isArranged)
}
