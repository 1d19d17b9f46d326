import { vi } from 'vitest'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import { dayOf, toUnixTime } from '../../core/time/localTime.ts'
import { ann, ben, openTaskHotel, type Changes } from '../../tasks/fixture.ts'

export const lostAndFound = {
  key: 'lostAndFound',
  name: 'Lost and found',
  productName: 'lostAndFound',
  accessedType: 'lostAndFound',
  v2_tasks_type: 'LOSTANDFOUND',
  baseCtrl: 'lostAndFound',
  trees: [{ key: 'lostAndFound' }, { key: 'colour' }],
  categoryTreeKey: 'lostAndFound',
  additionalFields: [{ name: 'colour', label: 'Colour', type: 'tree', meta: { key: 'colour', freetext: true } }],
}

/**
 * Returns a time in Seaview around New Year: "1 9:30" is on Friday, 1 January 2027, and "31 22:00" on the day before.
 */
export function at(text: string): number {
  const [, date, hours, minutes] = /^(\d+) (\d+):(\d+)$/.exec(text)!.map(Number) as [number, number, number, number]
  const day =
    date > 20 ? dayOf({ year: 2026, month: 12, dayOfMonth: date }) : dayOf({ year: 2027, month: 1, dayOfMonth: date })
  return toUnixTime({ day, seconds: hours * 3600 + minutes * 60 }, 'Europe/London')
}

/**
 * Creates the hotels Seaview and Park around New Year, with few enough entries to count them by hand. Ann manages both
 * hotels.
 */
export async function createNewYearHotel() {
  const goTo = (time: string) => void vi.setSystemTime(at(time) * 1000)
  vi.useFakeTimers({ toFake: ['Date'], now: at('28 8:00') * 1000 })
  const hotel = await openTaskHotel()
  const { db } = hotel.app
  const products = ['tasks2', 'repairTool', 'guestRequest', 'lostAndFound', 'analytics']
  db.run('UPDATE quorls SET products = ?, tmTools = ?', JSON.stringify(products), JSON.stringify([lostAndFound]))
  db.insert('groupMembers', { groupID: 2, userID: ann })

  /** Ann creates an entry for Ben, who then applies the steps. */
  async function entry(time: string, type: string, steps: Record<string, string> = {}, changes: Changes = {}) {
    goTo(time)
    const event = await hotel.create(`${type} of ${time}`, {
      ...changes,
      editOptions: { type, ...changes.editOptions },
    })
    for (const [moment, action] of Object.entries(steps)) {
      goTo(moment)
      await hotel.act(action === 'reopen' ? ann : ben, event, action)
    }
    return event
  }

  return {
    ...hotel,
    db,
    goTo,
    entry,
    titlesOf: (events: TaskEvent[]) => events.map(({ title }) => title),
  }
}
