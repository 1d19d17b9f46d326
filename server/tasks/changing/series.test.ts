import { afterEach, expect, test, vi } from 'vitest'
import type { RepeatDay, TaskEditRequest } from '../../../api/tasks/taskEditing.ts'
import type { RepeatRef, TaskEvent } from '../../../api/tasks/tasks.ts'
import { dateOf, dayOf, localTime, toUnixTime } from '../../core/time/localTime.ts'
import { ann, ben, dora, openTaskHotel, type Changes } from '../fixture.ts'
import { addDueOccurrences } from '../series/addOccurrences.ts'
import { updateAfterGroupChanges } from './groupChanges.ts'
import { taskSeriesKind } from './series.ts'

afterEach(() => void vi.useRealTimers())

type Rule = Partial<TaskEditRequest['timeOptions']>
const weekly: Rule = { repeatType: 'weekly' }

/** Creates a hotel in a time zone, with a clock that the test controls. Times are local, such as "2027-01-04 09:00". */
async function createHotelOn(today: string, timezone = 'Europe/Berlin') {
  const at = (text: string): number => {
    const [year, month, dayOfMonth, hours = 9, minutes = 0] = text.split(/[- :]/).map(Number) as [
      number,
      number,
      number,
    ]
    return toUnixTime({ day: dayOf({ year, month, dayOfMonth }), seconds: hours * 3600 + minutes * 60 }, timezone)
  }
  const written = (time: number) => {
    const { day, seconds } = localTime(time, timezone)
    const date = Object.values(dateOf(day)).map(part => String(part).padStart(2, '0'))
    const clock = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60].map(part => String(part).padStart(2, '0'))
    return `${date.join('-')} ${clock.join(':')}`
  }
  vi.useFakeTimers({ toFake: ['Date'], now: at(today) * 1000 })
  const hotel = await openTaskHotel()
  hotel.app.db.run('UPDATE quorls SET timezone = ?', timezone)

  const days = async ({ taskID }: Pick<TaskEvent, 'taskID'>) => {
    const rows = hotel.app.db.all<RepeatRef>(
      'SELECT * FROM taskDays WHERE taskID = ? ORDER BY deadline',
      Number(taskID),
    )
    return rows.map(({ dayID, deadline }) => ({ taskID, dayID, deadline, due: written(deadline) }))
  }
  const dayOn = async (task: Pick<TaskEvent, 'taskID'>, date: string) =>
    (await days(task)).find(occurrence => occurrence.due.startsWith(date))!
  return {
    ...hotel,
    at,
    dayOn,
    dates: async (task: TaskEvent) => (await days(task)).map(occurrence => occurrence.due.slice(5, 10)),
    times: async (task: TaskEvent) => (await days(task)).map(occurrence => occurrence.due.slice(5)),
    begin: (start: string, rule: Rule, more: Changes = {}) =>
      hotel.create('Round', { timeOptions: { start: `@${at(start)}`, ...rule }, ...more }),
    /** Edits one occurrence. Without `start`, it isn't moved. */
    async change(task: TaskEvent, date: string, editMode: 'onlyMe' | 'future', rule: Rule, start = date) {
      const { taskID, dayID } = await dayOn(task, date)
      return hotel.edit(ann, 'Changed', {
        editOptions: { taskID, dayID, editMode, type: task.type },
        timeOptions: { start: `@${at(start)}`, ...rule },
      })
    },
    goTo(date: string) {
      vi.setSystemTime(at(date) * 1000)
      addDueOccurrences(hotel.app.db, taskSeriesKind)
    },
  }
}

test('a series that fails does not block the next occurrences of others', async () => {
  const { app, begin, dates, goTo } = await createHotelOn('2027-01-04')
  const [broken, sound] = [await begin('2027-01-04', weekly), await begin('2027-01-04', weekly)]
  const known = await dates(sound)
  app.db.run(
    `CREATE TRIGGER broken BEFORE INSERT ON taskDays WHEN NEW.taskID = ${broken.taskID} BEGIN SELECT RAISE(ABORT, ''); END`,
  )
  goTo('2027-02-01')
  expect((await dates(sound)).length).toBeGreaterThan(known.length)
})

