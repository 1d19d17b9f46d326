import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { taskSeriesKind } from './changing/series.ts'
import { addDueOccurrences } from './series/addOccurrences.ts'
import { ann, ben, cem, dora, openTaskHotel, type Changes } from './fixture.ts'

const inDays = (days: number) => `@${unixNow() + days * secondsPerDay}`

test('a result that needs evaluation: the task is done once its creator has confirmed it', async () => {
  const { create, act, detail, call } = await openTaskHotel()
  const task = await create('Tap drips', {
    stateOptions: { needsResult: true, needsEvaluation: true, privateResult: true },
  })

  const { event } = await act(ben, task, 'do', { userID: ben, result: '<p>New <b>seal</b><script>x()</script></p>' })
  expect(event.stateString).toBe('inEvaluation')
  expect((await act(ben, task, 'finish')).errors).toBe('INVALID_ACTION')
  const finished = await act(ann, task, 'finish', { userID: ben })
  expect(finished.event.stateString).toBe('done')

  const { history } = await detail(ann, task)
  expect(history.map(({ action, createrID, result }) => [action, createrID, result])).toEqual([
    ['do', ben, '<p>New <b>seal</b></p>'],
    ['finish', ann, undefined],
  ])
  expect((await detail(dora, task)).history[0]?.result).toBeUndefined()
  const { notifications } = await call(ben, 'notifications.json', {})
  expect(notifications).toMatchObject([
    { itemTitle: 'Tap drips', itemType: 'todoEvent', info: { taskID: task.taskID } },
  ])
})

test('making results private hides their text in the notifications and activities of others', async () => {
  const { create, edit, act, call } = await openTaskHotel()
  const forBoth = { recipients: { user: [ben, dora] }, stateOptions: { finishType: 'all' as const } }
  const { taskID, dayID } = await create('Tap drips', forBoth)
  await act(ben, { taskID, dayID }, 'do', { userID: ben, result: '<p>New seal</p>' })
  const isMentioned = async (who: number, path: string) =>
    JSON.stringify(await call(who, path, {})).includes('New seal')
  const places = [ann, dora].flatMap(who => ['notifications/all', 'activities.json'].map(path => [who, path] as const))
  const mentions = () => Promise.all(places.map(place => isMentioned(...place)))
  expect(await mentions()).toEqual([true, true, true, true])
  const stateOptions = { ...forBoth.stateOptions, privateResult: true }
  await edit(ann, 'Tap drips', { ...forBoth, editOptions: { taskID, dayID }, stateOptions })
  expect(await mentions()).toEqual([true, true, false, false])
})

test('a status action resolves the notifications of its user; others see only the latest step', async () => {
  const { act, call, create } = await openTaskHotel()
  const headlinesFor = async (userID: number) => {
    const { notifications } = await call(userID, 'notifications.json', {})
    return notifications.map(({ headline }: { headline: string }) => headline)
  }
  const task = await create('Pillows', { stateOptions: { needsAcception: true }, recipients: { user: [ben, dora] } })
  await act(ben, task, 'accept')
  expect(await headlinesFor(ben)).toEqual([])
  await act(dora, task, 'accept')
  await act(ben, task, 'do')
  expect(await headlinesFor(ann)).toEqual([expect.stringMatching(/^Done by Ben/)])
})

test('saving a task without changes adds nothing to its edit history', async () => {
  const { create, edit, call } = await openTaskHotel()
  const { taskID, dayID } = await create('Tap drips')
  for (const [title, count] of [
    ['Tap drips', 0],
    ['Tap leaks', 1],
  ] as const) {
    await edit(ann, title, { editOptions: { taskID, dayID } })
    expect((await call(ann, 'tasks2/detail', { taskID, dayID })).updateHistory).toHaveLength(count)
  }
})

