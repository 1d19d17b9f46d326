import { expect, test } from 'vitest'
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import { grant } from '../../core/house/usualRights.ts'
import { day, unixNow } from '../../core/time/time.ts'
import { setAbsence } from '../../user/profile/absencePlan.ts'
import { shareOutWorks } from '../absence.ts'
import { openRooms } from '../fixture.ts'
import { giveWork } from './giveWork.ts'
import { planToday } from '../planning/planDay.ts'

type Rooms = Awaited<ReturnType<typeof openRooms>>
type Deed = (rooms: Rooms, works: { first: { ID: unknown }; second: { ID: unknown } }) => unknown

const [ann, ben, dora] = [1, 2, 4]
const pass =
  (userID: number, ...which: ('first' | 'second')[]): Deed =>
  ({ call, ann }, works) =>
    call(ann, 'work/passOnWork', { workID: which.map(one => works[one].ID), userID })
const step =
  (status: string, by: 'ann' | 'ben' = 'ben'): Deed =>
  (rooms, { first }) =>
    rooms.step(rooms[by], first, status)
const set =
  (housekeepingStatus: string): Deed =>
  ({ call, ann, rooms }) =>
    call(ann, 'workUnit/setStatus', { unitID: rooms.slice(0, 2), housekeepingStatus })
const comment: Deed = ({ call, ben }, { first }) =>
  call(ben, 'comments/create', { subjectID: first.ID, text: 'Baby cot, please', contentType: 'text/plain' })
const fallIll =
  (...people: number[]): Deed =>
  ({ db }) => {
    for (const one of people) setAbsence(db, one, { startTime: unixNow() - day, endTime: unixNow() + day })
    planToday(db)
  }