test.for([
  ['Europe/Berlin', '2027-03-15', ['03-15', '03-22', '03-29', '04-05', '04-12', '04-19']],
  ['Europe/Berlin', '2027-10-18', ['10-18', '10-25', '11-01', '11-08', '11-15', '11-22']],
  ['America/New_York', '2027-03-01', ['03-01', '03-08', '03-15', '03-22', '03-29', '04-05']],
  ['Pacific/Auckland', '2027-03-22', ['03-22', '03-29', '04-05', '04-12', '04-19', '04-26']],
  ['Pacific/Auckland', '2027-09-13', ['09-13', '09-20', '09-27', '10-04', '10-11', '10-18']],
] as const)(
  'occurrences keep their local time when daylight saving changes in %s (%s)',
  async ([timezone, first, expected]) => {
    for (const clock of ['00:10', '23:50']) {
      const { begin, times } = await createHotelOn(first, timezone)
      const task = await begin(`${first} ${clock}`, weekly)
      expect((await times(task)).slice(0, 5)).toEqual(expected.slice(0, 5).map(date => `${date} ${clock}`))
    }
  },
)

test('new occurrences do not get the time of one in the hour that daylight saving time skips', async () => {
  const { begin, change, times } = await createHotelOn('2027-03-20')
  const task = await begin('2027-03-21 02:30', weekly)
  await change(task, '2027-03-21', 'future', { ...weekly, dayOfWeek: [3, 7] }, '2027-03-21 02:30')
  expect((await times(task)).slice(1, 4)).toEqual(['03-24 02:30', '03-28 03:30', '03-31 02:30'])
})

test('a series includes its last day, which is the same date in every time zone', async () => {
  for (const timezone of ['Pacific/Honolulu', 'Europe/Berlin', 'Pacific/Auckland']) {
    const { begin, dates, at } = await createHotelOn('2027-01-04', timezone)
    const task = await begin('2027-01-04', { repeatType: 'daily', repeatEndDate: `@${at('2027-01-06 12:00')}` })
    expect(await dates(task)).toEqual(['01-04', '01-05', '01-06'])
    expect(new Date(task.repeat!.end! * 1000).toISOString()).toBe('2027-01-06T12:00:00.000Z')
  }
})

test.for<[string, Rule, meant: number, string, string[]]>([
  ['the 31st', { repeatType: 'monthly' }, 31, '2027-01-31', ['01-31', '02-28', '03-31', '04-30', '05-31']],
  ['the fifth Friday', { repeatType: 'monthCount' }, 29, '2027-01-29', ['01-29', '02-26', '03-26', '04-30', '05-28']],
])('editing an occurrence in a short month does not move %s', async ([, rule, meant, first, expected]) => {
  const { begin, change, detail, dayOn, dates, goTo } = await createHotelOn(first)
  const task = await begin(first, rule)
  const february = `2027-${expected[1]}`
  const { dayInMonth } = (await detail(ann, await dayOn(task, february))).repeat!
  expect(dayInMonth).toBe(meant)
  await change(task, february, 'future', { ...rule, dayInMonth })
  for (const month of ['03', '04', '05']) goTo(`2027-${month}-01`)
  expect(await dates(task)).toEqual(expected)
})

test('editing an occurrence that kept its old date does not move later ones to that day of the month', async () => {
  const { act, begin, change, dates, dayOn, detail } = await createHotelOn('2027-01-02')
  const task = await begin('2027-01-02', weekly)
  await act(ben, await dayOn(task, '2027-01-16'), 'process')
  await change(task, '2027-01-02', 'future', { repeatType: 'monthly' }, '2027-01-31')
  const left = await dates(task)
  const { dayInMonth } = (await detail(ann, await dayOn(task, '2027-01-16'))).repeat!
  await change(task, '2027-01-16', 'future', { repeatType: 'monthly', dayInMonth })
  expect(await dates(task)).toEqual(left)
})

test('a monthly series on the 30th can be changed to the last day of the month', async () => {
  const { act, begin, change, dates, dayOn, goTo } = await createHotelOn('2027-04-30')
  const task = await begin('2027-04-30', { repeatType: 'monthly' })
  await act(ben, await dayOn(task, '2027-05-30'), 'process')
  goTo('2027-05-27')
  await change(task, '2027-04-30', 'future', { repeatType: 'monthly', dayInMonth: 31 })
  goTo('2027-07-01')
  expect(await dates(task)).toEqual(['04-30', '05-30', '06-30', '07-31'])
})