test('the edit history of an occurrence shows no edits that were made for other occurrences', async () => {
  const { act, app, create, edit, call } = await openTaskHotel()
  const timeOptions = { start: `@${unixNow() + 60}`, repeatType: 'daily' } as const
  const { taskID } = await create('Measure the pool', { timeOptions })
  const occurrences = app.db.all<{ dayID: number; deadline: number }>(
    'SELECT dayID, deadline FROM taskDays WHERE taskID = ? ORDER BY dayID LIMIT 5',
    taskID,
  )
  await act(ben, { taskID, dayID: occurrences[3]!.dayID }, 'do')
  for (const [at, editMode] of [
    [1, 'onlyMe'],
    [2, 'future'],
  ] as const) {
    const { dayID, deadline } = occurrences[at]!
    const time = { ...timeOptions, start: `@${deadline}` }
    await edit(ann, `Changed ${at}`, { editOptions: { taskID, dayID, editMode }, timeOptions: time })
  }
  const histories = occurrences.map(
    async ({ dayID }) => (await call(ben, 'tasks2/detail', { taskID, dayID })).updateHistory,
  )
  expect((await Promise.all(histories)).map(({ length }) => length)).toEqual([0, 1, 1, 0, 1])
})

test('if two recipients accept a task at the same time, only one succeeds', async () => {
  const { create, act, detail } = await openTaskHotel()
  const task = await create('Taxi', { stateOptions: { needsAcception: true }, recipients: { user: [ben, dora] } })
  const answers = await Promise.all([act(ben, task, 'accept'), act(dora, task, 'accept')])
  expect(answers.map(answer => answer.success)).toEqual([true, false])
  expect(answers[1].errors).toBe('INVALID_ACTION')
  const { history, recipients } = await detail(ann, task)
  expect(history).toHaveLength(1)
  expect(recipients.map(recipient => recipient.stateString)).toEqual(['inProgress', 'pending'])
})

test('a queued action counts from the tap, and is rejected if the task was reopened since', async () => {
  const { app, create, act, detail } = await openTaskHotel()
  const task = await create('Tap drips')
  const createTime = unixNow() - 3600
  const { event } = await act(ben, task, 'do', { result: 'New seal', createTime })
  expect(event.history).toMatchObject([{ action: 'do', result: 'New seal', createTime }])
  expect(app.db.get('SELECT stateTime FROM taskDays')).toEqual({ stateTime: createTime })
  await act(ann, task, 'reopen', { userID: ben })
  expect((await act(ben, task, 'do', { result: 'New seal', createTime })).errors).toBe('INVALID_ACTION')
  expect((await detail(ben, task)).stateString).toBe('inProgress')
})

test('"Begin" succeeds even if the task is already in progress', async () => {
  const { create, act } = await openTaskHotel()
  const task = await create('Tap drips')
  await act(ben, task, 'process')
  const { success, event } = await act(ben, task, 'process')
  expect([success, event?.history.length]).toEqual([true, 1])
})

test('revoking "done for all" leaves recipients alone who had completed the task themselves', async () => {
  const { create, act } = await openTaskHotel()
  const task = await create('Read the rules', {
    stateOptions: { finishType: 'all' },
    recipients: { user: [ann, ben, dora] },
  })
  const states = async (userID: number, action: string, forWhom: number | 'global') =>
    (await act(userID, task, action, { userID: forWhom })).event.recipients.map(
      ({ stateString }: { stateString: string }) => stateString,
    )
  await act(ben, task, 'do')
  expect(await states(ann, 'do', 'global')).toEqual(['done', 'done', 'done'])
  expect(await states(ann, 'reopen', 'global')).toEqual(['inProgress', 'done', 'inProgress'])
})

