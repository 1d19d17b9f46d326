import { expect, test } from 'vitest'
import { complaintAbout, questsToCheck, refusalOf, type Answer, type Answerer, type Attempt } from './answers.ts'
import type { StoredQuest } from './checklists.ts'

const ann: Answerer = { userID: 1, isRecipient: true, isManager: false }
const boss: Answerer = { userID: 9, isRecipient: false, isManager: true }
const answer = (more: Partial<Answer> = {}): Answer => ({
  userID: 1,
  activeUserID: 1,
  state: 'done',
  response: null,
  comment: null,
  createTime: 1000,
  ...more,
})
/** What stands there already says something else. */
const former = (more: Partial<Answer> = {}) => answer({ state: 'problem', comment: 'Broken', ...more })
const attempt = (more: Partial<Attempt> = {}): Attempt => ({
  answer: answer(),
  now: 1000,
  timeLimit: null,
  ...more,
})

test.for<[string, ReturnType<typeof refusalOf>, Attempt, Answer | undefined, Answerer]>([
  ['the first answer', null, attempt(), undefined, ann],
  ['from somebody else', 'userIsNotARecipient', attempt(), undefined, { ...ann, isRecipient: false }],
  [
    'over a colleague’s',
    'noChangeAllowed',
    attempt({ formerTime: 900 }),
    former({ activeUserID: 2, createTime: 900 }),
    ann,
  ],
  ['over one that was taken back', null, attempt(), former({ activeUserID: 2, state: 'unset' }), ann],
  ['by the creator, who saw it', null, attempt({ formerTime: 900 }), former({ createTime: 900 }), boss],
  [
    'by the creator, who did not',
    'otherResponseInMeantime',
    attempt({ formerTime: 800 }),
    former({ createTime: 900 }),
    boss,
  ],
  ['over my own from another device', 'otherResponseInMeantime', attempt(), former({ createTime: 900 }), ann],
  ['the same once more', null, attempt(), answer({ createTime: 900 }), ann],
  ['over my own of this second', null, attempt({ formerTime: 1000 }), former(), ann],
  ['within the time limit', null, attempt({ formerTime: 700, timeLimit: 300 }), former({ createTime: 700 }), ann],
  ['too late', 'noChangeAllowed', attempt({ formerTime: 699, timeLimit: 300 }), former({ createTime: 699 }), ann],
  [
    'in time, but long without a connection',
    null,
    attempt({ formerTime: 900, timeLimit: 300, now: 9000 }),
    former({ createTime: 900 }),
    ann,
  ],
])('refuses an answer or not: %s', ([, expected, one, existing, by]) => {
  expect(refusalOf(one, existing, by)).toBe(expected)
})

const quest = (more: Partial<StoredQuest>): StoredQuest => ({
  ID: 1,
  pos: 1,
  questType: 'quest',
  response: 'none',
  meta: {},
  ...more,
})
const number = quest({ response: 'number', meta: { numberMin: '2,5', numberMax: '8' } })

test.for<[string | null, StoredQuest, Partial<Answer>]>([
  [null, quest({}), {}],
  ['NO_RESPONSE_ALLOWED', quest({}), { response: 'x' }],
  ['NEED_REASON_FOR_SKIP', quest({}), { state: 'skipped' }],
  [null, quest({ questType: 'status' }), { state: 'skipped' }],
  ['PLEASE_ENTER_PROBLEM', quest({}), { state: 'problem' }],
  [null, quest({ questType: 'status' }), { state: 'problem' }],
  ['RESPONSE_REQUIRED', quest({ response: 'required' }), {}],
  ['RESPONSE_REQUIRED', number, { response: 'warm' }],
  ['The number is too small!', number, { response: '0' }],
  ['The number is too big!', number, { response: '8.1' }],
  [null, number, { response: '2.5' }],
  ['RESPONSE_REQUIRED', quest({ response: 'select', meta: { selectOptions: ['A'] } }), { response: 'B' }],
])('complains of %s', ([expected, one, more]) => {
  expect(complaintAbout(one, answer(more))).toBe(expected)
})

test('check-all stops at the next subheading and leaves out what needs a value or a tag', () => {
  const quests = [
    quest({ ID: 1, questType: 'headline' }),
    quest({ ID: 2 }),
    quest({ ID: 3, response: 'required' }),
    quest({ ID: 4, questType: 'checkpoint', meta: { nfcRequired: true } }),
    quest({ ID: 5, questType: 'status' }),
    quest({ ID: 6, questType: 'headline' }),
    quest({ ID: 7 }),
  ]
  const checked = (at: number) => questsToCheck(quests, quests[at]!).map(one => one.ID)
  expect([checked(0), checked(5)]).toEqual([[2, 5], [7]])
})
