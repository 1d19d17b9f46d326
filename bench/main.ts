/*
 * Runs the selected benchmarks in sequence against one shared hotel, and prints each returned row
 * as soon as its benchmark has ended. Because server and data are shared, changes stay for those
 * that follow: after `longWork`, for example, all users are members of hotel 1.
 */
import { availableParallelism, loadavg } from 'node:os'
import { answers } from './answers.ts'
import { atWork } from './atWork.ts'
import { board } from './board.ts'
import { calendarMonth } from './calendarMonth.ts'
import { dayOverview } from './dayOverview.ts'
import { metricExports } from './metricExports.ts'
import { openHotel } from './harness.ts'
import { hotelMetrics } from './hotelMetrics.ts'
import { longText } from './longText.ts'
import { longWork } from './longWork.ts'
import { morningReports } from './morningReports.ts'
import { newsList } from './newsList.ts'
import { peopleSearch } from './peopleSearch.ts'
import { search } from './search.ts'
import { signInPage } from './signInPage.ts'
import { start } from './start.ts'
import { taps } from './taps.ts'
import { taskScreens } from './taskScreens.ts'
import { writing } from './writing.ts'

/** The benchmarks run one after the other. Each has its own file. */
const benchmarks = [
  signInPage,
  start,
  answers,
  taskScreens,
  newsList,
  calendarMonth,
  taps,
  writing,
  search,
  peopleSearch,
  longText,
  atWork,
  longWork,
  hotelMetrics,
  metricExports,
  dayOverview,
  board,
  morningReports,
]

const names = process.argv.slice(2)
/**
 * Arguments are matched with the function names. Without arguments everything runs, and the order
 * is that of the list, not of the command line.
 */
const selectedBenchmarks = benchmarks.filter(({ name }) => !names.length || names.includes(name))
if (!selectedBenchmarks.length) {
  console.error(`Benchmarks: ${benchmarks.map(({ name }) => name).join(', ')}.`)
  process.exit(1)
}

/**
 * Read before the benchmarks start, as they cause load themselves. With 8 processors, a load above
 * 4 counts as busy.
 */
const isBusy = loadavg()[0]! > availableParallelism() / 2
/**
 * Small values with a unit keep one decimal: 3.14 becomes "3.1 ms", 42.7 becomes "43 ms", and a
 * plain count of 3 is "3".
 */
function formatValue(value: number, unit: string): string {
  const digits = unit && value < 10 ? 1 : 0
  return `${value.toFixed(digits)} ${unit}`.trimEnd()
}
const printRow = (what: string, measured: string, limit: string, result: string) =>
  console.log(what.padEnd(48), measured.padStart(9), limit.padStart(11), '', result)

printRow('', 'measured', 'wanted', '')
const hotel = await openHotel()
try {
  for (const benchmark of selectedBenchmarks) {
    for (const { what, measured, limit, unit } of await benchmark(hotel)) {
      // Compares the unrounded value, so 100.4 is printed as "100 ms" but misses a limit of 100.
      const result = measured <= limit ? 'ok' : 'NOT OK'
      printRow(what, formatValue(measured, unit), `<= ${formatValue(limit, unit)}`, result)
    }
  }
} finally {
  await hotel.close()
}
if (isBusy) console.log('\nThis machine was busy with other work, so the times may be too long.')