test('a user who only observed a task loses access when it becomes private', async () => {
  const { app, create, call, detail, edit } = await openTaskHotel()
  const timeOptions = { start: `@${unixNow() + 60}`, repeatType: 'daily' } as const
  const { taskID, dayID } = await create('Who takes my shift?', { timeOptions })
  const { next } = app.db.get<{ next: number }>(
    'SELECT min(dayID) AS next FROM taskDays WHERE dayID > ?',
    Number(dayID),
  )!
  const occurrences = [dayID, next].map(id => ({ taskID, dayID: id }))
  for (const place of occurrences) await call(dora, 'tasks2/observe', place)
  const change = (observers: object) =>
    edit(ann, 'I am pregnant', {
      editOptions: { taskID, dayID, editMode: 'future' },
      timeOptions,
      basicData: { isPublic: 0 },
      observers,
    })
  const titles = () => Promise.all(occurrences.map(async place => (await detail(dora, place))?.title))
  await change({ user: [dora] })
  expect(await titles()).toEqual(['I am pregnant', 'I am pregnant'])
  await change({})
  expect(await titles()).toEqual([undefined, undefined])

  await edit(ann, 'For all', { editOptions: { taskID, dayID, editMode: 'future' }, timeOptions })
  for (const place of occurrences) await call(dora, 'tasks2/observe', place)
  await change({})
  expect(await titles()).toEqual([undefined, undefined])
})

test('a private task is invisible to users who are not involved', async () => {
  const { create, call, titles, detail, app } = await openTaskHotel()
  const { taskID, dayID } = await create('Secret party', { basicData: { isPublic: 0 } })
  const place = { taskID, dayID }
  expect((await call(ben, 'tasks2/detail', place)).success).toBe(true)
  expect((await call(dora, 'tasks2/detail', place)).errors).toBe('no access')
  expect(
    (await call(dora, 'tasks2/comments/create', { ...place, text: 'Hm', contentType: 'text/plain' })).success,
  ).toBe(false)
  expect((await call(dora, 'tasks2/observe', place)).success).toBe(false)
  expect(await titles(dora, { filter: 'all' })).toEqual([])

  const open = await create('Open day')
  const { ticket } = await call(ann, 'tasks/attachement/getTicket', {})
  const directlyAddTo = { type: 'TASK', taskID: open.taskID, dayID: open.dayID }
  const reference = {
    ticket,
    hidden: true,
    role: 'TASK/followUp',
    item: { ...place, title: 'Secret party' },
    directlyAddTo,
  }
  expect((await call(ann, 'tasks/attachement/addRef', reference)).success).toBe(true)
  expect((await detail(ben, open)).attachements).toMatchObject([{ title: 'Secret party' }])
  expect((await detail(dora, open)).attachements).toEqual([])
  expect(JSON.stringify(await call(dora, 'tasks2.json', {}))).not.toContain('party')
  expect((await call(dora, 'sphinxSearch.json', { q: 'party', type: 9 })).results).toEqual([])
  expect((await call(cem, 'tasks2/detail', place)).errors).toBe('no access')
  expect((await call(ann, 'tasks2/detail', { taskID: 99, dayID: 0 })).errors).toBe('NO_EVENT_FOUND')

  app.db.run("UPDATE memberships SET states = 'external,noTasks' WHERE userID = ?", ben)
  expect((await call(ben, 'tasks2/detail', place)).errors).toBe('no access')
  expect(await titles(ben, { filter: 'my' })).toEqual([])
})

test('a recipient who is removed from a private task loses access; one who declined it does not', async () => {
  const { act, app, call, create, detail, edit } = await openTaskHotel()
  const basicData = { isPublic: 0 }
  const series: Changes = { timeOptions: { start: inDays(1), repeatType: 'daily' }, basicData }
  for (const more of [{ basicData }, series]) {
    const task = await create('Secret party', { ...more, recipients: { user: [ben] }, observers: { user: [dora] } })
    const change = (changes: Changes) =>
      edit(ann, 'Party', { ...more, editOptions: { ...task, type: 'TASK', editMode: 'future' }, ...changes })
    const days = [task, ...((await detail(ann, task)).repeats?.slice(0, 1) ?? [])]
    const readers = async () => {
      const found = await Promise.all(days.flatMap(occurrence => [ben, dora].map(userID => detail(userID, occurrence))))
      return found.map(Boolean)
    }
    const comment = (userID: number) =>
      call(userID, 'tasks2/comments/create', { ...days[0], text: 'Cake?', contentType: 'text/plain' })
    expect((await comment(ben)).success).toBe(true)
    await act(ben, task, 'cancel')
    expect(await readers()).toEqual(days.flatMap(() => [true, true]))
    await change({ recipients: { user: [dora] }, observers: { user: [ben] } })
    expect(await readers()).toEqual(days.flatMap(() => [true, true]))
    await change({ recipients: { user: [ann] }, observers: { user: [] } })
    expect(await readers()).toEqual(days.flatMap(() => [false, false]))
    app.db.run('DELETE FROM notifications')
    expect((await comment(ann)).success).toBe(true)
    expect(app.db.all('SELECT userID FROM notifications')).toEqual([])
  }
})

