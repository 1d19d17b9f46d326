import type { ConfigOf, ModuleType, SettingsOf } from '@api/dashboard/records.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'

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
