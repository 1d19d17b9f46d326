import { expect, test } from 'vitest'
import { rejectionOf, type Answer, type Answerer, type Attempt } from './answers.ts'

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
/** Returns an existing answer that differs from `answer()`. */
const previous = (more: Partial<Answer> = {}) => answer({ state: 'problem', comment: 'Broken', ...more })
const attempt = (more: Partial<Attempt> = {}): Attempt => ({
  answer: answer(),
  previousNote: 'Broken',
  now: 1000,
  timeLimit: undefined,
  ...more,
})

test.for<[string, ReturnType<typeof rejectionOf>, Attempt, Answer | undefined, Answerer]>([
  ['the first answer', null, attempt(), undefined, ann],
  ['from a user who is no recipient', 'userIsNotARecipient', attempt(), undefined, { ...ann, isRecipient: false }],
  [
    'replacing the answer of a colleague',
    'noChangeAllowed',
    attempt({ previousTime: 900 }),
    previous({ activeUserID: 2, createTime: 900 }),
    ann,
  ],
  ['replacing a revoked answer of a colleague', null, attempt(), previous({ activeUserID: 2, state: 'unset' }), ann],
  [
    'by the creator, whose device knew the current answer',
    null,
    attempt({ previousTime: 900 }),
    previous({ createTime: 900 }),
    boss,
  ],
  [
    'by the creator, whose device did not know it',
    'otherResponseInMeantime',
    attempt({ previousTime: 800 }),
    previous({ createTime: 900 }),
    boss,
  ],
  [
    "replacing one's own answer from another device",
    'otherResponseInMeantime',
    attempt(),
    previous({ createTime: 900 }),
    ann,
  ],
  ['the same answer again', null, attempt(), answer({ createTime: 900 }), ann],
  ["replacing one's own answer of the same second", null, attempt({ previousTime: 1000 }), previous(), ann],
  ['within the time limit', null, attempt({ previousTime: 700, timeLimit: 300 }), previous({ createTime: 700 }), ann],
  [
    'after the time limit',
    'noChangeAllowed',
    attempt({ previousTime: 699, timeLimit: 300 }),
    previous({ createTime: 699 }),
    ann,
  ],
  [
    'within the time limit, but queued offline for long',
    null,
    attempt({ previousTime: 900, timeLimit: 300, now: 9000 }),
    previous({ createTime: 900 }),
    ann,
  ],
])('whether an answer is rejected: %s', ([, expected, attempt, existing, by]) => {
  expect(rejectionOf(attempt, existing, by)).toBe(expected)
})
