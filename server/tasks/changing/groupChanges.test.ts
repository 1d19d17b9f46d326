import type { FinishType } from '../../../api/tasks/taskStates.ts'
import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { setGroups } from '../../account/profile/memberships.ts'
import { ann, ben, cem, dora, openTaskHotel, type Changes } from '../fixture.ts'
import { addDueOccurrences } from '../series/addOccurrences.ts'
import { updateAfterGroupChanges } from './groupChanges.ts'
import { taskSeriesKind } from './series.ts'

const kitchen = 3

/** Creates a hotel with a kitchen group that has Ben as a member, but not Dora yet. */
async function createHotelWithKitchen() {
  const hotel = await openTaskHotel()
  const { db } = hotel.app
  const follow = () => {
    while (updateAfterGroupChanges(db));
  }
  return {
    ...hotel,
    db,
    follow,
    regroup(userID: number, groups: number[]) {
      setGroups(db, userID, 1, groups)
      follow()
    },
    activate(userID: number, isActivated: string) {
      db.run('UPDATE memberships SET isActivated = ? WHERE userID = ?', isActivated, userID)
      follow()
    },
    /** Deletes the last occurrence of a series, and creates it again. */
    growAgain() {
      const { last } = db.get<{ last: number }>('SELECT max(planned) AS last FROM taskDays')!
      db.run('DELETE FROM taskDays WHERE planned = ?', last)
      db.run('UPDATE tasks SET nextDay = ?', last)
      addDueOccurrences(db, taskSeriesKind)
    },
    /** Returns the recipients of each occurrence of the task with this title. */
    people: (title: string) =>
      db
        .all<{ people: string | null }>(
          `SELECT (SELECT group_concat(userID) FROM taskRecipients WHERE taskRecipients.eventID = taskDays.eventID) AS people
           FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID WHERE title = ? ORDER BY deadline`,
          title,
        )
        .map(({ people }) => people),
  }
}
const forKitchen: Changes = { recipients: { user: [], group: [kitchen] } }

test('recipients of tasks that nobody has started follow the members of their groups', async () => {
  const { act, call, create, db, people, regroup, activate } = await createHotelWithKitchen()
  const daily = {
    start: `@${unixNow() + 60}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 2 * secondsPerDay}`,
  } as const
  await create('Count the eggs', { ...forKitchen, timeOptions: daily })
  await act(ben, await create('Peel', forKitchen), 'process')
  const oven = await create('Oven', {
    editOptions: { type: 'REPAIR' },
    ...forKitchen,
    observers: { group: [kitchen] },
  })
  db.run('DELETE FROM notifications')

  regroup(dora, [kitchen])
  expect([people('Count the eggs'), people('Peel'), people('Oven')]).toEqual([['2,4', '2,4', '2,4'], ['2'], ['2,4']])
  const notified = db.all(
    'SELECT userID, title FROM notifications JOIN tasks ON tasks.ID = entryID JOIN taskVersions ON taskVersions.ID = versionID',
  )
  expect(notified).toEqual([{ userID: dora, title: 'Count the eggs' }])

  regroup(ben, [])
  expect([people('Count the eggs'), people('Peel'), people('Oven')]).toEqual([['4', '4', '4'], ['2'], ['4']])
  expect(db.all('SELECT userID FROM entryReaders WHERE isObserver = 1')).toEqual([{ userID: dora }])
  const alone = await call(ann, 'tasks2/countOnlyHers', { userID: dora, quorlID: 1 })
  expect(alone.count).toBe(2)
  // The last recipient stays until somebody joins the group, even if they had started the task.
  await act(dora, oven, 'process', { createTime: unixNow() - 60 })
  activate(dora, '0')
  expect(people('Oven')).toEqual(['4'])
  regroup(ben, [kitchen])
  expect(people('Oven')).toEqual(['2'])
  activate(dora, '1')
  expect(people('Oven')).toEqual(['2,4'])
  // Nobody is working on the task any more, so its recipients follow the group again.
  regroup(ben, [])
  expect(people('Oven')).toEqual(['4'])
})

