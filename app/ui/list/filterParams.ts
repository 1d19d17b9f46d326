import { getDateFromText } from '@/core/time/dateTexts.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import type { FilterField, FilterParams } from './filterFields.ts'

type Fields = FilterField[]

const defaultsOf = (fields: Fields): FilterParams =>
  Object.fromEntries(fields.flatMap(({ params }) => Object.entries(params)))

/** Returns the parameters of all filters. Missing and invalid ones have their default value. */
export function parseFilterParams(fields: Fields, query: Record<string, unknown>): FilterParams {
  const filterParams: FilterParams = {}
  for (const { params, isReadable } of fields) {
    for (const [name, defaultText] of Object.entries(params)) {
      const text = query[name]
      const isValid = typeof text === 'string' && (isReadable?.(text, name) ?? true)
      filterParams[name] = isValid ? text : defaultText
    }
  }
  return filterParams
}

/**
 * Returns the parameters for the URL: those that differ from their defaults. Parameters that the list doesn't know are
 * left out.
 */
export function changedParams(fields: Fields, texts: Record<string, unknown>): FilterParams {
  const defaults = defaultsOf(fields)
  const changes: FilterParams = {}
  for (const [name, value] of Object.entries(texts)) {
    const text = String(value ?? '')
    if (Object.hasOwn(defaults, name) && text !== defaults[name]) changes[name] = text
  }
  return changes
}

/**
 * Returns the filters that currently apply. While an exclusive filter such as the search is active, all others are
 * ignored.
 */
export function activeFields(fields: Fields, texts: FilterParams): Fields {
  const hasValue = ({ params }: FilterField) => Object.keys(params).some(name => texts[name]?.trim())
  const exclusiveField = fields.find(field => field.isExclusive && hasValue(field))
  return exclusiveField ? [exclusiveField] : fields
}

/** Returns the filter parameters for a request, including defaults, but without empty ones. */
export function requestParams(texts: FilterParams): FilterParams {
  const trimmedEntries = Object.entries(texts).map(([name, text]) => [name, text.trim()])
  return Object.fromEntries(trimmedEntries.filter(([, text]) => text))
}

/** Describes each active filter in a few words. */
export const summarize = (fields: Fields, texts: FilterParams): string[] =>
  activeFields(fields, texts).flatMap(({ summary }) => summary?.(texts) || [])

/** Returns the name under which a day is saved relative to today: "timespanStart" for "periodStart". */
const savedNameOf = (name: string) => name.replace('period', 'timespan')

interface DayParam {
  name: string
  /** Formats a day for this parameter. */
  writeDay: NonNullable<FilterField['writeDay']>
}
/** Returns the parameters that contain a day. */
const dayParams = (fields: Fields): DayParam[] =>
  fields.flatMap(({ params, writeDay }) => {
    if (!writeDay) return []
    return Object.keys(params).map(name => ({ name, writeDay }))
  })

/** Converts the selected filters to the format in which they are saved. */
export function toSettings(fields: Fields, chosen: FilterParams): Record<string, unknown> {
  const filters = { ...chosen }
  const settings: Record<string, unknown> = { filters }
  for (const { name } of dayParams(fields)) {
    const day = filters[name] && getDateFromText(filters[name])
    // A period without this limit has no day to convert.
    if (!day) continue
    settings[savedNameOf(name)] = dateToDay(day) - today()
    delete filters[name]
  }
  return settings
}

/** Converts saved filters to URL parameters. */
export function fromSettings(fields: Fields, settings: Record<string, unknown>): Record<string, unknown> {
  const texts = { ...(settings.filters as Record<string, unknown> | undefined) }
  for (const { name, writeDay } of dayParams(fields)) {
    const days = settings[savedNameOf(name)]
    if (days === undefined || days === null) continue
    texts[name] = writeDay(dayToDate(today() + Number(days)))
  }
  return texts
}

/**
 * Makes the cache key of a query independent of the date, if its days are defaults or come from a saved filter set. So
 * a list that was loaded today is still available offline tomorrow.
 */
export function dateIndependentKey(fields: Fields, query: object, saved: Record<string, unknown>[]): object {
  const paramsRelativeToToday = [defaultsOf(fields), ...saved.map(settings => fromSettings(fields, settings))]
  const key: Record<string, unknown> = { ...query }
  for (const { name } of dayParams(fields)) {
    const text = key[name] as string | undefined
    const isRelative = paramsRelativeToToday.some(params => params[name] === text)
    const day = text && isRelative && getDateFromText(text)
    // For example -7 for a week ago.
    if (day) key[name] = dateToDay(day) - today()
  }
  return key
}