test('an occurrence cannot be moved to the date of another one, even if that is not stored yet', async () => {
  const { begin, change, dates } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  const collision = { errors: ['DAYID_COLLISION'] }
  expect(await change(task, '2027-01-11', 'onlyMe', weekly, '2027-01-13')).toMatchObject({ success: true })
  expect(await change(task, '2027-01-18', 'onlyMe', weekly, '2027-01-13')).toMatchObject(collision)
  // The series also takes place on this date, but the occurrence isn't stored yet.
  expect(await change(task, '2027-01-18', 'onlyMe', weekly, '2027-03-01')).toMatchObject(collision)
  expect(await change(task, '2027-01-18', 'future', weekly, '2027-01-04')).toMatchObject(collision)
  expect(await dates(task)).toEqual(['01-04', '01-13', '01-18', '01-25', '02-01', '02-08'])
})

test.for([
  ['an open one makes way', undefined, { success: true }],
  ['one in progress blocks it', 'process', { errors: ['DAYID_COLLISION'] }],
  ['a completed one blocks it', 'do', { errors: ['DAYID_COLLISION'] }],
] as const)('moving all later occurrences to the date of another one: %s', async ([, action, expected]) => {
  const { act, begin, change, dayOn } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  if (action) await act(ben, await dayOn(task, '2027-01-18'), action)
  expect(await change(task, '2027-01-11', 'future', weekly, '2027-01-18')).toMatchObject(expected)
})

test.for<[string, string, Rule, string, string[]]>([
  ['to a later date', '2027-01-11', { ...weekly, dayOfWeek: [3] }, '2027-01-20', ['01-04', '01-20', '01-27', '02-03']],
  [
    'to an earlier date, and the old one is kept',
    '2027-01-15',
    { ...weekly, dayOfWeek: [3, 5] },
    '2027-01-13',
    ['01-04', '01-08', '01-11', '01-13', '01-15', '01-20', '01-22', '01-27', '01-29', '02-03', '02-05'],
  ],
  ['to once a month', '2027-01-11', { repeatType: 'monthly' }, '2027-01-11', ['01-04', '01-08', '01-11']],
  ['to no repetition', '2027-01-11', { repeatType: 'noRepeat' }, '2027-01-11', ['01-04', '01-08', '01-11']],
])('all later occurrences change %s', async ([, date, rule, start, expected]) => {
  const { begin, change, dates } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', { ...weekly, dayOfWeek: date === '2027-01-11' && start > date ? [1] : [1, 5] })
  await change(task, date, 'future', rule, start)
  expect((await dates(task)).filter(date => date < '02-08')).toEqual(expected)
})

test('editing a series keeps started occurrences, and does not restore deleted or completed ones', async () => {
  const { app, begin, change, dates, dayOn, detail, act, call, goTo } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  await act(ben, await dayOn(task, '2027-01-25'), 'process')
  await act(ben, await dayOn(task, '2027-02-01'), 'do')
  const { taskID, dayID } = await dayOn(task, '2027-01-18')
  await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID, editMode: 'onlyMe' } })
  await change(task, '2027-01-11', 'future', weekly)
  expect(await dates(task)).toEqual(['01-04', '01-11', '01-25', '02-01', '02-08'])
  await change(task, '2027-01-11', 'future', { ...weekly, dayOfWeek: [2] }, '2027-01-12')
  expect(await dates(task)).toEqual(['01-04', '01-12', '01-25', '02-01', '02-09'])

  const last = await dayOn(task, '2027-02-09')
  await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID: last.dayID, editMode: 'future' } })
  goTo('2027-03-01')
  expect(await dates(task)).toEqual(['01-04', '01-12', '01-25', '02-01'])

  const second = await dayOn(task, '2027-01-12')
  const staying = (await detail(ann, second)).repeats!.filter(occurrence => occurrence.staysAlone)
  expect(staying.map(occurrence => occurrence.dayID)).toEqual([20270125, 20270201])
  await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID: second.dayID, editMode: 'future' } })
  expect(await dates(task)).toEqual(['01-04', '01-25', '02-01'])
  // Only the first deletion cancelled all later occurrences.
  const actions = app.db.all("SELECT action FROM notifications WHERE kind = 'gone' AND action != 'callOff' ORDER BY ID")
  expect(actions).toEqual([{ action: 'callOffAll' }])
})

test('new occurrences get the edited content, not that of an occurrence that was completed early', async () => {
  const { act, begin, change, dayOn, detail } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  await act(ben, await dayOn(task, '2027-01-18'), 'do')
  await change(task, '2027-01-11', 'future', { ...weekly, dayOfWeek: [1, 4] })
  expect((await detail(ann, await dayOn(task, '2027-01-21'))).title).toBe('Changed')
})