test('lost property that a colleague has accepted can be returned by every current group member', async () => {
  const { act, create, db, regroup } = await createHotelWithKitchen()
  const tool = { key: 'found', productName: 'found', accessedType: 'found', v2_tasks_type: 'FOUND', name: 'Found' }
  db.run(
    "UPDATE quorls SET tmTools = ?, products = json_insert(products, '$[#]', 'found') WHERE ID = 1",
    JSON.stringify([tool]),
  )
  const accepted = { stateOptions: { needsAcception: 1 } } as const
  const ring = await create('Ring', { ...forKitchen, ...accepted, editOptions: { type: 'FOUND' } })
  await act(ben, ring, 'accept')
  regroup(dora, [kitchen])
  expect(db.all('SELECT 1 FROM notifications WHERE userID = ?', dora)).toEqual([])
  regroup(dora, [])
  expect((await act(dora, ring, 'do')).error).toBe('INVALID_ACTION')
  regroup(dora, [kitchen])
  expect((await act(dora, ring, 'do')).success).toBe(true)
})

test('if a group is empty, the next occurrence of a series goes to the previous recipients', async () => {
  const { create, growAgain, people, regroup } = await createHotelWithKitchen()
  await create('Fridge', { ...forKitchen, timeOptions: { start: `@${unixNow() + 60}`, repeatType: 'daily' } })
  regroup(ben, [])
  growAgain()
  expect(people('Fridge').at(-1)).toBe('2')
})

test('each occurrence of a repeating repair has to be dispatched again', async () => {
  const { create, db, growAgain, people } = await createHotelWithKitchen()
  const fields = JSON.stringify({ dispatcher: { user: [dora] } })
  db.insert('treeNodes', { tree: 'repairTypes', quorlID: 1, name: 'Seaview', fields, createTime: 1 })
  const timeOptions = { start: `@${unixNow() + 60}`, repeatType: 'daily' } as const
  await create('Filters', { editOptions: { type: 'REPAIR' }, recipients: { user: [] }, timeOptions })
  db.run(
    "INSERT INTO taskRecipients (eventID, userID, state, since) SELECT eventID, ?, 'inProgress', 1 FROM taskDays",
    ben,
  )
  growAgain()
  expect(people('Filters').slice(-2)).toEqual(['2', null])
})

test('a creator who leaves the recipient group keeps their notifications of the task', async () => {
  const { call, create, db, regroup } = await createHotelWithKitchen()
  regroup(ann, [1, kitchen])
  const { taskID, dayID } = await create('Peel', forKitchen)
  await call(ben, 'tasks2/comments/create', { taskID, dayID, text: 'All of them?', contentType: 'text/plain' })
  regroup(ann, [1])
  expect(db.all('SELECT action FROM notifications WHERE userID = ? AND isOpen = 1', ann)).toEqual([
    { action: 'comment' },
  ])
})

test('a user who leaves a group of another hotel loses its tasks', async () => {
  const { call, create, db, follow, people } = await createHotelWithKitchen()
  db.run("UPDATE quorls SET chain = 'coast'")
  db.run("INSERT INTO groups (ID, quorlID, name, isOpen) VALUES (7, 2, 'Bar', 1)")
  await create('Ice', { basicData: { quorlID: 2 }, recipients: { user: [ann], group: [7] } })
  for (const [groups, doers] of [
    [[7], '1,2'],
    [[], '1'],
    [[7], '1,2'],
  ] as const) {
    const { success } = await call(ann, 'user/changeUserSettings', {
      userID: ben,
      connect: { 2: { groups, addedGroups: [] } },
    })
    follow()
    expect([success, people('Ice')]).toEqual([true, [doers]])
  }
})

