import { expect, test } from 'vitest'
import type { PastWork } from './jobs.ts'
import type { WorkSum } from './schema.ts'
import { sumWorks } from './sumWorks.ts'

const [ben, cem, supervisor] = [2, 3, 4]
type Step = [status: PastWork['changes'][number]['newStatus'], userID: number | null, hour: number, conditions?: string]

/** A work item in a room whose guest stays. By default it is assigned to Ben. */
const work = (status: PastWork['status'], steps: Step[], more: Partial<PastWork> = {}): PastWork => ({
  ID: 1,
  unitID: 1,
  routineType: 'housekeeping',
  status,
  conditions: 'stay',
  flags: '',
  credits: 5,
  assignments: [{ userID: ben, createTime: 1 }],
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
    'a room counts for the user who finished it',
    work(
      'done',
      [
        ['in_progress', ben, 8],
        ['paused', ben, 9],
        ['in_progress', cem, 10],
        ['done', cem, 10.5],
      ],
      {
        assignments: [
          { userID: ben, createTime: 1 },
          { userID: cem, createTime: 9.5 * 3600 },
        ],
      },
    ),
    cem,
    { cleanDoneStay: 1, cleanWorkers: 1, creditsDone: 5 },
  ],
  [
    'a supervisor who marks a room as clean has not cleaned it',
    work('done', [['done', supervisor, 9]]),
    ben,
    { cleanDoneStay: 1, cleanTimedStay: 0, creditsDone: 5 },
  ],
  [
    'a room that is cleaned again after its guest has left counts twice',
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
    'a room whose guest left the day before',
    work('open', [], { conditions: 'checkout' }),
    ben,
    { cleanHadPrevious: 1, cleanHadCheckout: 0 },
  ],
  [
    'an implausible duration does not count',
    work('done', [
      ['in_progress', ben, 8],
      ['done', ben, 15],
    ]),
    ben,
    { cleanDoneStay: 1, cleanTimedStay: 0, cleanSecondsStay: 0 },
  ],
  ['a closed room does not have to be cleaned', work('inactive', []), 0, { cleanToDo: 0, creditsHad: 0 }],
  [
    'a public area has credits, but does not count as a room',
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
  [
    'an unassigned room still has to be cleaned',
    work('open', [], { assignments: [] }),
    0,
    { cleanToDo: 1, creditsHad: 0 },
  ],
]

const sumOf = (one: PastWork) =>
  sumWorks({ works: [one], departures: new Map(), breaks: [], results: new Map(), labels: new Map() })

test.each(cases)('%s', (_, one, who, expected) => {
  const { people } = sumOf(one)
  expect(people.get(who)).toMatchObject(expected)
  expect(people.get(0)).toMatchObject(expected)
})

test('the duration of a reassigned room counts for the hotel, but for none of its assignees', () => {
  const [, passedOn] = cases[0]!
  const { people } = sumOf(passedOn)
  expect(people.get(0)).toMatchObject({ cleanTimedStay: 1, cleanSecondsStay: 5400 })
  expect(people.get(cem)).toMatchObject({ cleanTimedStay: 0, cleanSecondsStay: 0 })
})