test('forms suggest only tags of tasks that the user may read', async () => {
  const { as, create, get } = await openTaskHotel()
  await create('Lamp', { basicData: { tags: 'lobby,Light' } })
  await create('Party', { basicData: { tags: 'secret,lobby', isPublic: 0 } })
  const tagsFor = async (userID: number, path: string) =>
    (await get(`/${path}/getTagCloud`, as(userID))).json().tagCloud
  expect(await tagsFor(ben, 'tasks2')).toEqual({ lobby: 2, Light: 1, secret: 1 })
  expect(await tagsFor(dora, 'tasks2')).toEqual({ lobby: 1, Light: 1 })
  expect(await tagsFor(cem, 'tasks2')).toEqual({})
  expect(await tagsFor(ben, 'calendar2')).toEqual({})
})

test('the form can exclude a task from the analytics, and other edits do not change that', async () => {
  const { create, detail, edit } = await openTaskHotel()
  const task = await create('Round', { basicData: { includeInAnalytics: true } })
  const counts = async (basicData: object) => {
    await edit(ann, 'Round', { editOptions: { taskID: task.taskID, dayID: task.dayID }, basicData })
    return (await detail(ann, task)).includeInAnalytics
  }
  expect([await counts({}), await counts({ includeInAnalytics: false }), await counts({})]).toEqual([
    true,
    false,
    false,
  ])
})

test('a series is created, and its occurrences are edited, moved and deleted alone or with all later ones', async () => {
  const { create, edit, call, act, titles, detail, app } = await openTaskHotel()
  const daily = { start: inDays(0), repeatType: 'daily', rate: 1, repeatEndDate: inDays(4) } as const
  const first = await create('Count the cash', { timeOptions: daily })
  const shown = { filter: 'all', showDone: 1 }
  expect(await titles(ben, shown)).toHaveLength(5)
  const days = [first, ...(await detail(ann, first)).repeats!]

  await act(ben, days[3]!, 'do')
  const third = { editOptions: { ...days[2]!, editMode: 'future' } } as const
  await edit(ann, 'Count the safe', { ...third, timeOptions: { ...daily, start: `@${days[2]!.deadline}` } })
  expect(await titles(ben, shown)).toEqual([
    'Count the cash',
    'Count the cash',
    'Count the safe',
    // The fourth occurrence is already done, so it keeps its title.
    'Count the cash',
    'Count the safe',
  ])

  const second = { editOptions: { ...days[1]!, editMode: 'onlyMe' } } as const
  const moved = await edit(ann, 'Count twice', { ...second, timeOptions: { start: `@${days[4]!.deadline}` } })
  expect(moved).toMatchObject({ errors: ['DAYID_COLLISION'], errorInfo: { appointment2: { name: 'Count the safe' } } })
  await edit(ann, 'Count twice', { ...second, timeOptions: { start: `@${days[1]!.deadline}` } })
  expect((await titles(ben, shown)).slice(0, 3)).toEqual(['Count the cash', 'Count twice', 'Count the safe'])

  const remove = (at: number, editMode: string) =>
    call(ann, 'tasks2/delete', { editOptions: { ...days[at]!, editMode } })
  expect((await remove(1, 'onlyMe')).success).toBe(true)
  // A repeated request must not delete another occurrence.
  expect((await remove(1, 'onlyMe')).errors).toBe('NO_EVENT_FOUND')
  await remove(2, 'future')
  expect(await titles(ben, shown)).toEqual(['Count the cash', 'Count the cash'])

  const template = await create('Count it', { editOptions: { type: 'TASK_TEMPLATE' }, timeOptions: daily })
  expect(await detail(ann, template)).toMatchObject({ repeat: { type: 'daily' }, repeats: [] })
  addDueOccurrences(app.db, taskSeriesKind)
  expect((await detail(ann, template)).repeats).toEqual([])

  const sinceLongAgo = await create('Feed the cat', { timeOptions: { ...daily, start: '@631152000' } })
  const all = (await detail(ann, sinceLongAgo)).repeats!
  expect(all.length).toBeLessThan(50)
  expect((await detail(ann, all.at(-1)!)).repeats).toEqual(all.slice(-26, -1))
})