test('editing a completed task keeps recipients who have left its group since', async () => {
  const { act, create, detail, edit, people, regroup } = await createHotelWithKitchen()
  regroup(dora, [kitchen])
  const task = await create('Rinse the pol', forKitchen)
  await act(ben, task, 'do')
  regroup(ben, [])
  await edit(ann, 'Rinse the pool', { editOptions: { ...task, type: 'TASK' }, ...forKitchen })
  expect([(await detail(ann, task)).stateString, people('Rinse the pool')]).toEqual(['done', ['2,4']])
})

test('a recipient who declined a task is asked again only when re-added by name', async () => {
  const { act, create, detail, edit, regroup } = await createHotelWithKitchen()
  regroup(dora, [kitchen])
  const task = await create('Taxi', forKitchen)
  await act(ben, task, 'cancel')
  const states = async (group: number[], user: number[]) => {
    await edit(ann, 'Taxi at 8', { editOptions: { ...task, type: 'TASK' }, recipients: { user, group } })
    return (await detail(ann, task)).recipients.map(({ stateString }) => stateString)
  }
  expect(await states([kitchen], [])).toEqual(['inactive', 'inProgress'])
  expect(await states([kitchen], [ben])).toEqual(['inProgress', 'inProgress'])
})

test('recipients without a step get a new initial state when the others or the settings change', async () => {
  const { act, create, detail, edit } = await createHotelWithKitchen()
  const task = await create('Count the till', { recipients: { user: [ann] }, stateOptions: { needsAcception: 1 } })
  const states = async () => (await detail(ann, task)).recipients.map(({ stateString }) => stateString).join()
  const change = async (user: number[], stateOptions: Changes['stateOptions']) => {
    await edit(ann, 'Count the till', { editOptions: { ...task, type: 'TASK' }, recipients: { user }, stateOptions })
    return states()
  }
  expect(await states()).toBe('inProgress')
  expect(await change([ann, ben], { needsAcception: 1 })).toBe('pending,pending')
  expect(await change([ann, ben], { needsAcception: 1, finishType: 'all' })).toBe('inProgress,pending')
  await act(ben, task, 'accept')
  expect(await change([ann, ben, dora], { needsAcception: 1 })).toBe('pending,inProgress,pending')
  expect(await change([ann, ben, dora], { needsAcception: 0 })).toBe('inProgress,inProgress,inProgress')
})

test('a declined task goes to the current members of its group', async () => {
  const { act, create, follow, people, regroup } = await createHotelWithKitchen()
  regroup(dora, [kitchen])
  const task = await create('Taxi', forKitchen)
  await act(ben, task, 'process')
  regroup(ann, [1, kitchen])
  regroup(dora, [])
  await act(ben, task, 'cancel')
  follow()
  expect(people('Taxi')).toEqual([`${ann},${ben}`])
})

test('if nobody else is left, recipients who declined are asked again', async () => {
  const { act, activate, create, db, detail, edit } = await createHotelWithKitchen()
  const recipients = { user: [ben, dora] }
  const [edited, left] = [await create('Taxi', { recipients }), await create('Bread', { recipients })]
  for (const task of [edited, left]) {
    await act(dora, task, 'process')
    await act(ben, task, 'cancel')
  }
  db.run('DELETE FROM notifications')
  await edit(ann, 'Taxi', { editOptions: { ...edited, type: 'TASK' }, recipients: { user: [ben] } })
  activate(dora, '0')
  for (const task of [edited, left]) {
    expect((await detail(ann, task)).recipients).toMatchObject([{ recipientID: ben, stateString: 'inProgress' }])
  }
  expect(db.all("SELECT userID, entryID FROM notifications WHERE action = 'assign'")).toEqual(
    [edited, left].map(({ taskID }) => ({ userID: ben, entryID: taskID })),
  )
})

