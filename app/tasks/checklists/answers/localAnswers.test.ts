import type { QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import {
  add,
  noLocalAnswers,
  hold,
  checklistKey,
  postpone,
  reject,
  confirm,
  type LocalAnswers,
  type PendingAnswer,
} from './localAnswers.ts'

let time = 100

/** Creates an answer: "2 done" answers item 2. */
function answer(text: string, place = 'task 1'): PendingAnswer {
  const [questID, state] = text.split(' ') as [string, QuestState]
  const createTime = ++time
  const person = { userID: 5, activeUserID: 5 }
  return {
    key: `${place} ${text} ${createTime}`,
    place,
    apiBase: 'tm2/checklists',
    request: { questID, state, createTime, ...person, checklistID: 1, item: {}, latestResponseCreateTime: 'unset' },
  }
}
const localWith = (...texts: string[]) => texts.map(text => answer(text)).reduce(add, noLocalAnswers)
const stored = (text: string, activeUserID = 5) =>
  ({ ...answer(text).request, item: undefined, activeUserID }) as QuestResponse

const summary = ({ waiting, refused }: LocalAnswers) => ({
  waiting: waiting.map(({ request }) => `${request.questID} ${request.state} < ${request.formerResponse?.state}`),
  refused: refused.map(({ request, reasons }) => `${request.questID} ${request.state}: ${reasons}`),
})

it('keeps the order; the next answer to an item refers to the one that the server has confirmed', () => {
  const local = localWith('1 done', '2 done', '1 unset', '1 done')
  const next = confirm(local, local.waiting[0]!, [stored('1 done')])
  expect(summary(next).waiting).toEqual(['2 done < undefined', '1 unset < done', '1 done < undefined'])
  expect(next.waiting[1]!.request.formerResponse?.createTime).toBe(next.taken[0]!.response.createTime)
})

it('updates held answers in the same way', () => {
  const local = hold(localWith('1 done'), answer('1 unset'))
  const next = confirm(local, local.waiting[0]!, [stored('1 done')])
  expect(next.held[0]!.request.formerResponse?.createTime).toBe(next.taken[0]!.response.createTime)
})

it('finds the next answer to an item even if the server has given the item a new ID', () => {
  const local = localWith('1 done', '1 unset')
  const next = confirm(local, local.waiting[0]!, [stored('21 done')])
  expect(summary(next).waiting).toEqual(['1 unset < done'])
  expect(next.taken.map(({ response }) => response.questID)).toEqual(['21', '1'])
})

it('keeps one rejected answer per item, until the user answers again', () => {
  const first = localWith('1 done', '2 done', '1 problem')
  const second = reject(first, first.waiting[0]!, ['noChangeAllowed'], [stored('1 skipped', 7)])
  // The later answer to the item is still queued, so this rejection isn't shown.
  expect(summary(second)).toEqual({ waiting: ['2 done < undefined', '1 problem < undefined'], refused: [] })
  expect(second.taken.map(({ response }) => response.state)).toEqual(['skipped'])
  const third = reject(second, second.waiting[1]!, ['noChangeAllowed'])
  expect(summary(third)).toEqual({ waiting: ['2 done < undefined'], refused: ['1 problem: noChangeAllowed'] })
  expect(summary(add(third, answer('1 done', 'task 2'))).refused).toHaveLength(1)
  expect(summary(add(third, answer('1 done'))).refused).toEqual([])
})

it('remembers since when answers are delayed: all of them when offline, else those of one checklist', () => {
  const local = add(localWith('1 done', '2 done'), answer('3 done', 'task 2'))
  const times = ({ waiting }: LocalAnswers) => waiting.map(({ responseTime, faults }) => [responseTime, faults])
  const once = postpone(local, local.waiting[0]!, 500, true)
  expect(times(once)).toEqual([
    [500, 1],
    [500, undefined],
    [undefined, undefined],
  ])
  expect(times(postpone(once, local.waiting[0]!, 600, false))).toEqual([
    [500, 1],
    [500, undefined],
    [600, undefined],
  ])
})

it.each([
  ['another title', { taskID: 1, dayID: 2, title: 'b' }, true],
  ['ids as texts', { dayID: '2', taskID: '1', title: 'a' }, true],
  ['another day of the series', { taskID: 1, dayID: 3, title: 'a' }, false],
  ['a to-do', { taskID: 1, dayID: 0, title: 'a' }, false],
])('%s: same checklist or not', (_, subject, isSame) => {
  const place = checklistKey('tm2/checklists', { taskID: 1, dayID: 2, quorlID: 4, title: 'a' })
  expect(checklistKey('tm2/checklists', subject) === place).toBe(isSame)
})