test('invalid recipients, titles and quorls are rejected or replaced in a new task', async () => {
  const { edit, app } = await openTaskHotel()
  app.db.run("DELETE FROM rights WHERE module = 'tasks' AND action = 'createOther'")
  const own = await edit(ben, 'For Dora', { recipients: { user: [dora] } })
  expect(own.event.realRecipients).toEqual({ user: [ben], group: [] })
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", dora)
  expect((await edit(ann, 'Too late', { recipients: { user: [dora] } })).errors).toEqual(['NO_VALID_USER_LEFT'])
  expect((await edit(ann, 'x'.repeat(251))).errors).toEqual(['HEADLINE_TOO_LONG'])
  expect((await edit(cem, 'From next door')).success).toBe(false)
})

test('a repair with a dispatcher waits until they choose the recipients', async () => {
  const { edit, act, detail, call, titles, app } = await openTaskHotel()
  const fields = JSON.stringify({ dispatcher: { user: [dora], group: [] } })
  app.db.run(
    "INSERT INTO treeNodes (ID, tree, quorlID, name, fields, createTime) VALUES (9, 'repairTypes', 1, 'Seaview', ?, 1)",
    fields,
  )
  const repair = { editOptions: { type: 'REPAIR' }, stateOptions: { needsAcception: true } }
  const { event } = await edit(ben, 'Lift stuck', { ...repair, recipients: { user: [ann] } })
  expect(event.stateString).toBe('inDispatch')
  expect((await act(ben, event, 'do')).errors).toBe('INVALID_ACTION')
  expect(Object.keys((await detail(dora, event)).actions!.elements)).toEqual(['global'])

  const { taskID, dayID } = event
  const released = await edit(dora, 'Lift stuck', {
    ...repair,
    editOptions: { type: 'REPAIR', taskID, dayID },
    recipients: { user: [ben] },
  })
  expect(released.event.stateString).toBe('inProgress')
  await call(ben, 'tasks2/comments/create', { taskID, dayID, text: 'Who has the key?', contentType: 'text/plain' })
  expect(app.db.all("SELECT userID FROM notifications WHERE action = 'comment'")).toEqual([{ userID: dora }])

  app.db.run(
    'UPDATE quorls SET options = ?',
    JSON.stringify({ repairParkingStates: { parts: { type: 'parts', label: 'Parts' } } }),
  )
  const park = (state: string) =>
    call(ben, 'tasks2/setSecondaryState', { taskID, dayID, state, reason: '<p>Friday</p>' })
  expect((await park('nonsense')).success).toBe(false)
  expect((await park('parts')).success).toBe(true)
  const parked = (parkingState: string) => titles(ben, { filter: 'all', parkingState }, 'tasks2/repairs.json')
  // This action was queued offline before the repair was parked, so it doesn't resume the repair.
  await act(ben, event, 'process', { createTime: Math.round(Date.now() / 1000) - 60 })
  expect([await parked('notParked'), await parked('parkingOnly')]).toEqual([[], ['Lift stuck']])
  app.db.run("UPDATE taskRecipients SET state = 'inProgress'")
  await act(ben, event, 'process')
  expect([await parked('notParked'), await parked('parkingOnly')]).toEqual([['Lift stuck'], []])
  expect((await detail(ben, event)).history.flatMap(({ reason }) => reason ?? [])).toEqual(['Parts: <p>Friday</p>'])
})