test('new group members do not get past occurrences of a series', async () => {
  const { create, db, people, regroup } = await createHotelWithKitchen()
  const daily = {
    start: `@${unixNow() + 60}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 2 * secondsPerDay}`,
  } as const
  await create('Count the eggs', { ...forKitchen, timeOptions: daily })
  await create('Oven', { ...forKitchen, timeOptions: { start: `@${unixNow() + 60}` } })
  db.run('UPDATE taskDays SET deadline = deadline - ?', 2 * secondsPerDay)
  regroup(dora, [kitchen])
  expect([people('Count the eggs'), people('Oven')]).toEqual([['2', '2', '2,4'], ['2,4']])
  // Dora gets the last occurrence that was due, since somebody has to do it. The earlier one stays with Ben.
  regroup(ben, [])
  expect(people('Count the eggs')).toEqual(['2', '4', '4'])
  // Simulates occurrences that were created while the group was empty.
  regroup(dora, [])
  db.run('DELETE FROM taskRecipients')
  regroup(ben, [kitchen])
  expect(people('Count the eggs')).toEqual([null, '2', '2'])
})

test('after a long break of a series, new and returning users get only the last occurrence that was due', async () => {
  const { activate, create, db, people, regroup } = await createHotelWithKitchen()
  const daily = {
    start: `@${unixNow() + 60}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 2 * secondsPerDay}`,
  } as const
  for (const [title, leave, come, ...whose] of [
    ['Menu', () => regroup(ben, []), () => regroup(dora, [kitchen]), '2', '4', '4'],
    ['Oven', () => activate(ben, '0'), () => regroup(dora, [kitchen]), '2', '4', '4'],
    ['Fridge', () => activate(ben, '0'), () => activate(ben, '1'), null, '2', '2'],
  ] as const) {
    activate(ben, '1')
    regroup(ben, [kitchen])
    regroup(dora, [])
    await create(title, { ...forKitchen, timeOptions: daily })
    leave()
    db.run('UPDATE taskDays SET deadline = deadline - ?', 2 * secondsPerDay)
    come()
    expect(people(title)).toEqual(whose)
  }
})

test('if the creator has left, administrators are asked to evaluate the results', async () => {
  const { act, activate, attach, db, edit } = await createHotelWithKitchen()
  const made = async (title: string, basicData = {}, finishType: FinishType = 'one', user: number[] = [ben]) =>
    (await edit(dora, title, { basicData, stateOptions: { needsEvaluation: 1, finishType }, recipients: { user } }))
      .event
  const quests = [{ quest: 'Prices', questType: 'quest', response: 'none' } as const]
  const { ticket } = await attach(dora, { quests, mode: 'alone' })
  const [before, after] = [await made('Menu', { ticket }), await made('Wine')]
  await act(ben, before, 'do', { result: 'Soup' })
  const each = await made('Taste it', {}, 'all', [ben, ann])
  for (const who of [ben, ann]) await act(who, each, 'do')
  activate(dora, '0')
  activate(cem, '0')
  await act(ben, after, 'do')
  const asked = 'SELECT entryID, action, text FROM notifications WHERE userID = ? AND isAsked = 1 AND isOpen = 1'
  expect(db.all(asked, ann)).toEqual([
    { entryID: before.taskID, action: 'doInPart', text: 'Prices · Soup' },
    { entryID: each.taskID, action: 'do', text: '' },
    { entryID: after.taskID, action: 'do', text: '' },
  ])
})

test('a user who leaves declines tasks that they had started, unless nobody else can do them', async () => {
  const { act, create, detail, people, regroup, activate } = await createHotelWithKitchen()
  regroup(dora, [kitchen])
  const [taken, own] = [await create('Taxi', forKitchen), await create('Bread', { recipients: { user: [ben] } })]
  for (const task of [taken, own]) await act(ben, task, 'process')
  activate(ben, '0')
  const states = async (task: typeof own) =>
    (await detail(ann, task)).recipients.map(({ recipientID, stateString }) => [Number(recipientID), stateString])
  expect(await states(taken)).toEqual([[dora, 'inProgress']])
  expect(await states(own)).toEqual([[ben, 'inProcess']])
  expect((await act(ann, own, 'remind', { userID: ben })).error).toBe('No longer works here')
  // New group members can do it, too.
  regroup(ann, [kitchen])
  expect(people('Taxi')).toEqual([`${ann},${dora}`])
})

