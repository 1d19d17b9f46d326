import { expect, test } from 'vitest'
import { refusalOf, type Answer, type Answerer, type Attempt } from './answers.ts'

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
  formerNote: 'Broken',
  now: 1000,
  timeLimit: undefined,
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
