import { expect, test } from 'vitest'
import type { Series } from '../../../api/time/repeats.ts'
import { parseDay } from '../../core/time/localTime.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { dayIDOf } from './dayIDs.ts'
import { planEdit, type Occurrence, type SeriesPlan, type StoredSeries } from './planSeries.ts'

/** All dates in these tests are numbers of days after this Monday. */
const monday = parseDay('2027-01-04')!
const weekly = { type: 'weekly', rate: 1, dayOfWeek: [1], firstDay: monday, lastDay: null } satisfies Series

/** Occurrences that differ from the others, by their date in the series. Deleted ones are null. */
type Exceptions = Record<number, Partial<Occurrence> | null>

/** A series on Mondays, whose occurrences are stored up to day 35. */
function createSeries(exceptions: Exceptions): StoredSeries {
  const occurrences = [0, 7, 14, 21, 28, 35].flatMap((day): Occurrence[] => {
    const exception = exceptions[day]
    if (exception === null) return []
    const date = monday + (exception?.date ?? day)
    const common = { eventID: day, dayID: dayIDOf(monday + day), planned: monday + day, moment: date * secondsPerDay }
    return [{ ...common, versionID: 1, isOpen: 1, isFixed: 0, ...exception, date }]
  })
  return {
    isTemplate: 0,
    rules: [weekly],
    nextDay: monday + 42,
    versionID: 1,
    occurrences: occurrences.sort((a, b) => a.moment - b.moment),
    today: monday,
    horizon: today => today + 35,
    maxPastDays: 35,
  }
}

/** Edits the occurrence on day 7 with all later ones. */
function edit(series: StoredSeries, { firstDay = 7, lastDay = null, ...rule }: Partial<Series>) {
  const edited = series.occurrences.find(({ eventID }) => eventID === 7)!
  const end = lastDay && monday + lastDay
  return planEdit(series, edited, { ...weekly, ...rule, firstDay: monday + firstDay, lastDay: end })
}

/** Lists what happens to the later occurrences, such as "14, 21→22, -28, +31". */
function summarize({ changed, deleted, added }: SeriesPlan): string {
  const steps = [
    ...changed.map(({ occurrence, date }) => [...new Set([occurrence.date, date])].map(day => day - monday).join('→')),
    ...deleted.map(({ date }) => `-${date - monday}`),
    ...added.map(({ planned }) => `+${planned - monday}`),
  ]
  return steps.sort((a, b) => Math.abs(parseInt(a)) - Math.abs(parseInt(b))).join(', ')
}

const onTuesday = { firstDay: 8, dayOfWeek: [2] }

test.for<[title: string, Exceptions, Partial<Series>, expected: string]>([
  ['changing only the title moves none', {}, {}, '14, 21, 28, 35'],
  ['moving one by a day moves all', {}, onTuesday, '14→15, 21→22, 28→29, 35→36'],
  ['moving one by two weeks replaces the one on that date', {}, { firstDay: 21 }, '14, -21, 28, 35'],
  ['a longer interval deletes those without a date', {}, { rate: 2 }, '-14, 21, -28, 35'],
  ['another weekday adds some', {}, { dayOfWeek: [1, 4] }, '+10, 14, +17, 21, +24, 28, +31, 35'],
  ['an earlier end deletes those after it', {}, { lastDay: 21 }, '14, 21, -28, -35'],
  ['ending the repetition deletes all', {}, { type: 'noRepeat' }, '-14, -21, -28, -35'],
  ['a fixed one is not deleted', { 14: { isFixed: 1 } }, { rate: 2 }, '14, 21, -28, 35'],
  ['a fixed one is not moved', { 14: { isFixed: 1 } }, onTuesday, '14, 21→22, 28→29, 35→36'],
  ['a done one does not change, and gets no substitute', { 14: { isOpen: 0 } }, onTuesday, '21→22, 28→29, 35→36'],
  ['a deleted one does not come back', { 14: null }, onTuesday, '21→22, 28→29, 35→36'],
  ['one that was moved alone stays there', { 14: { date: 16 } }, {}, '16, 21, 28, 35'],
  ['one that was moved alone returns if all move', { 14: { date: 17 } }, onTuesday, '17→15, 21→22, 28→29, 35→36'],
  ['one that was moved alone makes way', { 14: { date: 21 }, 21: null }, { firstDay: 21 }, '21→14, 28, 35'],
  ['if the edited one was moved alone before, all stay', { 7: { date: 9 } }, { firstDay: 9 }, '14, 21, 28, 35'],
])('later occurrences: %s', ([, exceptions, change, expected]) => {
  expect(summarize(edit(createSeries(exceptions), change))).toBe(expected)
})

const [spring, alone] = [{ versionID: 2 }, { versionID: 3 }]
const done = { ...spring, isOpen: 0 } as const
const twiceAWeek = { dayOfWeek: [1, 4] }
const everyFiveDays = { type: 'daily', rate: 5 } as const

/** `expected` lists whose content each new occurrence gets: that of the occurrence on this day, or of the series. */
test.for<[title: string, Exceptions, Partial<Series>, expected: string]>([
  ['later ones differ', { 14: spring, 21: spring, 28: spring, 35: spring }, twiceAWeek, '7 series series series'],
  ['only the last one differs', { 35: spring }, twiceAWeek, '7 14 21 28'],
  ['one was edited alone', { 21: alone, 28: spring, 35: spring }, twiceAWeek, '7 14 14 series'],
  ['the edited one had been edited alone', { 7: alone, 28: spring, 35: spring }, twiceAWeek, '14 14 21 series'],
  ['later ones are done', { 21: done, 28: done, 35: done }, twiceAWeek, '7 14 series series'],
  ['the others are deleted', { 21: spring, 28: spring, 35: spring }, everyFiveDays, '7 14 series series series'],
])('new occurrences get the content that applied on their date: %s', ([, exceptions, change, expected]) => {
  const { added } = edit({ ...createSeries(exceptions), ...spring }, change)
  expect(added.map(({ model }) => model?.eventID ?? 'series').join(' ')).toBe(expected)
})