test('a task that everybody has to do does not wait for users who left, until they are back', async () => {
  const { act, activate, create, detail } = await createHotelWithKitchen()
  const stateOptions = { finishType: 'all' } as const
  const rules = await create('Read the fire rules', { recipients: { user: [ann, ben, dora] }, stateOptions })
  const states = async () => (await detail(ann, rules)).recipients.map(({ stateString }) => stateString).join()
  await act(ann, rules, 'do')
  activate(dora, '0')
  expect(await states()).toBe('done,inProgress,inactive')
  activate(dora, '1')
  expect(await states()).toBe('done,inProgress,inProgress')
  activate(dora, '0')
  // Dora is reactivated first, although Ben was deactivated last.
  activate(ben, '0')
  activate(dora, '1')
  expect(await states()).toBe('done,inactive,inProgress')
  activate(ben, '1')
  activate(dora, '0')
  expect((await act(ben, rules, 'do')).event.stateString).toBe('done')
})

test('if a recipient has left, a task that everybody has to do is done once the other results are confirmed', async () => {
  const { act, activate, create } = await createHotelWithKitchen()
  const stateOptions = { finishType: 'all', needsEvaluation: 1 } as const
  const recipe = await create('Write down a recipe', { recipients: { user: [ben, dora] }, stateOptions })
  await act(ben, recipe, 'do')
  activate(dora, '0')
  expect((await act(ann, recipe, 'finish', { userID: ben })).event.stateString).toBe('done')
})

test('a past occurrence still shows recipients who missed it and have left since', async () => {
  const { act, activate, create, db, detail } = await createHotelWithKitchen()
  const task = await create('Count the till', {
    recipients: { user: [ann, ben, dora] },
    stateOptions: { finishType: 'all' },
    timeOptions: { start: `@${unixNow() + 60}`, repeatType: 'daily' },
  })
  await act(ann, task, 'do')
  db.run('UPDATE taskDays SET deadline = deadline - ?', 2 * secondsPerDay)
  activate(dora, '0')
  const { recipients } = await detail(ann, task)
  expect(recipients.map(({ stateString }) => stateString)).toEqual(['done', 'inProgress', 'inProgress'])
})

test('a user who leaves does not decline past occurrences, but no longer counts as working on them', async () => {
  const { act, activate, create, db, detail } = await createHotelWithKitchen()
  const timeOptions = { start: `@${unixNow() + 60}`, repeatType: 'daily' } as const
  const stateOptions = { needsAcception: 1 } as const
  const task = await create('Measure the pool', { recipients: { user: [ben, dora] }, stateOptions, timeOptions })
  await act(ben, task, 'accept')
  db.run('UPDATE taskDays SET deadline = deadline - ?', 2 * secondsPerDay)
  db.run('DELETE FROM notifications')
  activate(ben, '0')
  const { recipients, history } = await detail(ann, task)
  expect(recipients.map(({ stateString }) => stateString)).toEqual(['pending', 'pending'])
  expect(history.map(({ action }) => action)).toEqual(['accept'])
  expect(db.all('SELECT 1 FROM notifications WHERE dayID = ?', Number(task.dayID))).toEqual([])
})

test('if a result is rejected and its recipient has left, the task goes to the others', async () => {
  const { act, activate, create, follow } = await createHotelWithKitchen()
  const stateOptions = { needsAcception: 1, needsEvaluation: 1 } as const
  const task = await create('Taxi', { recipients: { user: [ben, dora] }, stateOptions })
  await act(ben, task, 'do')
  activate(ben, '0')
  await act(ann, task, 'regress', { userID: ben })
  follow()
  expect(await act(dora, task, 'accept')).toMatchObject({ success: true })
})

