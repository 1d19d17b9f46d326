import { expect, test } from 'vitest'
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { setAbsence } from '../../account/profile/absencePlan.ts'
import { removePlace } from '../../hotel/removePlace.ts'
import { replanAbsence } from '../replanAbsence.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { assignWork } from './assignWork.ts'
import { planToday } from '../planning/planDay.ts'

type Rooms = Awaited<ReturnType<typeof createRoomTestHotel>>
type TestStep = (rooms: Rooms, works: { first: { ID: unknown }; second: { ID: unknown } }) => unknown

const [ann, ben, dora] = [1, 2, 4]
const pass =
  (userID: number, ...which: ('first' | 'second')[]): TestStep =>
  ({ call, ann }, works) =>
    call(ann, 'work/passOnWork', { workID: which.map(one => works[one].ID), userID })
const step =
  (status: string, by: 'ann' | 'ben' = 'ben'): TestStep =>
  (rooms, { first }) =>
    rooms.step(rooms[by], first, status)
const set =
  (housekeepingStatus: string): TestStep =>
  ({ call, ann, rooms }) =>
    call(ann, 'workUnit/setStatus', { unitID: rooms.slice(0, 2), housekeepingStatus })
const setFirst =
  (housekeepingStatus: string): TestStep =>
  ({ call, ann, rooms }) =>
    call(ann, 'workUnit/setStatus', { unitID: rooms[0], housekeepingStatus })
const removeFirst: TestStep = ({ db, rooms }) => {
  // Places that have a history are only deactivated.
  db.run('DELETE FROM stays')
  db.run('DELETE FROM roomEvents')
  removePlace(db, db.get<{ objID: number }>('SELECT objID FROM workUnits WHERE ID = ?', rooms[0])!.objID)
}
const comment: TestStep = ({ call, ben }, { first }) =>
  call(ben, 'comments/create', { subjectID: first.ID, text: 'Baby cot, please', contentType: 'text/plain' })
const fallIll =
  (...people: number[]): TestStep =>
  ({ db }) => {
    for (const one of people)
      setAbsence(db, one, { startTime: unixNow() - secondsPerDay, endTime: unixNow() + secondsPerDay })
    planToday(db)
  }