test.for<[string, Deed[], bells: Record<'ann' | 'ben' | 'dora', string>]>([
  [
    'are given to her',
    [pass(dora, 'first', 'second')],
    { ann: '', ben: '101: No longer yours: Ann Lee', dora: '101: Assigned to you by Ann Lee' },
  ],
  [
    'are passed on in part',
    [pass(dora, 'first', 'second'), pass(ben, 'first')],
    {
      ann: '',
      ben: '101: Assigned to you by Ann Lee | 102: No longer yours: Ann Lee',
      dora: '101: No longer yours: Ann Lee | 102: Assigned to you by Ann Lee',
    },
  ],
  [
    'of another day are given to her',
    [({ db }) => db.run('UPDATE workDays SET hasBegun = 0'), pass(dora, 'first', 'second')],
    { ann: '', ben: '', dora: '' },
  ],
  [
    'are given back',
    [({ call, ben }, { first }) => call(ben, `workGroups/${first.ID}/unassign`, {})],
    { ann: '101: Given back by Ben Bo', ben: '', dora: '' },
  ],
  [
    'are given back, and somebody takes them',
    [
      ({ call, ben }, { first }) => call(ben, `workGroups/${first.ID}/unassign`, {}),
      ({ call, ben }, { first }) => call(ben, `workGroups/${first.ID}/accept`, {}),
    ],
    { ann: '', ben: '', dora: '' },
  ],
  [
    'have nobody, and somebody asks for something',
    [({ db }, { first }) => giveWork(db, Number(first.ID), null), comment],
    { ann: '101: Comment by Ben Bo', ben: '', dora: '' },
  ],
  [
    'are dirty again',
    [step('in_progress'), step('done'), set('dirty')],
    { ann: '', ben: '101: Reopened by Ann Lee', dora: '' },
  ],
  [
    'are closed by mistake, and somebody else inspects them',
    [
      ({ db, inspection }) => {
        const inspections = db.all<{ ID: number }>('SELECT ID FROM works WHERE routineID = ?', inspection)
        for (const { ID } of inspections) giveWork(db, ID, dora)
      },
      set('out_of_service'),
      set('dirty'),
    ],
    { ann: '', ben: '101: Reopened by Ann Lee', dora: '' },
  ],
  [
    'are called clean, and wait for whoever inspects them',
    [
      ({ db, inspection }) => db.run('UPDATE works SET userID = ? WHERE routineID = ?', dora, inspection),
      set('clean'),
      ({ db, inspection }) => db.run('UPDATE works SET userID = ? WHERE routineID = ?', ann, inspection),
    ],
    { ann: '', ben: '', dora: '' },
  ],
  [
    'are given to her, and one is clean by now',
    [pass(dora, 'first', 'second'), step('in_progress', 'ann'), step('done', 'ann')],
    { ann: '', ben: '101: No longer yours: Ann Lee', dora: '102: Assigned to you by Ann Lee' },
  ],
  [
    'are out of service, and in use again',
    [step('in_progress'), set('out_of_service'), set('dirty')],
    { ann: '', ben: '101: Reopened by Ann Lee', dora: '' },
  ],
  [
    'belong to somebody who falls ill, and a colleague has time for one',
    [({ db, cleaning }) => db.insert('routineStaff', { routineID: cleaning, userID: dora, capacity: 5 }), fallIll(ben)],
    { ann: '102: Given back by Ben Bo', ben: '', dora: '101: Assigned to you by Ben Bo' },
  ],
  [
    'belong to somebody who falls ill, and one is given out',
    [fallIll(ben), pass(dora, 'first')],
    { ann: '102: Given back by Ben Bo', ben: '', dora: '101: Assigned to you by Ann Lee' },
  ],
  [
    'belong to somebody who falls ill, as does whoever hands them out',
    [({ db }) => grant(db, 1, null, { housekeeping: ['manage'] }), fallIll(ann, ben)],
    { ann: '', ben: '', dora: '101: Given back by Ben Bo | 101: Given back by Ann Lee' },
  ],
  [
    'go in part to somebody who comes back',
    [
      ({ db, cleaning }) => db.insert('routineStaff', { routineID: cleaning, userID: dora, capacity: 100 }),
      ({ db }) => shareOutWorks(db, dora, unixNow() - day, unixNow() + day),
    ],
    { ann: '', ben: '101: No longer yours: Dora Fox', dora: '' },
  ],
  [
    'are out of service while she is in one',
    [step('in_progress'), set('out_of_service')],
    { ann: '', ben: '101: No longer yours: Ann Lee', dora: '' },
  ],
])('who hears when rooms %s', async ([, deeds, bells]) => {
  const rooms = await openRooms()
  const { db, ben: own } = rooms
  const [first, second] = await rooms.mine(own, ben)
  db.run('DELETE FROM notifications')
  // The guest of the first one has left.
  db.run("UPDATE workUnits SET frontOfficeStatus = 'vacant'")
  for (const deed of deeds) await deed(rooms, { first: first!, second: second! })
  const bellOf = async (who: number) =>
    (await rooms.post('/notifications.json', {}, rooms.enter(who)))
      .json()
      .notifications.map(({ itemTitle, headline }: NotificationRecord) => `${itemTitle}: ${headline}`)
      .join(' | ')
  expect({ ann: await bellOf(ann), ben: await bellOf(ben), dora: await bellOf(dora) }).toEqual(bells)
})

test('what was tapped long ago is news to whoever has looked at the room since', async () => {
  const { ann, ben: own, call, mine, post, step } = await openRooms()
  const [room] = await mine(own, ben)
  const now = unixNow()
  const tap = (who: object, status: string, ago: number) =>
    step({ ...who, 'x-request-time': String(now) }, room!, status, { createTime: now - ago })
  await tap(own, 'in_progress', 3600)
  await tap(own, 'done', 2700)
  await tap(ann, 'rework', 1800)
  // Without a connection, he has read what his phone had of it.
  await call(own, 'work/details', { workID: room!.ID, age: 900 })
  const { notifications } = (await post('/notifications.json', {}, own)).json()
  expect(notifications).toMatchObject([{ headline: 'Another result requested by Ann Lee' }])
})