test('a deleted occurrence does not come back after its series was moved beyond the stored ones', async () => {
  const { begin, call, change, dates, dayOn, goTo } = await createHotelOn('2027-01-12')
  const task = await begin('2027-01-15', { repeatType: 'monthly' })
  await change(task, '2027-01-15', 'future', { repeatType: 'monthly' }, '2027-01-30')
  const { taskID, dayID } = await dayOn(task, '2027-02-28')
  await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID, editMode: 'onlyMe' } })
  goTo('2027-02-01')
  expect(await dates(task)).toEqual(['01-30'])
})

test.for(['delete', 'do', 'process'] as const)(
  'a deleted, done or started occurrence does not replace the one of the next month (%s)',
  async deed => {
    const { act, begin, call, change, dates, dayOn, goTo } = await createHotelOn('2027-01-12')
    const task = await begin('2027-01-15', { repeatType: 'monthly' })
    const { taskID, dayID } = await dayOn(task, '2027-02-15')
    if (deed === 'delete') await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID, editMode: 'onlyMe' } })
    else await act(ben, { taskID, dayID }, deed)
    await change(task, '2027-01-15', 'future', { repeatType: 'monthly' }, '2027-02-10')
    goTo('2027-03-01')
    expect((await dates(task)).filter(date => date !== '02-15')).toEqual(['02-10', '03-10'])
  },
)

test('editing a started occurrence that kept its date uses the weekday of the series', async () => {
  const { act, begin, change, dates, dayOn, detail } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  await act(ben, await dayOn(task, '2027-01-25'), 'process')
  await change(task, '2027-01-11', 'future', { ...weekly, dayOfWeek: [2] }, '2027-01-12')
  const { dayOfWeek, planned } = (await detail(ann, await dayOn(task, '2027-01-25'))).repeat!
  expect([dayOfWeek, dateOf(planned! / 86_400)]).toMatchObject([[2], { dayOfMonth: 26 }])
  await change(task, '2027-01-25', 'future', { ...weekly, rate: 2, dayOfWeek })
  expect(await dates(task)).toEqual(['01-04', '01-12', '01-19', '01-25', '02-09'])
})

test('all later occurrences move along with an edited one, and keep their own time of day', async () => {
  const { begin, change, times } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  await change(task, '2027-01-25', 'onlyMe', weekly, '2027-01-13')
  await change(task, '2027-02-01', 'onlyMe', weekly, '2027-02-01 14:00')
  await change(task, '2027-01-13', 'future', { ...weekly, dayOfWeek: [4] }, '2027-01-14')
  const expected = ['01-04 09:00', '01-11 09:00', '01-14 09:00', '01-21 09:00', '01-28 14:00', '02-04 09:00']
  expect(await times(task)).toEqual(expected)
})

test('an occurrence with which a new rule began survives edits of earlier ones', async () => {
  const { begin, call, change, dates, dayOn } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  const onTuesdays = { ...weekly, dayOfWeek: [2] }
  await change(task, '2027-01-11', 'future', onTuesdays, '2027-01-12')
  const { taskID, dayID } = await dayOn(task, '2027-01-12')
  const expected = ['01-04', '01-05', '01-12', '01-19', '01-26', '02-02']
  await change(task, '2027-01-04', 'future', onTuesdays)
  expect((await dates(task)).slice(0, 6)).toEqual(expected)
  expect((await dayOn(task, '2027-01-12')).dayID).toBe(dayID)

  await change(task, '2027-01-12', 'future', onTuesdays)
  await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID, editMode: 'future' } })
  await change(task, '2027-01-04', 'future', onTuesdays)
  expect(await dates(task)).toEqual(expected)
})

test('occurrences of an ended series are independent of each other', async () => {
  const { begin, change, detail, dayOn, act, dates } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  const gone = await dayOn(task, '2027-01-18')
  await change(task, '2027-01-11', 'future', { repeatType: 'noRepeat' })
  expect((await act(ben, gone, 'do')).success).toBe(false)
  await change(task, '2027-01-11', 'onlyMe', { repeatType: 'noRepeat' })
  expect((await detail(ann, task)).title).toBe('Round')
  expect(await dates(task)).toEqual(['01-04', '01-11'])
  // An action on a deleted occurrence must not affect the remaining one, either.
  const second = await dayOn(task, '2027-01-11')
  await change(task, '2027-01-04', 'future', { repeatType: 'noRepeat' })
  expect((await act(ben, second, 'do')).success).toBe(false)
})