test('when a user leaves, others get one notification per shared series, and one for all tasks without another recipient', async () => {
  const { act, activate, create, db, detail, regroup } = await createHotelWithKitchen()
  const daily = {
    start: `@${unixNow() + 60}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 2 * secondsPerDay}`,
  } as const
  const shared = { recipients: { user: [ben, dora] }, stateOptions: { needsAcception: 1 as const }, timeOptions: daily }
  for (const title of ['Water the plants', 'Wake up guests']) {
    const { taskID, repeats } = await detail(ann, await create(title, shared))
    for (const { dayID } of repeats!) await act(ben, { taskID, dayID }, 'accept')
    // Turn this series into the entries of a custom tool.
    if (title === 'Wake up guests') db.run("UPDATE taskDays SET list = 'WAKE' WHERE taskID = ?", taskID)
  }
  await create('Oil the lift', { timeOptions: daily })
  await create('Paint the fence', { timeOptions: { start: `@${unixNow() + secondsPerDay}` } })
  const finished = { recipients: { user: [ben, dora] }, stateOptions: { needsEvaluation: 1 as const } }
  await act(dora, await create('Paint the door', finished), 'do')
  await act(dora, await create('Paint the gate', { recipients: { user: [ben, dora] } }), 'process')
  db.run('DELETE FROM notifications')
  activate(ben, '0')
  // Whenever somebody joins a group, all open tasks are checked again. That must not repeat the notifications.
  regroup(dora, [kitchen])
  regroup(cem, [kitchen])
  const notified = db.all(
    `SELECT userID, title, notifications.text
     FROM notifications JOIN tasks ON tasks.ID = entryID JOIN taskVersions ON taskVersions.ID = versionID
     WHERE action IN ('cancel', 'decline') ORDER BY title DESC, userID`,
  )
  const left = '2 open entries are only for Ben Bo. Please give them to someone else. Oil the lift, Paint the fence'
  expect(notified).toEqual([
    { userID: ann, title: 'Water the plants', text: '' },
    { userID: dora, title: 'Water the plants', text: '' },
    { userID: ann, title: 'Wake up guests', text: '' },
    { userID: dora, title: 'Wake up guests', text: '' },
    { userID: ann, title: 'Oil the lift', text: left },
  ])
})

test('if all recipients of a task leave together, this is reported once, even if their groups change later', async () => {
  const { activate, create, db, edit, follow, regroup } = await createHotelWithKitchen()
  for (const finishType of ['one', 'all'] as const)
    await create(`For ${finishType}`, {
      recipients: { user: [ben, dora] },
      stateOptions: { finishType },
      timeOptions: { start: `@${unixNow() + secondsPerDay}` },
    })
  const missed = {
    start: `@${unixNow() - 3 * secondsPerDay}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() - secondsPerDay}`,
  } as const
  await create('Read the meters', { recipients: { user: [ben] }, timeOptions: missed })
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID IN (?, ?)", ben, dora)
  follow()
  regroup(ben, [])
  const reassignRequests = () => db.all("SELECT userID, text FROM notifications WHERE action = 'cancel' AND isOpen = 1")
  expect(reassignRequests()).toEqual([
    { userID: ann, text: expect.stringContaining('2 open entries are only for Ben Bo') },
  ])
  // Ben is activated again, since he was deactivated by mistake.
  activate(ben, '1')
  expect(reassignRequests()).toEqual([])
  await create('Lift', { recipients: { user: [ben] }, timeOptions: { start: `@${unixNow() + 60}` } })
  // Tasks that users have created for themselves count, too: somebody else may have to do them.
  await edit(ben, 'Pay the tax', { timeOptions: { start: `@${unixNow() + 30}` } })
  activate(ben, '0')
  expect(reassignRequests()).toEqual([
    { userID: ann, text: expect.stringContaining('4 open entries are only for Ben Bo') },
  ])
  activate(ben, '1')
  expect(reassignRequests()).toEqual([])
})

