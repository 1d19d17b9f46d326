import { getDateFromText, getDateText, getToday } from '@/core/dateTexts.ts'
import { dateDiffInDays } from '@/core/dates.ts'

/** By the filter that holds a day: under which name it is saved, counted from today, so that it moves with the days. */
const spans = { periodStart: 'timespanStart', periodEnd: 'timespanEnd' } as const

type Texts = Record<string, unknown>

/** What is kept of chosen filters. A single entry is no filter. */
export function toSettings(chosen: Texts): Texts {
  const filters = { ...chosen }
  delete filters.taskID
  delete filters.dayID
  const settings: Texts = { filters }
  for (const [name, span] of Object.entries(spans)) {
    const day = typeof filters[name] === 'string' && getDateFromText(filters[name])
    if (day) settings[span] = dateDiffInDays(getToday(), day)
    delete filters[name]
  }
  return settings
}

/** The filters that were saved, in the form of the address. */
export function fromSettings(settings: Texts): Texts {
  const texts = { ...(settings.filters as Texts | undefined) }
  for (const [name, span] of Object.entries(spans)) {
    if (settings[span] === undefined || settings[span] === null) continue
    const day = getToday()
    day.setDate(day.getDate() + Number(settings[span]))
    texts[name] = getDateText(day, '', true)
  }
  return texts
}