test('a series that continues after its end gets the content of the edited occurrence', async () => {
  const { at, begin, call, change, detail, dayOn, edit } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  await change(task, '2027-01-18', 'future', weekly)
  const options = async (date: string) => ({
    ...(await dayOn(task, date)),
    type: task.type,
    editMode: 'future' as const,
  })
  await call(ann, 'tasks2/delete', { editOptions: await options('2027-01-18') })
  const timeOptions = { start: `@${at('2027-01-11')}`, ...weekly }
  await edit(ann, 'Round', { editOptions: await options('2027-01-11'), timeOptions })
  expect(await detail(ann, await dayOn(task, '2027-01-18'))).toMatchObject({ title: 'Round' })
})

test('removing the deadline of an occurrence and all later ones keeps the earlier ones', async () => {
  const { begin, edit, dates, dayOn, app } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-04', weekly)
  const { taskID, dayID } = await dayOn(task, '2027-01-18')
  const changes = {
    editOptions: { taskID, dayID, editMode: 'future' },
    basicData: { deadlineType: 'noDeadline' },
  } as const
  await edit(ann, 'Some time', changes)
  expect((await dates(task)).slice(1)).toEqual(['01-04', '01-11'])
  await edit(ann, 'Some time soon', changes)
  expect(app.db.all('SELECT 1 FROM taskDays')).toHaveLength(3)
})

test('repairs can repeat, even if they were created without repeating', async () => {
  const { begin, change, dates, titles, call, dayOn } = await createHotelOn('2027-01-04')
  const task = await begin('2027-01-08', { repeatType: 'noRepeat' }, { editOptions: { type: 'REPAIR' } })
  expect(task).toMatchObject({ type: 'REPAIR', dayID: 0 })
  await change(task, '2027-01-08', 'future', weekly)
  expect(await dates(task)).toEqual(['01-08', '01-15', '01-22', '01-29', '02-05'])
  await change(task, '2027-01-22', 'future', { ...weekly, rate: 2 })
  expect(await dates(task)).toEqual(['01-08', '01-15', '01-22', '02-05'])
  const { taskID, dayID } = await dayOn(task, '2027-01-15')
  await call(ann, 'tasks2/delete', { editOptions: { taskID, dayID, editMode: 'onlyMe' } })
  expect((await titles(ben, { filter: 'all' }, 'tasks2/repairs.json')).sort()).toEqual([
    'Changed',
    'Changed',
    'Changed',
  ])
})

test('a list can show only the current occurrence of each series, out of those that match its filters', async () => {
  const { app, begin, call, dayOn, edit, goTo } = await createHotelOn('2027-01-04')
  for (const [ID, name] of [
    [7, 'Lobby'],
    [8, 'Bar'],
  ] as const) {
    app.db.insert('treeNodes', { ID, tree: 'locations', quorlID: 1, name, createTime: 1 })
  }
  const task = await begin('2027-01-04', weekly, { editOptions: { type: 'REPAIR' }, basicData: { locationID: 7 } })
  const { taskID, dayID } = await dayOn(task, '2027-01-18')
  const editOptions = { taskID, dayID, editMode: 'onlyMe', type: 'REPAIR' } as const
  await edit(ann, 'Elsewhere', { editOptions, basicData: { locationID: 8 } })
  const datesAt = async (locationID: number) => {
    const filters = { filter: 'all', locationID, currentOnly: '1' }
    const { events } = await call(ben, 'tasks2/repairs.json', filters)
    return events.map((event: TaskEvent) => event.dayID)
  }
  expect([await datesAt(7), await datesAt(8)]).toEqual([[20270104], [20270118]])
  // Nobody catches up on the first one.
  goTo('2027-01-11')
  expect(await datesAt(7)).toEqual([20270111])
})

test('new occurrences get the files of the series, even if the first one was deleted', async () => {
  const { begin, call, change, dayOn, detail, goTo } = await createHotelOn('2027-01-04')
  const { ticket } = await call(ann, 'tasks/attachement/getTicket', {})
  await call(ann, 'tasks/attachement/addRef', { ticket, role: 'attachement', item: { link: 'plan' } })
  const alone = { editOptions: { type: 'REPAIR' }, basicData: { ticket } }
  const task = await begin('2027-01-08', { repeatType: 'noRepeat' }, alone)
  await change(task, '2027-01-08', 'future', weekly)
  await call(ann, 'tasks2/delete', { editOptions: { taskID: task.taskID, dayID: task.dayID, editMode: 'onlyMe' } })
  goTo('2027-02-01')
  expect((await detail(ann, await dayOn(task, '2027-03-05'))).attachements).toMatchObject([{ item: { link: 'plan' } }])
})