test.for<[string, TestStep[], bells: Record<'ann' | 'ben' | 'dora', string>]>([
  [
    'are assigned to Dora',
    [pass(dora, 'first', 'second')],
    { ann: '', ben: '101: You were removed by Ann Lee', dora: '101: Assigned to you by Ann Lee' },
  ],
  [
    'are assigned to Dora, and one is assigned back',
    [pass(dora, 'first', 'second'), pass(ben, 'first')],
    {
      ann: '',
      ben: '101: Assigned to you by Ann Lee | 102: You were removed by Ann Lee',
      dora: '101: You were removed by Ann Lee | 102: Assigned to you by Ann Lee',
    },
  ],
  [
    'are assigned to Dora, in a request that names one of them twice',
    [pass(dora, 'first', 'first', 'second')],
    { ann: '', ben: '101: You were removed by Ann Lee', dora: '101: Assigned to you by Ann Lee' },
  ],
  [
    'of another day are assigned to Dora',
    [({ db }) => db.run('UPDATE workDays SET hasBegun = 0'), pass(dora, 'first', 'second')],
    { ann: '', ben: '', dora: '' },
  ],
  [
    'are declined',
    [({ call, ben }, { first }) => call(ben, `workGroups/${first.ID}/unassign`, {})],
    { ann: '101: Given back by Ben Bo', ben: '', dora: '' },
  ],
  [
    'are declined, and accepted again',
    [
      ({ call, ben }, { first }) => call(ben, `workGroups/${first.ID}/unassign`, {}),
      ({ call, ben }, { first }) => call(ben, `workGroups/${first.ID}/accept`, {}),
    ],
    { ann: '', ben: '', dora: '' },
  ],
  [
    'are unassigned, and somebody comments',
    [({ db }, { first }) => assignWork(db, Number(first.ID), null), comment],
    { ann: '101: Comment by Ben Bo', ben: '', dora: '' },
  ],
  [
    'are dirty again',
    [step('in_progress'), step('done'), set('dirty')],
    { ann: '', ben: '101: Reopened by Ann Lee', dora: '' },
  ],
  [
    'are closed by mistake, and another user inspects them',
    [
      ({ db, inspection }) => {
        const inspections = db.all<{ ID: number }>('SELECT ID FROM works WHERE routineID = ?', inspection)
        for (const { ID } of inspections) assignWork(db, ID, dora)
      },
      set('out_of_service'),
      set('dirty'),
    ],
    { ann: '', ben: '101: Reopened by Ann Lee', dora: '' },
  ],
  [
    'are marked as clean, and wait for their inspection',
    [
      ({ db, inspection }) => db.run('UPDATE works SET userID = ? WHERE routineID = ?', dora, inspection),
      set('clean'),
      ({ db, inspection }) => db.run('UPDATE works SET userID = ? WHERE routineID = ?', ann, inspection),
    ],
    { ann: '', ben: '', dora: '' },
  ],
  [
    'are assigned to Dora, and one is clean by now',
    [pass(dora, 'first', 'second'), step('in_progress', 'ann'), step('done', 'ann')],
    { ann: '', ben: '101: You were removed by Ann Lee', dora: '102: Assigned to you by Ann Lee' },
  ],
  [
    'are out of service, and in use again',
    [step('in_progress'), set('out_of_service'), set('dirty')],
    { ann: '', ben: '101: Reopened by Ann Lee', dora: '' },
  ],
  [
    'are out of service, and one is in use again',
    [step('in_progress'), set('out_of_service'), setFirst('dirty')],
    { ann: '', ben: '101: Reopened by Ann Lee | 102: You were removed by Ann Lee', dora: '' },
  ],
  [
    'are dirty again, and one is clean by now',
    [set('clean'), set('dirty'), step('done')],
    { ann: '', ben: '102: Reopened by Ann Lee', dora: '' },
  ],
  [
    'belong to a user who falls ill, and another one has time for one',
    [({ db, cleaning }) => db.insert('routineStaff', { routineID: cleaning, userID: dora, capacity: 5 }), fallIll(ben)],
    { ann: '102: Given back by Ben Bo', ben: '', dora: '101: Assigned to you by Ben Bo' },
  ],
  [
    'belong to a user who falls ill, and one is reassigned',
    [fallIll(ben), pass(dora, 'first')],
    { ann: '102: Given back by Ben Bo', ben: '', dora: '101: Assigned to you by Ann Lee' },
  ],
  [
    'belong to a user who falls ill, and one is removed from the hotel',
    [fallIll(ben), removeFirst],
    { ann: '102: Given back by Ben Bo', ben: '', dora: '' },
  ],
  [
    'belong to a user who falls ill, and so does the manager',
    [({ db }) => grantAccess(db, 1, null, { housekeeping: ['manage'] }), fallIll(ann, ben)],
    { ann: '', ben: '', dora: '101: Given back by Ben Bo | 101: Given back by Ann Lee' },
  ],
  [
    'are partly assigned to a user who is back',
    [
      ({ db, cleaning }) => db.insert('routineStaff', { routineID: cleaning, userID: dora, capacity: 100 }),
      ({ db }) => replanAbsence(db, dora, unixNow() - secondsPerDay, unixNow() + secondsPerDay),
    ],
    { ann: '', ben: '101: You were removed by Dora Fox', dora: '' },
  ],
  [
    'are out of service while Ben is in one',
    [step('in_progress'), set('out_of_service')],
    { ann: '', ben: '101: You were removed by Ann Lee', dora: '' },
  ],
])('notifications when rooms %s', async ([, steps, expected]) => {
  const rooms = await createRoomTestHotel()
  const { db, ben: own } = rooms
  const [first, second] = await rooms.mine(own, ben)
  db.run('DELETE FROM notifications')
  // The guest of the first room has left.
  db.run("UPDATE workUnits SET frontOfficeStatus = 'vacant'")
  for (const runStep of steps) await runStep(rooms, { first: first!, second: second! })
  const notificationsOf = async (who: number) =>
    (await rooms.post('/notifications.json', {}, rooms.enter(who)))
      .json()
      .notifications.map(({ itemTitle, headline }: NotificationRecord) => `${itemTitle}: ${headline}`)
      .join(' | ')
  expect({
    ann: await notificationsOf(ann),
    ben: await notificationsOf(ben),
    dora: await notificationsOf(dora),
  }).toEqual(expected)
})

test('a step that was tapped long ago notifies a user who has opened the room since', async () => {
  const { ann, ben: own, call, mine, post, step } = await createRoomTestHotel()
  const [room] = await mine(own, ben)
  const now = unixNow()
  const tap = (who: object, status: string, ago: number) =>
    step({ ...who, 'x-request-time': String(now) }, room!, status, { createTime: now - ago })
  await tap(own, 'in_progress', 3600)
  await tap(own, 'done', 2700)
  await tap(ann, 'rework', 1800)
  // Ben is offline, and has read what his phone had cached.
  await call(own, 'work/details', { workID: room!.ID, age: 900 })
  const { notifications } = (await post('/notifications.json', {}, own)).json()
  expect(notifications).toMatchObject([{ headline: 'Another result requested by Ann Lee' }])
})
