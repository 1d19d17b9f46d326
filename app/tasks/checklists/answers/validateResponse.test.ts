import type { Quest, QuestState } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import type { ChecklistRoleMap } from '../checklistApi.ts'
import type { ShownAnswer } from './shownAnswers.ts'
import {
  stateAfterFile,
  stateAfterText,
  blockedByReadOnly,
  normalizeAnswer,
  isInvalidNumber,
  stateAfterTap,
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
])('the typed number "%s": %s', (response, expected) => {
  const answer = normalizeAnswer(number, { state: 'done', response, comment: '', activeUserID: 5 })
  expect(validateResponse({ recipients }, number, answer, unset)).toBe(expected)
})

it.each<[string, QuestState, boolean]>([
  ['2,6', 'unset', true],
  ['2,6', 'problem', false],
  ['warm', 'problem', true],
])('the number "%s" in an answer "%s" is invalid: %s', (text, state, expected) => {
  expect(isInvalidNumber(number, text, state)).toBe(expected)
})

it.each([
  ['a recipient', 5, undefined, 'NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK'],
  ['the author', 6, undefined, undefined],
  ['a reader', 7, 'NOT_ALLOWED_TO_CHECK', 'NOT_ALLOWED_TO_CHECK'],
])("%s: result of answering, and of changing somebody else's answer", (_, activeUserID, first, change) => {
  const validate = (current: ShownAnswer) =>
    validateResponse({ recipients }, quest(), { state: 'done', activeUserID }, current)
  expect([validate(unset), validate({ state: 'skipped', activeUserID: 8 })]).toEqual([first, change])
})

it.each<[Partial<Quest>, QuestState, string, QuestState]>([
  [{ response: 'optional' }, 'unset', 'x', 'done'],
  [{ response: 'optional' }, 'done', '', 'done'],
  [{ response: 'required' }, 'done', '', 'unset'],
  [{ response: 'required' }, 'problem', 'x', 'problem'],
  // A text about an inspection doesn't mean that it was passed.
  [{ response: 'optional', questType: 'status' }, 'unset', 'x', 'unset'],
])('%o: "%s" and the text "%s" make %s', (fields, state, text, expected) => {
  expect(stateAfterText(quest(fields), state, text)).toBe(expected)
})

it.each<[Partial<Quest>, QuestState]>([
  [{}, 'done'],
  [{ response: 'required' }, 'unset'],
  [{ questType: 'checkpoint' }, 'unset'],
  [{ questType: 'status' }, 'unset'],
])('%o: a photo makes it %s', (fields, expected) => {
  expect(stateAfterFile(quest(fields), 'unset')).toBe(expected)
})

it('a tap completes an item, or clears its answer', () => {
  const states: ShownAnswer['state'][] = ['unset', 'process', 'partial', 'done', 'problem', 'skipped']
  expect(states.map(stateAfterTap)).toEqual(['done', 'done', 'done', 'unset', 'unset', 'unset'])
})

it('an answer can be changed until its time limit', () => {
  const answer: ShownAnswer = { state: 'done', createTime: 1000 }
  expect([1300, 1301].map(now => blockedByReadOnly(answer, 300, now))).toEqual([false, true])
  expect(blockedByReadOnly(answer, undefined, 9000)).toBe(false)
  expect(blockedByReadOnly({ ...answer, state: 'unset' }, 300, 9000)).toBe(false)
})
