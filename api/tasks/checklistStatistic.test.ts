import { expect, test } from 'vitest'
import { lookUpIn } from '../texts/catalog.ts'
import { averageOf, groupLabel, cellColorsOf, otherCounts, type Grouping } from './checklistStatistic.ts'

const lang = lookUpIn(() => ({ sections: {}, custom: {}, pluralCat: count => (count === 1 ? 0 : 1) }))
const words = { day: (day: number) => `day ${day}`, month: (index: number) => ['January', 'February'][index]! }

test.each([
  [0, 20, '#8e0000', '#fff'],
  [5, 20, '#ea7f24', undefined],
  [7, 20, '#f1a833', undefined],
  [19, 20, '#30846f', '#fff'],
  [25, 20, '#30846f', '#fff'],
  [0, 0, undefined, undefined],
])('%i of %i done has the colour %s', (done, count, backgroundColor, color) => {
  expect(cellColorsOf(done, count)).toEqual({ ...(backgroundColor && { backgroundColor }), ...(color && { color }) })
})

test.each<[string, Grouping, string]>([
  ['1970-01-03', 'daily', 'day 2'],
  ['12-2024', 'weekly', 'Week 12 2024'],
  ['2-2024', 'monthly', 'February 2024'],
  ['quarter-3-2024', 'quarterly', '3rd quarter 2024'],
  ['2024', 'annual', '2024'],
])('label of %s (%s) is "%s"', (dateGroup, grouping, label) => {
  expect(groupLabel(dateGroup, grouping, lang, words)).toBe(label)
})

const row = (questCount: number, done: number, skipped = 0, problem = 0) => ({
  questCount,
  states: { done, skipped, problem, process: 0 },
})

test('the average is weighted by number of checkpoints, and can include skipped ones and problems', () => {
  const rows = [row(10, 8, 2), row(90, 0, 0, 45)]
  expect(averageOf(rows, {})?.percent).toBe(8)
  expect(averageOf(rows, { countSkippedAsDone: true })?.percent).toBe(10)
  expect(averageOf(rows, { countSkippedAsDone: true, countProblemAsDone: true })?.percent).toBe(55)
  expect(averageOf(rows.slice(0, 1), { countSkippedAsDone: true })).toMatchObject({ percent: 100 })
  expect(averageOf([row(0, 0)], {})).toBeUndefined()
})

test('problems are listed first', () => {
  expect(otherCounts(row(5, 0, 2, 1), lang).map(({ text }) => text)).toEqual(['1 problem', '2 skipped'])
})
