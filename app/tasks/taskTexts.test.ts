import { repeatFromEntry } from '@/entries/repeats/repeatRule.ts'
import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import type { ChecklistMeta } from '@api/tasks/checklists.ts'
import type { RepeatRule } from '@api/time/repeats.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { FinishType } from '@api/tasks/taskStates.ts'
import { expect, it, vi } from 'vitest'
import { checklistProgress, isIncomplete } from './checklistProgress.ts'
import { historyOf } from './detail/taskHistory.ts'
import { repeatChoiceText, repeat2Text } from './repeatText.ts'
import { recipientRows, whoText } from './taskPeople.ts'

const at = (day: number, hour = 10) => new Date(2026, 11, day, hour)

it.each<[Partial<RepeatRule>, string]>([
  [{ type: 'noRepeat' }, 'No repeats'],
  [{ type: 'weekly', dayOfWeek: [2] }, 'Every week'],
  [{ type: 'weekly', dayOfWeek: [7, 2] }, 'Every week: Tuesday and Sunday'],
  [{ type: 'daily', rate: 3 }, 'Every 3 days'],
  [{ type: 'monthCount', rate: 2 }, 'Every 2 months, on the third Tuesday'],
  [{ type: 'monthCount', dayInMonth: 31 }, 'Every month, on the last Tuesday'],
  [{ type: 'annual', end: Date.UTC(2030, 0, 31) / 1000 }, 'Every year - ending 31.01.2030'],
  [{ type: 'sometimes' as 'daily' }, ''],
])('describes the rule %j as "%s"', (rule, text) => {
  const repeat = { type: 'daily', rate: 1, ...rule } as RepeatRule
  const deadline = at(15).getTime() / 1000
  expect(repeat2Text({ repeat, deadline })).toBe(text)
})

it.each<RepeatRule>([
  { type: 'monthCount', rate: 2, end: Date.UTC(2030, 0, 31) / 1000 },
  { type: 'weekly', rate: 2, dayOfWeek: [7, 2] },
])('describes the repeat rule of a form like that of an entry', repeat => {
  const deadline = at(15).getTime() / 1000
  expect(repeatChoiceText(repeatFromEntry(repeat, deadline), deadline)).toBe(repeat2Text({ repeat, deadline }))
})

it('names the weekdays of a hotel in another time zone as this device has them', () => {
  vi.spyOn(quorls, 'get').mockReturnValue({ 1: { timezone: 'Pacific/Kiritimati' } } as never)
  const repeat: RepeatRule = { type: 'weekly', rate: 1, dayOfWeek: [1, 3] }
  const deadline = at(15, 23).getTime() / 1000
  expect(repeat2Text({ repeat, deadline, quorlID: 1 })).toBe('Every week: Tuesday and Sunday')
  vi.restoreAllMocks()
})

it('names the weekday of an all-day appointment regardless of the time zone', () => {
  const repeat: RepeatRule = { type: 'monthCount', rate: 1, isAllDay: true }
  const startTime = Date.UTC(2026, 11, 16) / 1000
  expect(repeat2Text({ repeat, startTime })).toBe('Every month, on the third Wednesday')
})

const counted = (finishType: FinishType, counts: Partial<ChecklistMeta>) => ({
  options: { finishType },
  clMeta: { questCount: 0, done: 0, problem: 0, skipped: 0, recipients: 0, ...counts },
})

it.each<[FinishType, Partial<ChecklistMeta>, string | undefined, boolean]>([
  ['one', {}, undefined, false],
  ['one', { questCount: 4 }, '0/4 done', true],
  ['one', { questCount: 3, done: 3, problem: 1, skipped: 1, recipients: 2 }, '3/3 done, 1 problem', false],
  ['all', { questCount: 3, done: 3, problem: 1, skipped: 1, recipients: 2 }, '50% done, 1 problem', true],
  ['all', { questCount: 4, done: 6, recipients: 3 }, '50% done', true],
])('a checklist for "%s" with %j is described as "%s"', (finishType, counts, text, open) => {
  expect(checklistProgress(counted(finishType, counts))?.text).toBe(text)
  expect(isIncomplete(counted(finishType, counts))).toBe(open)
})

it('lists the user first, then recipients with a result, and inactive ones last', () => {
  const entry = {
    options: { finishType: 'all' },
    recipients: [
      { recipientID: 4, stateString: 'inactive' },
      { recipientID: 2, stateString: 'pending' },
      { recipientID: 3, stateString: 'done' },
      { recipientID: 1, stateString: 'pending' },
    ],
    history: [
      { userID: 3, createrID: 3, result: 'first', createTime: 1 },
      { userID: 3, createrID: 3, result: 'New seal', createTime: 2 },
    ],
  } as unknown as TaskEvent
  expect(recipientRows(entry, 1).map(row => [row.recipientID, row.result?.result])).toEqual([
    [1, undefined],
    [3, 'New seal'],
    [2, undefined],
    [4, undefined],
  ])
  expect(historyOf(entry, []).flatMap(({ step }) => step?.result ?? [])).toEqual(['first'])
})

it("lists the recipient who has taken the task before the others, who don't have to do it any more", () => {
  const recipients = ['pending', 'pending', 'inProgress'].map((stateString, recipientID) => ({
    recipientID,
    stateString,
  }))
  const entry = { options: { finishType: 'one' }, recipients, history: [] } as unknown as TaskEvent
  expect(recipientRows(entry, 7).map(row => [row.recipientID, row.isSpared])).toEqual([
    [2, false],
    [0, true],
    [1, true],
  ])
})

it.each<[FinishType, states: string[], text: string, accepted?: number[]]>([
  ['one', ['pending', 'pending', 'pending'], 'Ann +2'],
  ['one', ['pending', 'inProgress', 'pending'], 'Ben'],
  ['one', ['inProgress', 'inProcess', 'inProgress'], 'Ben'],
  ['one', ['inProgress', 'inProcess', 'pending'], 'Ann +1', [2, 1]],
  ['one', ['inProgress', 'inProcess', 'inProgress'], 'Ben', [1, 2, 1]],
  ['one', ['inProgress', 'done', 'pending'], 'Ben', [2, 1]],
  ['all', ['done', 'inProgress', 'pending'], 'Ann +2'],
])('a task for %s of %j is shown as "%s"', (finishType, states, text, accepted) => {
  vi.spyOn(people, 'fromName').mockImplementation(ID => ['Ann', 'Ben', 'Cem'][Number(ID)]!)
  const recipients = states.map((stateString, recipientID) => ({
    recipientID,
    stateString,
    since: accepted?.[recipientID],
  }))
  const options = { finishType, needsAcception: accepted && 1 }
  expect(whoText({ options, recipients } as unknown as TaskEvent)).toBe(text)
})
