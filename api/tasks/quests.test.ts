import { expect, test } from 'vitest'
import type { Quest, QuestResponse } from './checklists.ts'
import { findAnswerError, isFilled, questsBelow } from './quests.ts'

const quest = (more: Partial<Quest> = {}): Quest => ({ questType: 'quest', response: 'none', ...more })
const number = quest({ response: 'number', meta: { numberMin: '0', numberMax: '2,5' } })
const select = quest({ response: 'select', meta: { selectOptions: ['A'] } })

test.for<[string | undefined, Quest, Partial<QuestResponse>]>([
  [undefined, quest(), {}],
  ['NO_RESPONSE_ALLOWED', quest(), { response: 'x' }],
  ['NEED_REASON_FOR_SKIP', quest(), { state: 'skipped' }],
  [undefined, quest(), { state: 'skipped', comment: 'Guest asleep' }],
  [undefined, quest({ questType: 'status' }), { state: 'skipped' }],
  ['PLEASE_ENTER_PROBLEM', quest(), { state: 'problem' }],
  [undefined, quest({ questType: 'status' }), { state: 'problem' }],
  ['RESPONSE_REQUIRED', quest({ response: 'required' }), {}],
  [undefined, quest({ response: 'optional' }), {}],
  ['RESPONSE_REQUIRED', select, {}],
  ['RESPONSE_REQUIRED', select, { response: 'B' }],
  [undefined, select, { response: 'A' }],
  ['RESPONSE_REQUIRED', number, { response: 'warm' }],
  [undefined, number, { response: '0' }],
  [undefined, number, { response: '2,5' }],
  ['The number is too big!', number, { response: '2.6' }],
  ['The number is too small!', number, { response: '-1' }],
])('the error is %s for item %o, answered with %o', ([expected, one, given]) => {
  expect(findAnswerError(one, { state: 'done', ...given })).toBe(expected)
})

test('a subheading marks the items below it as done, except for those that need a value or a tag', () => {
  const quests = [
    quest({ ID: 1, questType: 'headline' }),
    quest({ ID: 2 }),
    quest({ ID: 3, response: 'required' }),
    quest({ ID: 4, questType: 'checkpoint', meta: { nfcRequired: true } }),
    quest({ ID: 5, questType: 'checkpoint', meta: { nfcRequired: '0' } }),
    quest({ ID: 6, questType: 'headline' }),
    quest({ ID: 7 }),
  ]
  const below = (at: number) => questsBelow(quests, quests[at]!).map(one => one.ID)
  expect([below(0), below(5)]).toEqual([[2, 5], [7]])
})

test.for<[boolean, Partial<Quest>]>([
  [false, { quest: '<p>&nbsp;<br /></p>', meta: [] }],
  [true, { quest: '<p>Towels</p>' }],
  [true, { questType: 'measurement' }],
  [false, { meta: { location: [] } }],
  [true, { meta: { location: 214 } }],
])('isFilled returns %s for %o', ([expected, fields]) => {
  expect(isFilled(quest(fields))).toBe(expected)
})