test('a series that began long ago gets its latest occurrences, and continues as planned', async () => {
  const { begin, dates } = await createHotelOn('2027-01-04')
  const task = await begin('2025-12-31', { ...weekly, rate: 2, dayOfWeek: [3, 5] })
  expect((await dates(task)).join(' ')).toBe('12-31 12-02 12-04 12-16 12-18 12-30 01-01 01-13 01-15 01-27 01-29')
})

test('the creator of one occurrence cannot delete others of the series', async () => {
  const { app, begin, call, dates, dayOn } = await createHotelOn('2026-03-02')
  const round = await begin('2026-03-02 09:00', { ...weekly, repeatEndDate: `@${1774000000}` })
  const [own, other] = [await dayOn(round, '2026-03-09'), await dayOn(round, '2026-03-16')]
  app.db.run(
    `UPDATE taskDays SET createrID = ? WHERE taskID = ? AND dayID = ?`,
    ben,
    Number(round.taskID),
    Number(own.dayID),
  )
  const remove = (...days: { dayID?: unknown }[]) =>
    call(ben, 'tasks2/deleteRepeats', { taskID: round.taskID, dayIDs: days.map(({ dayID }) => dayID) })
  const before = await dates(round)
  expect((await remove(own, other)).success).toBe(false)
  expect(await dates(round)).toEqual(before)
  expect((await remove(own)).success).toBe(true)
  // Deleting the occurrence again, as by a double tap, has no effect.
  expect((await remove(own)).success).toBe(true)
  expect(await dates(round)).toEqual(before.filter(date => date !== '03-09'))
})

test('each occurrence has its own escalation time, and an edit keeps it unless the user changes it', async () => {
  const { at, begin, dayOn, detail, edit, goTo } = await createHotelOn('2027-01-04 08:00')
  const afterAnHour = { detailMeta: { escalationType: 'createTime', escalationTime: 60 } }
  const series = await begin('2027-01-08', weekly, { basicData: afterAnHour })
  const alone = await begin('2027-01-08', { repeatType: 'noRepeat' }, { basicData: afterAnHour })
  const due = async (task: TaskEvent, date = '2027-01-08') =>
    (await detail(ann, await dayOn(task, date))).escalationTime
  const change = (changes: Changes) =>
    edit(ann, 'Changed', {
      ...changes,
      editOptions: { taskID: alone.taskID, dayID: alone.dayID },
      timeOptions: { start: `@${at('2027-01-09')}` },
    })
  expect(await due(series, '2027-01-15')).toBe(at('2027-01-15 10:00'))

  goTo('2027-01-04 08:30')
  await change({ ignoreEscalationData: true })
  expect(await due(alone, '2027-01-09')).toBe(at('2027-01-04 09:00'))
  await change({ basicData: afterAnHour })
  expect(await due(alone, '2027-01-09')).toBe(at('2027-01-04 09:30'))
  goTo('2027-02-15')
  expect(await due(series, '2027-03-19')).toBe(at('2027-03-19 10:00'))
})

test.for<[Rule, string[]]>([
  [{ ...weekly, dayOfWeek: [1] }, ['01-04', '01-13', '01-18', '01-25', '02-01', '02-08']],
  [{ repeatType: 'daily', rate: 7 }, ['01-04', '01-13', '01-18', '01-25', '02-01', '02-08']],
])(
  'if an occurrence was moved alone, later ones keep their dates until it is moved again (%j)',
  async ([rule, expected]) => {
    const { begin, change, dates } = await createHotelOn('2027-01-04')
    const task = await begin('2027-01-04', rule)
    await change(task, '2027-01-11', 'onlyMe', rule, '2027-01-13')
    await change(task, '2027-01-13', 'future', rule)
    expect(await dates(task)).toEqual(expected)
    await change(task, '2027-01-13', 'future', { ...rule, dayOfWeek: [4] }, '2027-01-14')
    expect((await dates(task)).slice(0, 4)).toEqual(['01-04', '01-14', '01-21', '01-28'])
  },
)