test('dispatchers follow their group; without any, repairs go to their recipients', async () => {
  const { activate, create, db, detail, edit, regroup } = await createHotelWithKitchen()
  const fields = JSON.stringify({ dispatcher: { user: [], group: [kitchen] } })
  db.insert('treeNodes', { tree: 'repairTypes', quorlID: 1, name: 'Seaview', fields, createTime: 1 })
  const repair = await create('Lift', { editOptions: { type: 'REPAIR' }, recipients: { user: [dora] } })
  const handsOut = () => db.all('SELECT userID FROM taskDispatchers')
  regroup(dora, [kitchen])
  regroup(ben, [])
  expect(handsOut()).toEqual([{ userID: dora }])
  expect((await detail(ann, repair)).stateString).toBe('inDispatch')
  regroup(dora, [])
  expect(handsOut()).toEqual([])
  expect((await detail(ann, repair)).stateString).toBe('inProgress')
  expect(db.all("SELECT userID FROM notifications WHERE action = 'assign'")).toEqual([{ userID: dora }])

  // Turn both tasks into repairs without recipients, which somebody has to dispatch.
  regroup(dora, [kitchen])
  for (const who of [ben, ann]) await edit(who, 'Door', { editOptions: { type: 'REPAIR' }, recipients: { user: [] } })
  regroup(dora, [])
  expect(handsOut()).toEqual([{ userID: dora }, { userID: dora }])
  activate(dora, '0')
  expect(handsOut()).toEqual([{ userID: ann }, { userID: ann }])
  // Ann also has to dispatch her own repair.
  expect(db.all("SELECT userID FROM notifications WHERE action = 'dispatchable' AND isOpen = 1")).toEqual([
    { userID: ann },
    { userID: ann },
  ])
})

test('if the dispatcher of a series leaves, recipients are notified only of the last occurrence that was due', async () => {
  const { activate, create, db } = await createHotelWithKitchen()
  const fields = JSON.stringify({ dispatcher: { user: [dora], group: [] } })
  db.insert('treeNodes', { tree: 'repairTypes', quorlID: 1, name: 'Seaview', fields, createTime: 1 })
  const timeOptions = {
    start: `@${unixNow() - 9 * secondsPerDay}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 2 * secondsPerDay}`,
  } as const
  await create('Lift', { editOptions: { type: 'REPAIR' }, timeOptions })
  activate(dora, '0')
  const open = db.all(
    "SELECT userID, action FROM notifications WHERE action IN ('assign', 'dispatchable') AND isOpen = 1",
  )
  expect(open).toEqual([{ userID: ben, action: 'assign' }])
  expect(db.all("SELECT 1 FROM taskDays WHERE state = 'inDispatch'")).toEqual([])
})

test('a user who has dispatched the first task of a series is notified again if the next ones return to them', async () => {
  const { activate, create, db, edit } = await createHotelWithKitchen()
  const fields = JSON.stringify({ dispatcher: { user: [dora], group: [] } })
  db.insert('treeNodes', { tree: 'repairTypes', quorlID: 1, name: 'Seaview', fields, createTime: 1 })
  const timeOptions = {
    start: `@${unixNow() + 60}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 3 * secondsPerDay}`,
  } as const
  const { taskID, dayID } = await create('Lift', {
    editOptions: { type: 'REPAIR' },
    recipients: { user: [] },
    timeOptions,
  })
  activate(dora, '0')
  await edit(ann, 'Lift', { editOptions: { taskID, dayID, type: 'REPAIR', editMode: 'onlyMe' } })
  for (const isActivated of ['1', '0']) activate(dora, isActivated)
  const open = db.all("SELECT userID FROM notifications WHERE action = 'dispatchable' AND isOpen = 1")
  expect(open).toEqual([{ userID: ann }])
})