test('a task that was done for all reopens when a recipient is added, and can be done again', async () => {
  const { create, edit, act } = await openTaskHotel()
  const stateOptions = { finishType: 'all' } as const
  const task = await create('Sign the list', { stateOptions, recipients: { user: [ben, dora] } })
  const close = async () => (await act(ann, task, 'do', { userID: 'global' })).event.stateString
  expect(await close()).toBe('done')
  const { event } = await edit(ann, 'Sign the list', {
    editOptions: { taskID: task.taskID, dayID: task.dayID },
    stateOptions,
    recipients: { user: [ann, ben, dora] },
  })
  expect([event.stateString, await close()]).toEqual(['inProcess', 'done'])
})

test('list filters return the right tasks, and pages have no gaps', async () => {
  const { create, act, titles, call } = await openTaskHotel()
  const deadline = (days: number) =>
    ({ basicData: { deadlineType: 'deadline' }, timeOptions: { start: inDays(days) } }) as const
  await create('To-do')
  const late = await create('Late', deadline(-30))
  // A task in progress can be overdue, too.
  await act(ben, late, 'process')
  await create('Today', deadline(0.01))
  const next = await create('Next week', { ...deadline(7), recipients: { user: [dora] } })
  await act(ben, await create('Done', deadline(-1)), 'do')
  const text = (days: number) =>
    new Date((unixNow() + days * secondsPerDay) * 1000).toISOString().slice(0, 10).split('-').reverse().join('.')
  const period = { periodStart: text(-14), periodEnd: text(3) }

  const cases: [object, string[]][] = [
    [{ filter: 'all', ...period }, ['To-do', 'Late', 'Today']],
    [{ filter: 'all', ...period, showDone: '1' }, ['To-do', 'Late', 'Today', 'Done']],
    [{ filter: 'all', ...period, showExpired: '0' }, ['To-do', 'Today']],
    [{ taskGroupID: late.taskID, periodStart: text(-31), periodEnd: text(3), showExpired: '0' }, ['Late']],
    [{ filter: 'all', state: 'done' }, ['Done']],
    [{ filter: 'forMe' }, ['To-do', 'Late', 'Today']],
    [{ filter: 'byMe' }, []],
    [{ filter: 'all', userID: dora }, ['Next week']],
    [{ filter: 'all', type: 'TODO' }, ['To-do']],
    [{ filter: 'all', state: 'expired' }, ['Late']],
    [{ filter: 'my', ...period, singleItem: 1, taskID: next.taskID, dayID: next.dayID }, ['Next week']],
  ]
  for (const [request, expected] of cases) expect(await titles(ben, request), JSON.stringify(request)).toEqual(expected)

  const untilThen = await call(ben, 'tasks2.json', { filter: 'all', showDone: 1, ...period })
  const later = await call(ben, 'tasks2.json', { filter: 'all', showDone: 1, first: untilThen.next })
  expect(later.events[0]).toMatchObject({ title: 'Next week' })

  for (let at = 0; at < 30; at++) await create(`More ${at}`)
  const seen: string[] = []
  let first: string | undefined
  do {
    const chunk = await call(ben, 'tasks2.json', { filter: 'all', showDone: 1, ...(first && { first }) })
    seen.push(...chunk.events.map((event: { title: string }) => event.title))
    first = chunk.showMore ? chunk.next : undefined
  } while (first)
  expect(seen).toHaveLength(35)
  expect(new Set(seen)).toHaveLength(35)
})
