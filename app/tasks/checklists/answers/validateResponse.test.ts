import type { Quest, QuestState } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import type { ChecklistRoleMap } from '../checklistApi.ts'
import type { ShownAnswer } from './shownAnswers.ts'
import {
  afterFile,
  afterText,
  blockedByReadOnly,
  completed,
  isWrongNumber,
  toggled,
  validateResponse,
} from './validateResponse.ts'

const quest = (fields: Partial<Quest> = {}): Quest => ({ questType: 'quest', response: 'none', ...fields })
const recipients: ChecklistRoleMap = { 5: { roles: ['recipient'] }, 6: { roles: ['creater'] }, 7: { roles: [] } }
const unset: ShownAnswer = { state: 'unset' }
const number = quest({ response: 'number', meta: { numberMin: '0', numberMax: '2,5' } })

it.each<[string, string | undefined]>([
  ['0', undefined],
  ['2,5', undefined],
  ['2.6', 'The number is too big!'],
  ['warm', 'RESPONSE_REQUIRED'],
  ['', undefined],
])('the number "%s" as it was typed: %s', (response, expected) => {
  const given = completed(number, { state: 'done', response, comment: '', activeUserID: 5 })
  expect(validateResponse({ recipients }, number, given, unset)).toBe(expected)
})

it.each<[string, QuestState, boolean]>([
  ['2,6', 'unset', true],
  ['2,6', 'problem', false],
  ['warm', 'problem', true],
])('the number "%s" of an answer that is "%s" is wrong: %s', (text, state, expected) => {
  expect(isWrongNumber(number, text, state)).toBe(expected)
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
