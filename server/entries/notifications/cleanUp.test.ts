import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { openHotel } from '../../testing/fixture.ts'
import { resolveForFormerMembers, deleteOldNotifications } from './cleanUp.ts'

test('deletes notifications after a year, unless they are unread', async () => {
  const { db } = (await openHotel()).app
  for (const [at, [age = 0, isOpen = 0]] of [
    [500, 0],
    [400, 1],
    [366, 0],
    [364, 0],
    [1, 1],
  ].entries()) {
    const about = { kind: 'news', entryID: at, dayID: 0, action: 'add' }
    db.insert('notifications', {
      userID: 1,
      createrID: 2,
      ...about,
      timestamp: unixNow() - age * secondsPerDay,
      isOpen,
    })
  }
  const last = deleteOldNotifications(db, 0)
  expect(deleteOldNotifications(db, last)).toBe(last)
  expect(db.all<{ entryID: number }>('SELECT entryID FROM notifications').map(({ entryID }) => entryID)).toEqual([
    1, 3, 4,
  ])
})

test('old notifications of former members are marked as read, except for action requests', async () => {
  const { db } = (await openHotel()).app
  for (const [userID, isAsked, age] of [
    [1, 0, 31],
    [2, 0, 31],
    [2, 1, 31],
    [2, 0, 1],
  ] as const) {
    const about = { kind: 'news', entryID: age, dayID: 0, action: 'add' }
    db.insert('notifications', { userID, createrID: 1, ...about, timestamp: unixNow() - age * secondsPerDay, isAsked })
  }
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")
  resolveForFormerMembers(db)
  expect(db.all('SELECT userID, isAsked, entryID AS age FROM notifications WHERE isOpen = 1 ORDER BY ID')).toEqual([
    { userID: 1, isAsked: 0, age: 31 },
    { userID: 2, isAsked: 1, age: 31 },
    { userID: 2, isAsked: 0, age: 1 },
  ])
})
