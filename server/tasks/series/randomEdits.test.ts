import { expect, test } from 'vitest'
import type { RepeatRule } from '../../../api/time/repeats.ts'
import { localTime, toUnixTime, weekdayOf, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { createRandom } from '../../demo/random.ts'
import { ann, createCalendarTestHotel, timezone, today } from '../calendar/fixture.ts'

/** Few steps in a normal test run, and many with TRIALS. */
const { LATE_SEED = '7', TRIALS } = process.env
const [steps, timeout] = TRIALS ? [600, 900_000] : [60, 120_000]

const dateOf = (time: number): Day => localTime(time, timezone).day
const nine = (day: Day) => toUnixTime({ day, seconds: 9 * 3600 }, timezone)
const noon = (day: Day) => day * secondsPerDay + secondsPerDay / 2

/**
 * Returns what a form sends if the user hasn't changed the repeat rule. The weekday of an occurrence is selected,
 * unless it was moved.
 */
function untouched({ type, rate, dayOfWeek = [], end, planned, dayInMonth }: RepeatRule, date: Day) {
  const weekdays = planned === noon(date) ? [...dayOfWeek, weekdayOf(date)] : dayOfWeek
  return { repeatType: type, rate, dayOfWeek: [...new Set(weekdays)], repeatEndDate: end && `@${end}`, dayInMonth }
}

interface DayRow {
  dayID: number
  planned: Day
  moment: number
  title: string
  comments: number
}

test.for([
  ['task', 'tasks2', 'deadline'],
  ['appointment', 'calendar2', 'begins'],
] as const)(
  'random edits of a series: changing only the title neither moves nor deletes a %s',
  { timeout },
  async ([kind, path, moment]) => {
    const { app, call } = await createCalendarTestHotel()
    const { below, pick, once } = createRandom(Number(LATE_SEED))
    const isTask = kind === 'task'
    const log: unknown[] = []

    function save(place: object, title: string, date: Day, rule: object) {
      const start = date && nine(date)
      return call(ann, `${path}/edit`, {
        editOptions: { taskID: 0, ...(isTask && { type: 'TASK' }), ...place },
        basicData: { head: title, text: '', quorlID: 1, isPublic: 1, ...(!isTask && { calendarID: 1 }) },
        stateOptions: {},
        timeOptions: start ? { start: `@${start}`, ...(!isTask && { end: `@${start + 3600}` }), ...rule } : {},
        recipients: { user: [ann] },
      })
    }
    const rhythm = (date: Day) => ({
      ...pick([
        { repeatType: 'daily', rate: 1 + below(3) },
        { repeatType: 'weekly', rate: 1 + below(2), dayOfWeek: [...new Set([weekdayOf(date), 1 + below(7)])] },
        { repeatType: 'monthly', rate: 1 },
      ]),
      repeatEndDate: `@${noon(today + 20 + below(20))}`,
    })
    const daysOf = (taskID: number) =>
      app.db.all<DayRow>(
        `SELECT dayID, planned, ${moment} AS moment, title, (SELECT count(*) FROM commentThreads
         WHERE entryID = ${kind}Days.taskID AND commentThreads.dayID = ${kind}Days.dayID) AS comments
       FROM ${kind}Days JOIN ${kind}Versions ON ${kind}Versions.ID = versionID WHERE ${kind}Days.taskID = ? ORDER BY dayID`,
        taskID,
      )

    let taskID = 0
    for (let step = 0; step < steps; step++) {
      if (!daysOf(taskID)[2] || once(12)) {
        const date = today + below(5)
        const made = await save({}, 'Round', date, rhythm(date))
        taskID = Number(made.event.taskID)
        log.splice(0)
      }
      const before = daysOf(taskID)
      const { dayID, moment: time, title } = pick(before)
      const place = { taskID, dayID }
      const date = time && dateOf(time)
      const { event } = await call(ann, `${path}/detail`, place)
      const rule = untouched(event.repeat, date)
      const edit = pick(['word', 'word', 'own word', 'move', 'move all', 'rhythm', 'delete', 'comment', 'no date'])
      const later = { ...place, editMode: 'future' }
      const to = today + below(35)
      log.push([edit, dayID, date, rule, to])
      if (edit === 'own word') await save(place, `Own ${step}`, date, {})
      if (edit === 'move') await save(place, title, to, {})
      if (edit === 'move all') await save(later, title, to, { ...rule, dayOfWeek: [weekdayOf(to)] })
      if (edit === 'rhythm' && date) await save(later, title, date, rhythm(date))
      if (edit === 'delete') await call(ann, `${path}/delete`, { editOptions: { ...place, editMode: 'onlyMe' } })
      if (edit === 'comment') {
        const comments = isTask ? 'tasks2/comments' : 'calendar/comments'
        await call(ann, `${comments}/create`, { ...place, text: 'Seen', contentType: 'text/plain' })
      }
      if (edit === 'no date' && isTask) await save(place, title, 0, {})
      if (edit !== 'word') continue

      const entries = isTask ? 'tasks' : 'appointments'
      const toCome = app.db.get<{ title: string }>(
        `SELECT title FROM ${entries} JOIN ${kind}Versions ON ${kind}Versions.ID = versionID WHERE ${entries}.ID = ?`,
        taskID,
      )!
      const following = before.filter(day => time && day.moment > time)
      // A new title also applies to later occurrences with the same previous title or, if there are none, to all later
      // ones.
      const stoodApart = ![toCome, ...following].some(day => day.title === title)
      const word = `Round ${step}`
      expect(await save(later, word, date, rule), JSON.stringify(log)).toMatchObject({ success: true })
      const isChanged = (day: DayRow) =>
        day.dayID === dayID || (following.includes(day) && (day.title === title || stoodApart))
      const expected = before.map(day => (isChanged(day) ? { ...day, title: word } : day))
      const after = daysOf(taskID)
      // An occurrence without a deadline is sorted by its date in the series, so don't compare the titles then.
      expect(time ? after : after.map(day => ({ ...day, title: '' })), JSON.stringify(log)).toEqual(
        time ? expected : expected.map(day => ({ ...day, title: '' })),
      )
    }
  },
)
