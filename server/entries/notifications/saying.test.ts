import { expect, test } from 'vitest'
import { textsOf } from '../../core/texts.ts'
import { hour } from '../../core/time/time.ts'
import type { Action } from '../telling/actions.ts'
import { say } from './saying.ts'

const people = ['Ann', 'Ben', 'Cem', 'Dora']

/** "deny Ben: Ill" is what Ben has done and said; "!" stands before what is asked of her, "-" before what she has seen. */
function notice(told: string) {
  const [, sign, action, name, text = ''] = /^([!-]?)(\w+) (\w+)(?:: (.*))?$/.exec(told)!
  return {
    action: action as Action,
    createrID: people.indexOf(name!),
    text,
    isAsked: sign === '!' ? 1 : 0,
    isOpen: sign === '-' ? 0 : 1,
  } as const
}

function said(notices: string[], inHours = 2) {
  const { headline, words } = say(notices.map(notice), {
    when: { time: inHours * hour },
    where: () => 'Lobby',
    goesOn: () => inHours < 100,
    now: 0,
    time: 'Mon at 10',
    texts: textsOf(''),
    nameOf: userID => people[userID]!,
  })
  return [headline, ...words.map(({ text }) => text)].join(' | ')
}

test.for<[string, string[], string, number?]>([
  ['what was done last', ['edit Ann', 'add Ben'], 'Changed by Ann. Lobby, Mon at 10'],
  [
    'several who did the same',
    ['edit Ann', 'edit Ben', 'edit Ann', 'add Cem'],
    'Changed by Ann, Ben. Lobby, Mon at 10',
  ],
  [
    'what is asked, alone',
    ['edit Ann', '!remind Ben', '!assign Cem'],
    'Reminder from Ben. Assigned to you by Cem. Lobby, Mon at 10',
  ],
  ['what was asked and is seen', ['edit Ann', '-remind Ben'], 'Changed by Ann. Lobby, Mon at 10'],
  ['trouble above news', ['accept Ann', 'deny Ben'], 'Can’t come: Ben. Accepted by Ann. Lobby, Mon at 10'],
  ['trouble once', ['deny Ann', 'accept Cem', 'deny Ben'], 'Can’t come: Ann, Ben. Lobby, Mon at 10'],
  ['trouble that she has seen', ['accept Ann', '-deny Ben'], 'Accepted by Ann. Lobby, Mon at 10'],
  ['a deadline behind all', ['due Ann', 'process Ben'], 'In progress: Ben. Due now. Lobby, Mon at 10'],
  ['a deadline long ago', ['due Ann'], 'Still to be done. Lobby, Mon at 10', -2],
  ['what has begun', ['start Ann'], 'Reminder from Ann. Lobby, Mon at 10', -1],
  [
    'a result to be checked',
    ['!doInPart Ann: Soap'],
    'Result to be checked. Done by Ann. Incomplete checklist. Lobby | Not done: Soap',
  ],
  ['talk, and nothing behind it', ['comment Ann: Yes', 'mention Ben: @you'], 'Comment by Ann | Yes | @you'],
  ['a new time once', ['!move Ann', '!remind Ben'], 'Now on Mon at 10. Are you coming? Reminder from Ben. Lobby'],
  ['a new time that is known', ['-move Ann'], 'Changed by Ann. Lobby, Mon at 10'],
  ['an answer that was for a former time', ['-accept Ann'], 'Accepted by Ann. Lobby'],
  ['all later days', ['editAll Ann'], 'Changed by Ann. Lobby, Mon at 10 and all later dates'],
  ['a series that has ended', ['editAll Ann'], 'Changed by Ann. Lobby, Mon at 10', 200],
  [
    'the words of its headline first, each once, but for what two people wrote',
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
])('a person reads %s', ([, notices, told, inHours]) => expect(said(notices, inHours)).toBe(told))
