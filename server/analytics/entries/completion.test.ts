import { afterEach, expect, test, vi } from 'vitest'
import { grantAccess } from '../../core/org/memberRights.ts'
import { ann, ben, dora } from '../../tasks/fixture.ts'
import { at, createNewYearHotel } from './fixture.ts'

afterEach(() => void vi.useRealTimers())

test('averages how complete a checklist was over all occurrences of a task', async () => {
  const { db, attach, call, entry, goTo } = await createNewYearHotel()
  const quests = Array.from({ length: 4 }, () => ({
    questType: 'quest' as const,
    quest: 'Look',
    response: 'none' as const,
  }))
  goTo('30 9:00')
  const checklists = [await attach(ann, { quests }), await attach(ann, { quests }), await attach(ann, { quests })]
  const series = { start: `@${at('31 18:00')}`, repeatType: 'daily' as const }
  const ofList = (list: number, more: object = {}) => ({
    basicData: { ticket: checklists[list]!.ticket, includeInAnalytics: true, ...more },
  })
  const round = await entry('30 9:00', 'WALK', {}, { ...ofList(0), timeOptions: series })
  await entry('31 9:00', 'TASK', {}, { ...ofList(1), recipients: { user: [ann] } })
  await entry('31 9:00', 'TASK')
  await entry('30 9:00', 'WALK', {}, { ...ofList(2, { includeInAnalytics: false }), timeOptions: series })

  const occurrences = db.all<{ dayID: number }>(
    'SELECT dayID FROM taskDays WHERE taskID = ? ORDER BY dayID',
    Number(round.taskID),
  )
  const answer = (day: number, quest: number) =>
    call(ben, 'tm2/checklists/respond', {
      checklistID: checklists[0]!.checklist.ID,
      questID: checklists[0]!.checklist.quests[quest]!.ID,
      state: 'done',
      item: { taskID: round.taskID, dayID: occurrences[day]!.dayID },
    })
  const ask = (more: object = {}) =>
    call(ann, 'tasks2/getStatistics', { quorls: [1], minDate: at('31 0:00') + 0.5, maxDate: at('1 23:59'), ...more })
  goTo('1 9:00')
  for (const quest of [0, 1, 2, 3]) await answer(0, quest)
  // This evening's walkthrough isn't due yet.
  expect(await ask({ types: ['WALK'] })).toMatchObject({ result: [{ total: 4, done: 4 }], pendingScheduled: 2 })
  goTo('1 20:00')
  for (const quest of [0, 1]) await answer(1, quest)
  goTo('10 9:00')

  const rounds = { taskID: round.taskID, quorlID: 1, title: round.title, total: 4, done: 3 }
  expect(await ask()).toEqual({
    success: true,
    result: [expect.objectContaining({ total: 4, done: 0 }), rounds],
    all: { total: 8, done: 3 },
    pendingScheduled: 2,
    count: 2,
  })
  expect((await ask({ types: ['WALK'] })).result).toEqual([rounds])
  expect((await ask({ repeated: true, types: [], checklist: null })).result).toEqual([rounds])
  expect((await ask({ checklist: false })).result).toMatchObject([{ total: 0, done: 0 }])
  expect(await call(ben, 'tasks2/getStatistics', { quorls: [1], minDate: 0, maxDate: 1 })).toHaveProperty('error')

  // Users who may not read a task see how complete it was, but not its title.
  const all = await ask()
  db.run('UPDATE taskDays SET isPublic = 0')
  grantAccess(db, 1, null, { analytics: ['read'] })
  const asked = { quorls: [1], minDate: at('31 0:00'), maxDate: at('1 23:59') }
  expect(await call(dora, 'tasks2/getStatistics', asked)).toEqual({
    ...all,
    result: all.result.map((row: object) => ({ ...row, title: undefined })),
  })
})
