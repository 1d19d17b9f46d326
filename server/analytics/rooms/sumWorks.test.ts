import { expect, test } from 'vitest'
import type { PastWork } from './jobs.ts'
import type { WorkSum } from './schema.ts'
import { sumWorks } from './sumWorks.ts'

const [ben, cem, supervisor] = [2, 3, 4]
type Step = [status: PastWork['changes'][number]['newStatus'], userID: number | null, hour: number, conditions?: string]

/** A room for which a guest stays and which Ben has, unless it is said otherwise. */
const work = (status: PastWork['status'], steps: Step[], more: Partial<PastWork> = {}): PastWork => ({
  ID: 1,
  unitID: 1,
  routineType: 'housekeeping',
  status,
  conditions: 'stay',
  flags: '',
  credits: 5,
  holders: [{ userID: ben, createTime: 1 }],
  changes: steps.map(([newStatus, userID, hour, conditions = 'stay']) => ({
    newStatus,
    userID,
    conditions,
    createTime: hour * 3600,
  })),
  ...more,
})

const cases: [what: string, PastWork, who: number, Partial<Record<WorkSum, number>>][] = [
  [
    'who finishes it has done it',
    work(
      'done',
      [
        ['in_progress', ben, 8],
        ['paused', ben, 9],
        ['in_progress', cem, 10],
        ['done', cem, 10.5],
      ],
      {
        holders: [
          { userID: ben, createTime: 1 },
          { userID: cem, createTime: 9.5 * 3600 },
        ],
      },
    ),
    cem,
    { cleanDoneStay: 1, cleanWorkers: 1, creditsDone: 5 },
  ],
  [
    'who only says that a room is clean has not cleaned it',
    work('done', [['done', supervisor, 9]]),
    ben,
    { cleanDoneStay: 1, cleanTimedStay: 0, creditsDone: 5 },
  ],
  [
    'a room that is cleaned for a guest who then leaves is cleaned again',
    work(
      'done',
      [
        ['in_progress', ben, 8],
        ['done', ben, 8.5],
        ['open', null, 12, 'checkout'],
        ['in_progress', ben, 13, 'checkout'],
        ['done', ben, 14, 'checkout'],
      ],
      { conditions: 'checkout', flags: 'hasDeparture' },
    ),
    ben,
    { cleanToDo: 2, cleanDoneStay: 1, cleanSecondsStay: 1800, cleanDoneCheckout: 1, cleanSecondsCheckout: 3600 },
  ],
  [
    'whose guest left the day before',
    work('open', [], { conditions: 'checkout' }),
    ben,
    { cleanHadPrevious: 1, cleanHadCheckout: 0 },
  ],
  [
    'who forgot to say that she was through tells nothing of how long it took',
    work('done', [
      ['in_progress', ben, 8],
      ['done', ben, 15],
    ]),
    ben,
    { cleanDoneStay: 1, cleanTimedStay: 0, cleanSecondsStay: 0 },
  ],
  ['nobody works in a closed room', work('inactive', []), 0, { cleanToDo: 0, creditsHad: 0 }],
  [
    'a lobby is no room, but work',
    work(
      'done',
      [
        ['in_progress', ben, 8],
        ['done', ben, 9],
      ],
      { conditions: 'commonArea' },
    ),
    ben,
    { creditsDone: 5, cleanWorkers: 0 },
  ],
  ['what nobody had is to be done all the same', work('open', [], { holders: [] }), 0, { cleanToDo: 1, creditsHad: 0 }],
]

const sumOf = (one: PastWork) =>
  sumWorks({ works: [one], departures: new Map(), breaks: [], results: new Map(), labels: new Map() })

test.each(cases)('%s', (_, one, who, expected) => {
  const { people } = sumOf(one)
  expect(people.get(who)).toMatchObject(expected)
  expect(people.get(0)).toMatchObject(expected)
})

test('a room that was passed on tells how long it took, and nothing of how long one of them takes', () => {
  const [, passedOn] = cases[0]!
  const { people } = sumOf(passedOn)
  expect(people.get(0)).toMatchObject({ cleanTimedStay: 1, cleanSecondsStay: 5400 })
  expect(people.get(cem)).toMatchObject({ cleanTimedStay: 0, cleanSecondsStay: 0 })
})