test('occurrences to delete are listed with their current dates', async () => {
  const { begin, change, call, dates, dayOn, goTo } = await createHotelOn('2027-01-04 08:00')
  const task = await begin('2027-01-04', { repeatType: 'weekly' }, { editOptions: { type: 'REPAIR' } })
  await change(task, '2027-01-11', 'onlyMe', weekly, '2027-01-13')
  const { repeats } = await call(ann, 'tasks2/getRepeats', await dayOn(task, '2027-01-04'))
  expect(repeats.slice(0, 3).map(({ d }: RepeatDay) => d)).toEqual(['2027/01/04', '2027/01/13', '2027/01/18'])
  await call(ann, 'tasks2/deleteRepeats', { taskID: task.taskID, dayIDs: [repeats[1].startDayID] })
  expect((await dates(task)).slice(0, 2)).toEqual(['01-04', '01-18'])
  const toCome = repeats.slice(2).map(({ startDayID }: RepeatDay) => startDayID)
  await call(ann, 'tasks2/deleteRepeats', { taskID: task.taskID, dayIDs: toCome })
  goTo('2027-03-01')
  expect(await dates(task)).toEqual(['01-04'])
})

test('deleting all upcoming occurrences makes open forms of earlier ones outdated', async () => {
  const { begin, call } = await createHotelOn('2027-01-04 08:00')
  const { taskID, dayID } = await begin('2027-01-04', weekly)
  const versionOfForm = async () => (await call(ann, 'tasks2/detail', { taskID, dayID })).editVersion
  const openedVersion = await versionOfForm()
  const { repeats } = await call(ann, 'tasks2/getRepeats', { taskID, dayID })
  const upcoming = repeats.slice(1).map(({ startDayID }: RepeatDay) => startDayID)
  await call(ann, 'tasks2/deleteRepeats', { taskID, dayIDs: upcoming })
  expect(await versionOfForm()).toBeGreaterThan(openedVersion)
})

test('the list of today includes tasks missed this morning, but not those missed before', async () => {
  const { begin, call, goTo } = await createHotelOn('2027-01-04 06:00')
  await begin('2027-01-04 07:00', { repeatType: 'daily' })
  const today = { filter: 'all', periodStart: '05.01.2027', periodEnd: '05.01.2027' }
  const shown = async (showExpired: string) => {
    const { events } = await call(ben, 'tasks2.json', { ...today, showExpired })
    return events.map(({ dayID }: TaskEvent) => dayID)
  }
  goTo('2027-01-05 06:00')
  expect([await shown('0'), await shown('1')]).toEqual([[20270105], [20270104, 20270105]])
  goTo('2027-01-05 09:00')
  expect([await shown('0'), await shown('1')]).toEqual([[20270105], [20270105]])
})

test('a link without an occurrence opens the current one, which at night is the one of that night', async () => {
  const { begin, detail, goTo } = await createHotelOn('2027-01-04 06:00')
  const tasks = [
    await begin('2027-01-04 09:00', { repeatType: 'daily' }),
    await begin('2027-01-04 22:00', { repeatType: 'daily' }),
    await begin('2027-01-04 02:00', { repeatType: 'daily' }),
  ]
  const shown = async (now: string) => {
    goTo(now)
    return Promise.all(tasks.map(async ({ taskID }) => (await detail(ann, { taskID, dayID: 0 })).dayID))
  }
  expect(await shown('2027-01-05 23:30')).toEqual([20270105, 20270105, 20270106])
  expect(await shown('2027-01-06 00:30')).toEqual([20270106, 20270105, 20270106])
})

test('if the only recipient of a rare task has left, this is reported when the next occurrence is added', async () => {
  const { act, app, begin, goTo } = await createHotelOn('2027-01-04 08:00')
  const quarterly: Rule = { repeatType: 'monthly', rate: 3 }
  await act(ben, await begin('2027-01-04', quarterly), 'do')
  await begin('2027-01-04', quarterly)
  const reassignRequests = () => {
    while (updateAfterGroupChanges(app.db));
    return app.db.all("SELECT userID, text FROM notifications WHERE action = 'cancel' AND isOpen = 1")
  }
  goTo('2027-01-05')
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", ben)
  expect(reassignRequests()).toEqual([{ userID: ann, text: expect.stringMatching(/^1 open entry is only for Ben/) }])
  goTo('2027-03-20')
  const ofBoth = [{ userID: ann, text: expect.stringMatching(/^2 open entries are only for Ben/) }]
  expect(reassignRequests()).toEqual(ofBoth)
  for (const date of ['2027-03-21', '2027-06-20', '2027-06-21']) {
    goTo(date)
    expect(reassignRequests(), date).toEqual(ofBoth)
  }
})

