import { liveCatalog, type Section } from './catalog.ts'

/** Values by the placeholder that they replace, or the one value for "@{}@". */
export type Replacements = Record<string, string | number> | string | number

function applyReplaces(text: string, replacements?: Replacements): string {
  if (replacements === undefined || replacements === null) return text
  const values = typeof replacements === 'object' ? replacements : { '@{}@': replacements }
  // Longest first, so that "%count" doesn't eat the beginning of "%counted"; in one pass, since a value may look like a placeholder.
  const names = Object.keys(values).sort((a, b) => b.length - a.length)
  if (!names.length) return text
  const pattern = new RegExp(names.map(name => name.replace(/[^\w\s%]/g, '\\$&')).join('|'), 'g')
  return text.replace(pattern, name => String(values[name]))
}

function t(key: string, section: Section, replacements?: Replacements): string {
  return tn(key, '', null, section, replacements)
}

/** The text for a count: `key` is the English text for one, `pluralKey` for any other number. */
function tn(
  key: string,
  pluralKey: string,
  count: number | null,
  section: Section,
  replacements?: Replacements,
): string {
  const catalog = liveCatalog.value
  const entryKey = `${key}-|-${pluralKey}`
  const entry = catalog.sections[section]?.[entryKey] ?? catalog.custom[entryKey]
  if (count === null) return applyReplaces(typeof entry === 'string' ? entry : key, replacements)
  const form = catalog.pluralCat(count)
  const text = Array.isArray(entry) ? entry[form] : undefined
  return applyReplaces(text ?? (form === 0 ? key : pluralKey), replacements)
}

/** Every visible text: looked up by its English source text in the catalog in force. */
export const lang = {
  t,
  tn,
  applyReplaces,
  monthList: () => liveCatalog.value.DATETIME_FORMATS.MONTH,
  monthListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTMONTH,
  weekDayList: () => liveCatalog.value.DATETIME_FORMATS.DAY,
  weekDayListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTDAY,
  month: (index: number) => liveCatalog.value.DATETIME_FORMATS.MONTH[index],
  /** Sunday is 0. */
  day: (index: number) => liveCatalog.value.DATETIME_FORMATS.DAY[index],
  dayShort: (index: number) => liveCatalog.value.DATETIME_FORMATS.SHORTDAY[index],
}
