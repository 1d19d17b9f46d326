import type { Quest } from '../../../api/tasks/checklists.ts'
import type { CompletionStatisticAnswer } from '../../../api/tasks/checklistStatistic.ts'
import type { RepeatDaysAnswer } from '../../../api/tasks/taskEditing.ts'
import { expect, test } from 'vitest'
import { secondsPerDay, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { ann, ben, cem, dora, openTaskHotel } from '../fixture.ts'

const quests: Quest[] = [
  { quest: '<p>Morning</p>', questType: 'headline', response: 'none' },
  { quest: '<p>Cold store</p>', questType: 'quest', response: 'number' },
  { quest: '<p>All covered?</p>', questType: 'status', response: 'none' },
]

/** Creates a daily task that began three days ago, with a few answers. */
async function createHotelWithRounds() {
  const hotel = await openTaskHotel()
  const { call, attach, create } = hotel
  const { ticket, checklist } = await attach(ann, { quests })
  const start = `@${unixNow() - 3 * secondsPerDay - secondsPerMinute}`
  const round = await create('Round', {
    basicData: { ticket },
    timeOptions: { start, repeatType: 'daily', rate: 1 },
  })
  const { repeats }: RepeatDaysAnswer = await call(ann, 'tasks2/getRepeats', { taskID: round.taskID })
  const occurrences = repeats.map(({ startDayID: dayID }) => ({ taskID: round.taskID, dayID }))
  const respond = (at: number, questAt: number, answer: object) =>
    call(ben, 'tm2/checklists/respond', {
      checklistID: checklist.ID,
      questID: checklist.quests[questAt]!.ID,
      item: occurrences[at],
      userID: ben,
      activeUserID: ben,
      state: 'done',
      response: null,
      comment: null,
      createTime: unixNow(),
      latestResponseCreateTime: 'unset',
      ...answer,
    })
  await respond(0, 1, { response: '4,5' })
  await respond(0, 2, { state: 'problem', comment: '=1+1' })
  await respond(1, 1, { response: '3' })
  return { ...hotel, occurrences, respond }
}

test('the table of answers covers one or all due occurrences, skips private ones, and escapes formulas', async () => {
  const { call, occurrences, edit } = await createHotelWithRounds()
  const rows = async (userID: number, more: object = {}) => {
    const { csv } = await call(userID, 'tmExport/checklist', { subject: occurrences[0], format: 'csv', ...more })
    return (csv as string)
      .split('\r\n')
      .slice(1)
      .map(row => row.split(',').slice(3, 9).join())
  }
  const answered = [`"Morning","Cold store","Done",4.5,"",""`, `"Morning","All covered?","Problem",,"","'=1+1"`]
  expect(await rows(dora)).toEqual(answered)
  expect(await rows(dora, { withRepeats: true, duration: 'all' })).toHaveLength(8)

  const second = { editOptions: { ...occurrences[1]!, editMode: 'onlyMe' as const }, basicData: { isPublic: 0 } }
  await edit(ann, 'Secret round', { ...second, timeOptions: { start: `@${unixNow() - 2 * secondsPerDay}` } })
  expect(await rows(dora, { withRepeats: true })).toHaveLength(6)
  expect(await rows(ben, { withRepeats: true })).toHaveLength(8)
  expect((await call(cem, 'tmExport/checklist', { subject: occurrences[0] })).errors).toBe('no access')
})

test('a problem at a checkpoint is reported with the location and the follow-up', async () => {
  const { act, app, attach, call, create } = await openTaskHotel()
  const { ticket, checklist } = await attach(ann, {
    quests: ['Stairs', 'Roof'].flatMap((name): Quest[] => [
      { quest: '', questType: 'checkpoint', response: 'none', meta: { location: [{ type: 'tag', name }] } },
      { quest: 'Extinguisher', questType: 'status', response: 'none' },
    ]),
  })
  const walk = await create('Walk', { editOptions: { type: 'WALK' }, basicData: { ticket } })
  const repair = await create('Too old', { editOptions: { type: 'REPAIR' } })
  await act(ben, repair, 'do')
  const meta = { itemType: 'repair', itemID: repair.taskID, dayID: repair.dayID }
  const { ID: questID } = checklist.quests[1]!
  const answer = { checklistID: checklist.ID, questID, item: walk, userID: ben, state: 'problem', meta }
  await call(ben, 'tm2/checklists/respond', answer)
  const { csv } = await call(ben, 'tmExport/checklist', { subject: walk, format: 'csv' })
  expect(csv).toMatch(/"Stairs","","Extinguisher","Problem",.*"Too old, Done, [^"]+"/)
  const statistic = await call(ben, 'tmExport/checklistCompletionStatistic', { subject: walk, groupBy: 'auto' })
  expect(statistic.errorSummary).toEqual([{ quest: 'Stairs: Extinguisher', count: 1 }])
  await act(ben, walk, 'do')
  const notifications = app.db.all("SELECT text FROM notifications WHERE action = 'doInPartWithProblem'")
  expect(notifications).toEqual([{ text: 'Stairs, Roof, Roof: Extinguisher · Stairs: Extinguisher' }])
})

test('the table of answers can include all tasks from the same template', async () => {
  const { app, call, attach, create } = await openTaskHotel()
  const template = { type: 'task', itemType: 'task', kind: 'task', quorlID: 1, createrID: ann, createTime: 1 }
  const texts = { title: '', description: '', words: '', options: '{}' }
  for (const ID of [7, 8]) app.db.insert('templates', { ...template, ...texts, ID, entryID: ID, isDraft: 0 })
  const make = async (title: string, templateID: number, isPublic = 1) => {
    const { ticket } = await attach(ann, { quests })
    return create(title, { basicData: { ticket, templateID, isPublic } })
  }
  const { taskID } = await make('Room 1', 7)
  for (const [title, templateID] of [
    ['Room 2', 7],
    ['Kitchen', 8],
  ] as const)
    await make(title, templateID)
  await make('Room 3', 7, 0)
  const request = { subject: { taskID }, allFromTemplate: true, duration: 'all', format: 'csv' }
  const { csv } = await call(dora, 'tmExport/checklist', request)
  expect(csv.match(/Room \d|Kitchen/g)).toEqual(['Room 1', 'Room 1', 'Room 2', 'Room 2'])
})

test('the completion of the checklists in a series is returned as a statistic and as a PDF', async () => {
  const { call, occurrences, post, enter, respond } = await createHotelWithRounds()
  const ask = (more: object = {}): Promise<CompletionStatisticAnswer> =>
    call(dora, 'tmExport/checklistCompletionStatistic', {
      subject: occurrences[2],
      groupBy: 'auto',
      duration: 'all',
      ...more,
    })
  const { statistics, errorSummary, repeatType } = await ask()
  expect(repeatType).toBe('daily')
  expect(statistics.map(({ questCount, states }) => [questCount, states.done, states.problem])).toEqual([
    [2, 0, 0],
    [2, 0, 0],
    [2, 1, 0],
    [2, 1, 1],
  ])
  expect(statistics[3]).toMatchObject(occurrences[0]!)
  expect(errorSummary).toEqual([{ quest: 'All covered?', count: 1 }])

  const [yesterday] = [statistics[1]!.startDate.split('-').reverse().join('.')]
  expect((await ask({ minDate: yesterday, maxDate: yesterday })).statistics).toHaveLength(1)
  // A future occurrence counts as soon as somebody has answered.
  await respond(5, 2, {})
  expect((await ask()).statistics).toHaveLength(5)

  const filters = { ...occurrences[0], groupBy: 'weekly', duration: 'all', errorSummary: true, itemTitle: 'Round: all' }
  const { rawPayload, headers } = await post(
    '/tmExport/checklistCompletionStatistic/pdf',
    { pdfOption: { format: 'portrait' }, filters },
    enter(dora),
  )
  expect(rawPayload.subarray(0, 5).toString()).toBe('%PDF-')
  expect(headers['content-disposition']).toContain('Round')
})
