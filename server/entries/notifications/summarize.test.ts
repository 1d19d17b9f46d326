import { expect, test } from 'vitest'
import { textsOf } from '../../core/texts.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import type { ActionType } from './actionTypes.ts'
import { summarize } from './summarize.ts'

const people = ['Ann', 'Ben', 'Cem', 'Dora']

/**
 * Parses a notification such as "deny Ben: Ill" into action, user and text. "!" marks an action request, "-" a
 * notification that was read.
 */
function notice(description: string) {
  const [, sign, action, name, text = ''] = /^([!-]?)(\w+) (\w+)(?:: (.*))?$/.exec(description)!
  return {
    action: action as ActionType,
    createrID: people.indexOf(name!),
    text,
    isAsked: sign === '!' ? 1 : 0,
    isOpen: sign === '-' ? 0 : 1,
  } as const
}

function summaryOf(notices: string[], inHours = 2) {
  const { headline, details } = summarize(notices.map(notice), {
    when: { time: inHours * secondsPerHour },
    where: () => 'Lobby',
    goesOn: () => inHours < 100,
    now: 0,
    time: 'Mon at 10',
    texts: textsOf(''),
    nameOf: userID => people[userID]!,
  })
  return [headline, ...details.map(({ text }) => text)].join(' | ')
}

test.for<[string, string[], string, number?]>([
  ['the last action', ['edit Ann', 'add Ben'], 'Changed by Ann. Lobby, Mon at 10'],
  [
    'the same action by several users',
    ['edit Ann', 'edit Ben', 'edit Ann', 'add Cem'],
    'Changed by Ann, Ben. Lobby, Mon at 10',
  ],
  [
    'unread action requests, and nothing else',
    ['edit Ann', '!remind Ben', '!assign Cem'],
    'Reminder from Ben. Assigned to you by Cem. Lobby, Mon at 10',
  ],
  ['an action request that was read', ['edit Ann', '-remind Ben'], 'Changed by Ann. Lobby, Mon at 10'],
  [
    'a problem before the last action',
    ['accept Ann', 'deny Ben'],
    'Can’t come: Ben. Accepted by Ann. Lobby, Mon at 10',
  ],
  [
    'the same problem of two users once',
    ['deny Ann', 'accept Cem', 'deny Ben'],
    'Can’t come: Ann, Ben. Lobby, Mon at 10',
  ],
  ['a problem that was read', ['accept Ann', '-deny Ben'], 'Accepted by Ann. Lobby, Mon at 10'],
  ['a deadline after all else', ['due Ann', 'process Ben'], 'In progress: Ben. Due now. Lobby, Mon at 10'],
  ['a deadline that passed long ago', ['due Ann'], 'Still to do. Lobby, Mon at 10', -2],
  ['an appointment that has begun', ['start Ann'], 'Reminder from Ann. Lobby, Mon at 10', -1],
  [
    'a result to be checked',
    ['!doInPart Ann: Soap'],
    'Result to be checked. Done by Ann. Incomplete checklist. Lobby | Not done: Soap',
  ],
  ['comments, without place and time', ['comment Ann: Yes', 'mention Ben: @you'], 'Comment by Ann | Yes | @you'],
  [
    'a new time without repeating it',
    ['!move Ann', '!remind Ben'],
    'New time: Mon at 10. Are you coming? Reminder from Ben. Lobby',
  ],
  ['a new time that was read', ['-move Ann'], 'Changed by Ann. Lobby, Mon at 10'],
  ['a reply that was for an earlier time', ['-accept Ann'], 'Accepted by Ann. Lobby'],
  ['a change of all later dates', ['editAll Ann'], 'Changed by Ann. Lobby, Mon at 10 and all later dates'],
  ['a series that has ended', ['editAll Ann'], 'Changed by Ann. Lobby, Mon at 10', 200],
  [
    'texts of the headline first, without duplicates, except for comments of two users',
    [
      'comment Ann: Yes',
      'comment Ben: Yes',
      '!vote Cem: Where?',
      '!vote Dora: Where?',
      'edit Ann: How it begins',
      'edit Ben: How it begins',
    ],
    'Vote requested by Cem, Dora. Lobby, Mon at 10 | Where? | Yes | Yes | How it begins',
  ],
])('summarizes %s', ([, notices, expected, inHours]) => expect(summaryOf(notices, inHours)).toBe(expected))
