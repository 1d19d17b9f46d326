import type { ConfigOf, ModuleType, SettingsOf } from '@api/dashboard/records.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'

/** Options of a module: the fields of the dialog, their values, and how to convert them back to settings. */
export interface ModuleOptions<Type extends ModuleType> {
  fields: FilterField[]
  texts: FilterParams
  config(texts: FilterParams): ConfigOf<Type>
  columnOptions?(texts: FilterParams): string[][]
}

/** Name and options of a module type. Its component is in moduleComponents.ts. */
export interface ModuleKind<Type extends ModuleType> {
  /** The heading, unless the user entered one. */
  heading(config: ConfigOf<Type>): string
  /** An icon for the list of modules, as SVG path. */
  icon(config: ConfigOf<Type>): string
  options?(settings: SettingsOf<Type>): ModuleOptions<Type>
}
