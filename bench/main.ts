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

const wanted = process.argv.slice(2)
const topics = benchmarks.filter(({ name }) => !wanted.length || wanted.includes(name))
if (!topics.length) {
  console.error(`Benchmarks: ${benchmarks.map(({ name }) => name).join(', ')}.`)
  process.exit(1)
}

const isBusy = loadavg()[0]! > availableParallelism() / 2
const amount = (value: number, unit: string) => `${value.toFixed(unit && value < 10 ? 1 : 0)} ${unit}`.trimEnd()
const print = (...[what, measured, wanted, ok]: [string, string, string, string]) =>
  console.log(what.padEnd(48), measured.padStart(9), wanted.padStart(11), '', ok)

print('', 'measured', 'wanted', '')
const hotel = await openHotel()
try {
  for (const topic of topics)
    for (const { what, measured, limit, unit } of await topic(hotel))
      print(what, amount(measured, unit), `<= ${amount(limit, unit)}`, measured <= limit ? 'ok' : 'NOT OK')
} finally {
  await hotel.close()
}
if (isBusy) console.log('\nThis machine was busy with other work, so the times may be too long.')
