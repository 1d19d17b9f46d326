import { hasValue, type Id } from '../common.ts'
import { typeInfo } from './moduleTypes.ts'
import type { DashboardModule, ModuleType } from './records.ts'

/** The columns that every board has. */
export const columnCount = 3
/** More modules than anybody looks at. */
export const mostModules = 50

/** What a place depends on. */
interface Placed {
  ID: number
  settings: { moduleType: ModuleType }
}

export interface Place {
  column: number
  position: number
}

const isFixedType = ({ settings }: Pick<Placed, 'settings'>) => Boolean(typeInfo(settings.moduleType).isFixed)
/** It never ends, so nothing can follow it. */
const isStream = ({ settings }: Pick<Placed, 'settings'>) => settings.moduleType === 'activityStream'

/** Modules in an order that a column can have. */
export const inPlace = <Settings extends Placed['settings']>(modules: Settings[]): Settings[] => {
  const rank = (settings: Settings) => Number(isStream({ settings })) - Number(isFixedType({ settings }))
  return modules.toSorted((a, b) => rank(a) - rank(b))
}

/** Between what is fixed at the top of a column and the stream at its end: where others may stand. */
function roomIn(column: Placed[]): { first: number; last: number } {
  const stream = column.findIndex(isStream)
  return { first: column.findLastIndex(isFixedType) + 1, last: stream < 0 ? column.length : stream }
}

/** Whether a module keeps its place, whoever looks at it. */
export const staysPut = (module: Placed) => isFixedType(module) || isStream(module)

/** The columns with a module in another place; nothing where it may not stand. */
export function moved<Module extends Placed>(columns: Module[][], moduleID: number, { column, position }: Place) {
  const module = columns.flat().find(({ ID }) => ID === moduleID)
  const left = columns.map(modules => modules.filter(({ ID }) => ID !== moduleID))
  const target = left[column]
  if (!module || !target || staysPut(module)) return undefined
  const { first, last } = roomIn(target)
  return position < first || position > last ? undefined : left.with(column, target.toSpliced(position, 0, module))
}

/** One step up or down. Past the end of a column lies the next one. */
export function stepOf(columns: Placed[][], moduleID: number, by: -1 | 1): Place | undefined {
  const column = columns.findIndex(modules => modules.some(({ ID }) => ID === moduleID))
  const at = columns[column]?.findIndex(({ ID }) => ID === moduleID) ?? -1
  if (at < 0 || staysPut(columns[column]![at]!)) return undefined
  const place = { column, position: at + by }
  if (moved(columns, moduleID, place)) return place
  const beside = columns[column + by]
  if (!beside) return undefined
  const { first, last } = roomIn(beside)
  return { column: column + by, position: by < 0 ? last : first }
}

/** The same where the columns follow one another: on to where it stands before or after another one. */
export function stepInOrder(columns: Placed[][], moduleID: number, by: -1 | 1): Place | undefined {
  const orderOf = (modules: Placed[][]) => modules.flat().findIndex(({ ID }) => ID === moduleID)
  let next = columns
  for (let place = stepOf(next, moduleID, by); place; place = stepOf(next, moduleID, by)) {
    next = moved(next, moduleID, place)!
    if (orderOf(next) !== orderOf(columns)) return place
  }
  return undefined
}

/** The columns with a new module in one of them: at its end, but for what has a place of its own. */
export function added<Module extends Placed>(columns: Module[][], module: Module, column: number): Module[][] {
  const target = columns[column]!
  const { first, last } = roomIn(target)
  const position = isFixedType(module) ? first : isStream(module) ? target.length : last
  return columns.with(column, target.toSpliced(position, 0, module))
}

/**
 * A place among the modules that somebody sees, told among all that the board has: before the same one, or at the end.
 * Another window may have made the column shorter.
 */
export function placeAmongAll<Module extends Placed>(
  columns: Module[][],
  isSeen: (module: Module) => boolean,
  moduleID: number,
  { column, position }: Place,
): Place {
  const others = columns[column]?.filter(({ ID }) => ID !== moduleID) ?? []
  const next = others.filter(isSeen)[position]
  return { column, position: next ? others.indexOf(next) : roomIn(others).last }
}

/** What somebody may do on boards where she works. */
export interface BoardRights {
  userID: Id
  edit: boolean
  /** Also what somebody else has put there. */
  editPreset: boolean
}

const isHers = ({ createrID }: DashboardModule, { userID, editPreset }: BoardRights) =>
  editPreset || String(createrID) === String(userID)

/** Whether somebody may move a module and make it higher. */
export const mayArrange = (module: DashboardModule, rights: BoardRights): boolean =>
  rights.edit &&
  !isFixedType(module) &&
  module.settings.config.protectedAgainstChanges !== 'completely' &&
  isHers(module, rights)

/** Whether she may delete it. */
export const mayDelete = (module: DashboardModule, rights: BoardRights): boolean =>
  mayArrange(module, rights) && !hasValue(module.settings.config.protectedAgainstChanges)

/** Whether she may change what it shows. */
export const mayChoose = (module: DashboardModule, rights: BoardRights): boolean =>
  mayDelete(module, rights) || Boolean(typeInfo(module.settings.moduleType).isChosenByAll)
