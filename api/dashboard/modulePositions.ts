import { hasValue, type Id } from '../common.ts'
import { typeInfo } from './moduleTypes.ts'
import type { DashboardModule, ModuleType } from './records.ts'

/** Number of columns of each dashboard. */
export const columnCount = 3
export const maxModules = 50

/** The fields of a module that determine where it may be. */
interface PlacedModule {
  ID: number
  settings: { moduleType: ModuleType }
}

export interface ModulePosition {
  column: number
  position: number
}

const isFixedType = ({ settings }: Pick<PlacedModule, 'settings'>) => Boolean(typeInfo(settings.moduleType).isFixed)
/** The activity stream loads more and more entries, so nothing can be below it. */
const isStream = ({ settings }: Pick<PlacedModule, 'settings'>) => settings.moduleType === 'activityStream'

/** Sorts the modules of a column: fixed ones first, the activity stream last. */
export const inColumnOrder = <Settings extends PlacedModule['settings']>(modules: Settings[]): Settings[] => {
  const rank = (settings: Settings) => Number(isStream({ settings })) - Number(isFixedType({ settings }))
  return modules.toSorted((a, b) => rank(a) - rank(b))
}

/** Returns the range of positions for movable modules: below the fixed ones, and above the activity stream. */
function movableRange(column: PlacedModule[]): { first: number; last: number } {
  const lastFixed = column.findLastIndex(isFixedType)
  const stream = column.findIndex(isStream)
  return { first: lastFixed + 1, last: stream < 0 ? column.length : stream }
}

/** Whether the module can't be moved by anybody. */
export const isImmovable = (module: PlacedModule) => isFixedType(module) || isStream(module)

/** Returns the columns after moving a module, or undefined if it isn't allowed at that position. */
export function withMovedModule<Module extends PlacedModule>(
  columns: Module[][],
  moduleID: number,
  { column, position }: ModulePosition,
) {
  const module = columns.flat().find(({ ID }) => ID === moduleID)
  const remainingColumns = columns.map(modules => modules.filter(({ ID }) => ID !== moduleID))
  const targetColumn = remainingColumns[column]
  if (!module || !targetColumn || isImmovable(module)) return undefined
  const { first, last } = movableRange(targetColumn)
  if (position < first || position > last) return undefined
  return remainingColumns.with(column, targetColumn.toSpliced(position, 0, module))
}

/**
 * Returns the position of a dashboard module after one step up (-1) or down (1). At the end of a column, it moves to the
 * next column.
 */
export function nextPosition(columns: PlacedModule[][], moduleID: number, step: -1 | 1): ModulePosition | undefined {
  const column = columns.findIndex(modules => modules.some(({ ID }) => ID === moduleID))
  const position = columns[column]?.findIndex(({ ID }) => ID === moduleID) ?? -1
  if (position < 0 || isImmovable(columns[column]![position]!)) return undefined

  const positionInColumn = { column, position: position + step }
  if (withMovedModule(columns, moduleID, positionInColumn)) return positionInColumn

  const nextColumn = columns[column + step]
  if (!nextColumn) return undefined
  const { first, last } = movableRange(nextColumn)
  return { column: column + step, position: step < 0 ? last : first }
}

/**
 * Like `nextPosition()`, for narrow screens that show the columns below each other: skips steps that don't change the
 * visible order.
 */
export function nextVisiblePosition(
  columns: PlacedModule[][],
  moduleID: number,
  step: -1 | 1,
): ModulePosition | undefined {
  const visibleIndexIn = (board: PlacedModule[][]) => board.flat().findIndex(({ ID }) => ID === moduleID)
  let movedColumns = columns
  let target = nextPosition(movedColumns, moduleID, step)
  while (target) {
    movedColumns = withMovedModule(movedColumns, moduleID, target)!
    if (visibleIndexIn(movedColumns) !== visibleIndexIn(columns)) return target
    target = nextPosition(movedColumns, moduleID, step)
  }
  return undefined
}

/** Returns the dashboard's columns with a new module at the end of `column`, or at the fixed position of its type. */
export function withNewModule<Module extends PlacedModule>(
  columns: Module[][],
  module: Module,
  column: number,
): Module[][] {
  const targetColumn = columns[column]!
  const position = positionOfNewModule(targetColumn, module)
  return columns.with(column, targetColumn.toSpliced(position, 0, module))
}

function positionOfNewModule(column: PlacedModule[], module: PlacedModule): number {
  const { first, last } = movableRange(column)
  if (isFixedType(module)) return first
  return isStream(module) ? column.length : last
}

/**
 * Converts a position among the modules that the user sees to one among all modules of the dashboard: before the same
 * module, or at the end. The column may have become shorter in another window.
 */
export function positionAmongAll<Module extends PlacedModule>(
  columns: Module[][],
  isSeen: (module: Module) => boolean,
  moduleID: number,
  { column, position }: ModulePosition,
): ModulePosition {
  const otherModules = columns[column]?.filter(({ ID }) => ID !== moduleID) ?? []
  const nextModule = otherModules.filter(isSeen)[position]
  return { column, position: nextModule ? otherModules.indexOf(nextModule) : movableRange(otherModules).last }
}

/** The user's rights for dashboards in their hotel. */
export interface BoardRights {
  userID: Id
  edit: boolean
  /** Whether the user may also change modules that somebody else added. */
  editPreset: boolean
}

const canChange = ({ createrID }: DashboardModule, { userID, editPreset }: BoardRights) =>
  editPreset || String(createrID) === String(userID)

/** Whether the user may move and resize a module. */
export const mayArrange = (module: DashboardModule, rights: BoardRights): boolean =>
  rights.edit &&
  !isFixedType(module) &&
  module.settings.config.protectedAgainstChanges !== 'completely' &&
  canChange(module, rights)

/** Whether the user may delete a module. */
export const mayDelete = (module: DashboardModule, rights: BoardRights): boolean =>
  mayArrange(module, rights) && !hasValue(module.settings.config.protectedAgainstChanges)

/** Whether the user may change what a module shows. */
export const mayChoose = (module: DashboardModule, rights: BoardRights): boolean =>
  mayDelete(module, rights) || Boolean(typeInfo(module.settings.moduleType).isChosenByAll)
