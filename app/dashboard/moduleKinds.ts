import type { ShownType } from '@api/board/moduleTypes.ts'
import type { ConfigOf, DashboardModuleSettings, ModuleType, SettingsOf } from '@api/board/records.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { listKind } from './list/listKind.ts'
import { statisticKind } from './statistic/statisticKind.ts'

/** What somebody can choose for a module: the fields of the dialog, what they hold, and what comes of them. */
export interface ModuleOptions<Type extends ModuleType> {
  fields: FilterField[]
  texts: Texts
  config(texts: Texts): ConfigOf<Type>
  columnOptions?(texts: Texts): string[][]
}

/** What a type of module is called, and what one can choose for it. What draws it stands in moduleComponents.ts. */
export interface ModuleKind<Type extends ModuleType> {
  /** Its heading, until somebody types one. */
  heading(config: ConfigOf<Type>): string
  /** A picture for the choice, as SVG path. */
  icon(config: ConfigOf<Type>): string
  options?(settings: SettingsOf<Type>): ModuleOptions<Type>
}

/** Each type that moduleTypes.ts doesn't put off needs one. */
const kinds: { [Type in ShownType]: ModuleKind<Type> } = {
  list: listKind,
  statistics: statisticKind,
}

export const kindOf = (type: ModuleType) => kinds[type as ShownType] as unknown as ModuleKind<ModuleType>

export const headingOf = ({ moduleType, config }: DashboardModuleSettings): string =>
  config.title || kindOf(moduleType).heading(config)
