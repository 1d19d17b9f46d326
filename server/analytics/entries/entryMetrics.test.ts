import { afterEach, expect, test, vi } from 'vitest'
import { ann, ben, cem } from '../../tasks/fixture.ts'
import { at, createNewYearHotel } from './fixture.ts'

afterEach(() => void vi.useRealTimers())

const hour = 3600

async function createCountedHotel() {
  const hotel = await createNewYearHotel()
  const { entry, goTo, db } = hotel
  await entry('30 10:00', 'REPAIR', { '30 12:00': 'do' })
  await entry('31 23:30', 'REPAIR', { '1 0:30': 'do' }, { basicData: { isPublic: 0 } })
  // Both were reopened, and one was done again on a later day.
  await entry('2 9:00', 'REPAIR', { '2 10:00': 'do', '3 9:00': 'reopen' })
  await entry('2 9:00', 'REPAIR', { '2 10:00': 'do', '3 9:00': 'reopen', '4 9:00': 'do' })
  await entry('1 9:00', 'GUEST', { '1 9:10': 'do' })
  await entry('1 9:00', 'LOSTANDFOUND')
  await entry('1 9:00', 'REPAIR_TEMPLATE')
  // In Berlin, the time zone of Park, it is already 1 January.
  await entry('31 23:30', 'REPAIR', {}, { basicData: { quorlID: 2 }, recipients: { user: [cem] } })
  const daily = { start: `@${at('1 18:00')}`, repeatType: 'daily' as const }
  await entry('31 8:00', 'TASK', {}, { timeOptions: daily })
  const rounds = await entry('31 8:00', 'WALK', {}, { timeOptions: daily, basicData: { includeInAnalytics: true } })
  const { dayID } = db.get<{ dayID: number }>(
    'SELECT dayID FROM taskDays WHERE taskID = ? AND deadline = ?',
    Number(rounds.taskID),
    at('2 18:00'),
  )!
  goTo('2 18:00')
  await hotel.act(ben, { ...rounds, dayID }, 'do')
  await entry('31 9:00', 'TASK', { '1 9:00': 'do' })
  goTo('10 9:00')

  const ask = (more: object) =>
    hotel.call(ann, 'qvStatistic/getStatistics', {
      quorls: [1],
      types: ['REPAIR_created_total', 'REPAIR_done_total', 'REPAIR_resolutionTime_total'],
      period: 'day',
      sumTypes: true,
      groupQuorls: true,
      minDate: at('30 0:00'),
      maxDate: at('4 23:59'),
      ...more,
    })
  return { ...hotel, ask }
}

test('counts each metric on the right day', async () => {
  const { ask } = await createCountedHotel()
  const metrics = async (key: string, from: string, to = from, quorlID = 1) => {
    const range = { minDate: at(`${from} 0:00`), maxDate: at(`${to} 23:59`) }
    return (await ask({ types: [key], quorls: [quorlID], ...range })).result[quorlID][key]
  }
  const cases: [key: string, first: string, last: string, value: number | undefined, quorlID?: number][] = [
    ['REPAIR_created_total', '30', '30', 1],
    ['REPAIR_created_total', '31', '31', 1],
    ['REPAIR_created_total', '30', '4', 4],
    ['REPAIR_created_total', '31', '31', 0, 2],
    ['REPAIR_created_total', '1', '1', 1, 2],
    ['REPAIR_done_total', '31', '31', 0],
    ['REPAIR_resolutionTime_total', '31', '31', undefined],
    ['REPAIR_done_total', '2', '2', 0],
    ['REPAIR_done_total', '30', '4', 3],
    ['REPAIR_resolutionTime_total', '30', '4', (2 + 1 + 48) * hour],
    ['GUEST_created_total', '30', '4', 1],
    ['GUEST_resolutionTime_total', '30', '4', hour / 6],
    ['LOSTANDFOUND_created_total', '30', '4', 1],
    ['LOSTANDFOUND_done_total', '30', '4', 0],
    // A single task, and the occurrences of the repeating task that is included in analytics.
    ['TASKS_created_total', '31', '31', 1],
    ['TASKS_created_total', '31', '4', 5],
    ['TASKS_created_total', '31', '18', 11],
    ['TASKS_done_total', '30', '4', 2],
    ['TASKS_resolutionTime_total', '2', '2', 18 * hour],
  ]
  for (const [key, first, last, value, quorlID] of cases) {
    expect(await metrics(key, first, last, quorlID), `${key} ${first} to ${last}`).toBe(value?.toString())
  }
})

test('returns sums by hotel, in total, and by the user who created or did the entries', async () => {
  const { ask } = await createCountedHotel()
  const [created, done] = ['REPAIR_created_total', 'REPAIR_done_total']
  const types = [created, done]
  expect((await ask({ quorls: [1, 2], types })).result).toEqual({
    1: { [created]: '4', [done]: '3' },
    2: { [created]: '1', [done]: '0' },
  })
  expect((await ask({ quorls: [1, 2], types, groupQuorls: false })).result).toEqual({ [created]: '5', [done]: '3' })
  const { result, names } = await ask({ quorls: [1, 1], types })
  expect(result).toEqual({
    1: { [ann]: { [created]: '4', [done]: '0' }, [ben]: { [created]: '0', [done]: '3' } },
  })
  // The response contains the names of the users, because the app may not know them: they may have left, or the reader
  // isn't a member of the hotel.
  expect(names).toEqual({ [ann]: 'Ann Lee', [ben]: 'Ben Bo' })
})