test('deleting missed and upcoming occurrences only notifies of upcoming ones', async () => {
  const { app, at, begin, call, dayOn, goTo } = await createHotelOn('2027-01-04 08:00')
  const { taskID } = await begin('2027-01-04', weekly)
  goTo('2027-01-12')
  const occurrences = await Promise.all(['2027-01-04', '2027-01-11', '2027-01-18'].map(date => dayOn({ taskID }, date)))
  await call(ann, 'tasks2/deleteRepeats', { taskID, dayIDs: occurrences.map(({ dayID }) => dayID) })
  expect(app.db.all('SELECT time FROM goneEntries')).toEqual([{ time: at('2027-01-18') }])
})

test.for(['TASK', 'WALK', 'REPAIR'])(
  'an occurrence that was edited alone takes over only what changes in all later ones (%s)',
  async type => {
    const { at, begin, edit, dayOn, detail, call, goTo, times } = await createHotelOn('2027-01-04')
    const task = await begin('2027-01-04', weekly, { editOptions: { type }, basicData: { tags: 'daily' } })
    /** Saves the occurrence as the form does, with these changes. */
    async function change(date: string, editMode: 'onlyMe' | 'future', { basicData, timeOptions, ...more }: Changes) {
      const occurrence = await detail(ann, await dayOn(task, date))
      const { ticket } = await call(ann, 'tasks/attachement/getTicket', {
        ...occurrence,
        poolId: occurrence.attachementPoolID,
      })
      const title = basicData?.head ?? occurrence.title
      await call(ann, 'tasks/attachement/addRef', { ticket, role: 'attachement', item: { link: title } })
      const answer = await edit(ann, title, {
        editOptions: { taskID: occurrence.taskID, dayID: occurrence.dayID, editMode, type },
        basicData: { text: occurrence.text, tags: occurrence.tags?.join(), ticket, ...basicData },
        timeOptions: { start: `@${occurrence.deadline}`, ...weekly, ...timeOptions },
        recipients: occurrence.realRecipients,
        ...more,
      })
      expect(answer.error).toBeUndefined()
    }
    await change('2027-01-25', 'onlyMe', {
      basicData: { head: 'With the inspector', tags: 'daily,papers' },
      timeOptions: { start: `@${at('2027-01-26 14:00')}` },
      recipients: { user: [ann], group: [] },
    })

    await change('2027-01-11', 'future', {
      basicData: { text: 'Bring the keys', tags: '' },
      recipients: { user: [ben, dora], group: [] },
    })
    goTo('2027-02-15')
    const contentOn = async (date: string) => {
      const { title, text, tags, realRecipients, attachements } = await detail(ann, await dayOn(task, date))
      return [title, text, tags, realRecipients.user, attachements.map(({ item }) => (item as { link: string }).link)]
    }
    expect(await contentOn('2027-01-04')).toEqual(['Round', '', ['daily'], [ben], []])
    const changed = ['Round', 'Bring the keys', [], [ben, dora], ['Round']]
    for (const date of ['2027-01-11', '2027-02-01', '2027-03-15']) expect(await contentOn(date)).toEqual(changed)
    expect(await contentOn('2027-01-26')).toEqual([
      'With the inspector',
      'Bring the keys',
      ['papers'],
      [ann, dora],
      ['With the inspector', 'Round'],
    ])
    expect((await times(task)).slice(2, 5)).toEqual(['01-18 09:00', '01-26 14:00', '02-01 09:00'])

    await change('2027-01-11', 'future', { timeOptions: { start: `@${at('2027-01-11 08:00')}` } })
    expect((await times(task)).slice(2, 5)).toEqual(['01-18 08:00', '01-26 08:00', '02-01 08:00'])

    // If an occurrence has its own title, an edit of all later occurrences gives them this title, too.
    await change('2027-01-26', 'future', { basicData: { head: 'Tour', tags: 'papers' } })
    expect((await contentOn('2027-02-01'))[0]).toBe('Tour')

    const onFridays = { start: `@${at('2027-01-15 08:00')}`, dayOfWeek: [5] }
    await change('2027-01-11', 'future', { timeOptions: onFridays })
    expect((await contentOn('2027-01-29'))[0]).toBe('Tour')
  },
)
