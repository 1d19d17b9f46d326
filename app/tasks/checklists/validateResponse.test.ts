import type { Quest, QuestState } from '@api/checklists.ts'
import { expect, it } from 'vitest'
import type { ChecklistRoleMap } from './checklistApi.ts'
import type { ShownAnswer } from './shownAnswers.ts'
import { afterFile, afterText, blockedByReadOnly, completed, toggled, validateResponse } from './validateResponse.ts'

const quest = (fields: Partial<Quest> = {}): Quest => ({ questType: 'quest', response: 'none', ...fields })
const recipients: ChecklistRoleMap = { 5: { roles: ['recipient'] }, 6: { roles: ['creater'] }, 7: { roles: [] } }
const unset: ShownAnswer = { state: 'unset' }
const number = quest({ response: 'number', meta: { numberMin: '0', numberMax: '2,5' } })

it.each<[string, Quest, QuestState, string | undefined, string | undefined]>([
  ['a tap', quest(), 'done', undefined, undefined],
  ['a problem without words', quest(), 'problem', undefined, 'PLEASE_ENTER_PROBLEM'],
  ['a problem of an inspection', quest({ questType: 'status' }), 'problem', undefined, undefined],
  ['a skip without words', quest(), 'skipped', undefined, 'NEED_REASON_FOR_SKIP'],
  ['a skipped inspection', quest({ questType: 'status' }), 'skipped', undefined, undefined],
  ['a needed text that is missing', quest({ response: 'required' }), 'done', '', 'RESPONSE_REQUIRED'],
  ['a choice that is missing', quest({ response: 'select' }), 'done', undefined, 'RESPONSE_REQUIRED'],
  ['an optional text that is missing', quest({ response: 'optional' }), 'done', undefined, undefined],
  ['zero', number, 'done', '0', undefined],
  ['the highest number', number, 'done', '2,5', undefined],
  ['a number above it', number, 'done', '2.6', 'The number is too big!'],
  ['a number below the lowest', number, 'done', '-1', 'The number is too small!'],
])('%s', (_, asked, state, response, expected) => {
  const given = completed(asked, { state, response, comment: '', activeUserID: 5 })
  expect(validateResponse({ recipients }, asked, given, unset)).toBe(expected)
})

it.each([
  ['a recipient', 5, undefined, 'NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK'],
  ['whoever made the entry', 6, undefined, undefined],
  ['somebody who only reads it', 7, 'NOT_ALLOWED_TO_CHECK', 'NOT_ALLOWED_TO_CHECK'],
])('%s may answer, and change the answer of somebody else', (_, activeUserID, first, change) => {
  const validate = (current: ShownAnswer) =>
    validateResponse({ recipients }, quest(), { state: 'done', activeUserID }, current)
  expect([validate(unset), validate({ state: 'skipped', activeUserID: 8 })]).toEqual([first, change])
})

it.each<[Partial<Quest>, QuestState, string, QuestState]>([
  [{ response: 'optional' }, 'unset', 'x', 'done'],
  [{ response: 'optional' }, 'done', '', 'done'],
  [{ response: 'required' }, 'done', '', 'unset'],
  [{ response: 'required' }, 'problem', 'x', 'problem'],
  // Words about an inspection don't pass it.
  [{ response: 'optional', questType: 'status' }, 'unset', 'x', 'unset'],
])('%o: "%s" and the text "%s" make %s', (fields, state, text, expected) => {
  expect(afterText(quest(fields), state, text)).toBe(expected)
})

it.each<[Partial<Quest>, QuestState]>([
  [{}, 'done'],
  [{ response: 'required' }, 'unset'],
  [{ questType: 'checkpoint' }, 'unset'],
  [{ questType: 'status' }, 'unset'],
])('%o: a photo makes it %s', (fields, expected) => {
  expect(afterFile(quest(fields), 'unset')).toBe(expected)
})

it('a tap takes an answer back, or completes it', () => {
  const states: ShownAnswer['state'][] = ['unset', 'process', 'partial', 'done', 'problem', 'skipped']
  expect(states.map(toggled)).toEqual(['done', 'done', 'done', 'unset', 'unset', 'unset'])
})

it('an answer can be changed up to its limit', () => {
  const answer: ShownAnswer = { state: 'done', createTime: 1000 }
  expect([1300, 1301].map(now => blockedByReadOnly(answer, 300, now))).toEqual([false, true])
  expect(blockedByReadOnly(answer, undefined, 9000)).toBe(false)
  expect(blockedByReadOnly({ ...answer, state: 'unset' }, 300, 9000)).toBe(false)
})
