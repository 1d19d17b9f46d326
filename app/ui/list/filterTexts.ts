import { getDateFromText } from '@/core/time/dateTexts.ts'
import { localDay, onDay } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import type { FilterField, Texts } from './filterFields.ts'

type Fields = FilterField[]
type Pairs = [name: string, text: string][]

const usualOf = (fields: Fields): Texts => Object.fromEntries(fields.flatMap(({ params }) => Object.entries(params)))

/** Every filter as an address has it; the usual texts stand for what is absent or can't be read. */
export const textsOf = (fields: Fields, query: Record<string, unknown>): Texts =>
  Object.fromEntries(
    fields.flatMap(({ params, isReadable }) =>
      Object.entries(params).map(([name, usual]) => {
        const given = query[name]
        return [name, typeof given === 'string' && (isReadable?.(given) ?? true) ? given : usual]
      }),
    ),
  )

/** What differs from the usual: what an address has to name. Names that the list doesn't know are left out. */
export function chosenOf(fields: Fields, texts: Record<string, unknown>): Texts {
  const usual = usualOf(fields)
  const given = Object.entries(texts).map(([name, text]): Pairs[number] => [name, String(text ?? '')])
  return Object.fromEntries(given.filter(([name, text]) => Object.hasOwn(usual, name) && text !== usual[name]))
}

/** The filters that hold now: while a list is searched by words, the others don't. */
export function holding(fields: Fields, texts: Texts): Fields {
  const alone = fields.find(({ isAlone, params }) => isAlone && Object.keys(params).some(name => texts[name]?.trim()))
  return alone ? [alone] : fields
}

/** What a request carries: the usual texts too, but nothing empty. */
export const sentOf = (texts: Texts): Texts =>
  Object.fromEntries(Object.entries(texts).flatMap(([name, text]): Pairs => (text.trim() ? [[name, text.trim()]] : [])))

/** What the list is narrowed by, each in a few words. */
export const summariesOf = (fields: Fields, texts: Texts): string[] =>
  holding(fields, texts).flatMap(({ summary }) => summary?.(texts) || [])

/** Under which name a day is saved, counted from today: "timespanStart" for "periodStart". */
const spanOf = (name: string) => name.replace('period', 'timespan')
const daysOf = (fields: Fields) =>
  fields.flatMap(({ params, writeDay }) => (writeDay ? Object.keys(params).map(name => ({ name, writeDay })) : []))

/** What is kept of chosen filters. */
export function toSettings(fields: Fields, chosen: Texts): Record<string, unknown> {
  const filters = { ...chosen }
  const settings: Record<string, unknown> = { filters }
  for (const { name } of daysOf(fields)) {
    const day = filters[name] && getDateFromText(filters[name])
    // A bound that was left open has no day to count to.
    if (!day) continue
    settings[spanOf(name)] = localDay(day) - today()
    delete filters[name]
  }
  return settings
}

/** The filters that were saved, in the form of the address. */
export function fromSettings(fields: Fields, settings: Record<string, unknown>): Record<string, unknown> {
  const texts = { ...(settings.filters as Record<string, unknown> | undefined) }
  for (const { name, writeDay } of daysOf(fields)) {
    const days = settings[spanOf(name)]
    if (days === undefined || days === null) continue
    texts[name] = writeDay(onDay(today() + Number(days)))
  }
  return texts
}

/**
 * The same on each day, where its days are the usual ones or those of a saved set: without network, tomorrow finds what
 * was read today.
 */
export function withoutToday(fields: Fields, query: object, saved: Record<string, unknown>[]): object {
  const moving = [usualOf(fields), ...saved.map(settings => fromSettings(fields, settings))]
  const lasting: Record<string, unknown> = { ...query }
  for (const { name } of daysOf(fields)) {
    const text = lasting[name] as string | undefined
    const day = text && moving.some(texts => texts[name] === text) && getDateFromText(text)
    if (day) lasting[name] = localDay(day) - today()
  }
  return lasting
}
