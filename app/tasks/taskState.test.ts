import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, it } from 'vitest'
import { occurrenceBadges, deadlineBadge, badgesOf } from './taskState.ts'

/** A Wednesday. */
const now = new Date(2026, 11, 23, 12)
const at = (day: number, hour = 10) => new Date(2026, 11, day, hour).getTime() / 1000

const entry = (fields: Partial<TaskEvent>) =>
  ({ stateString: 'inProgress', deadline: 0, recipients: [], history: [], ...fields }) as unknown as TaskEvent

it.each([
  ['none', 0, undefined],
  ['three days ago', at(20), '2 days overdue/late'],
  ['the day before yesterday', at(21), 'One day overdue/late'],
  ['late yesterday', at(22, 23), 'expiredTaskState: Yesterday 23:00/late'],
  ['earlier today', at(23, 9), 'expiredTaskState: 09:00/late'],
  ['later today', at(23, 23), '23:00/soon'],
  ['tomorrow', at(24), 'Thu 10:00/open'],
  ['in a week', at(30), '30.12.2026/open'],
])('a deadline: %s', (_, deadline, expected) => {
  const mark = deadlineBadge(entry({ deadline }), now)
  expect(mark && `${mark.text}/${mark.tone}`).toBe(expected)
})

it.each<[string, Partial<TaskEvent>, string[]]>([
  ['an open entry without a deadline shows its status', {}, ['inProgressTaskState']],
  ['an open entry with a deadline shows only that', { deadline: at(23, 18) }, ['18:00']],
  [
    'an entry in progress shows both',
    { deadline: at(23, 18), stateString: 'inProcess' },
    ['18:00', 'inProcessTaskState'],
  ],
  [
    'an overdue entry shows whether nobody has accepted it',
    { deadline: at(20), stateString: 'expired', recipients: [{ recipientID: 1, stateString: 'pending' }] },
    ['2 days overdue', 'pendingTaskState'],
  ],
  ['an entry that was done today shows no deadline', { deadline: at(20), stateString: 'done' }, ['doneTaskState']],
  [
    'an entry with several recipients was done when the last one did it',
    {
      stateString: 'done',
      recipients: [
        { recipientID: 1, stateString: 'done', since: at(18) },
        { recipientID: 2, stateString: 'done', since: at(20) },
        { recipientID: 3, stateString: 'inactive', since: at(21) },
      ],
    },
    ['done 2 days ago'],
  ],
])('%s', (_, fields, texts) => {
  expect(badgesOf(entry(fields), now).map(({ text }) => text)).toEqual(texts)
})

it.each([
  ['today, as each day', at(23, 18), at(23), []],
  ['yesterday', at(22, 23), at(22), ['Yesterday 23:00']],
  ['today, for last week', at(16), at(23), ['16.12.2026']],
  ['days ago, which another badge says', at(16), at(16), []],
  ['weeks ago', at(8), at(8), ['08.12.2026']],
  ['today, on an occurrence without a deadline', 0, at(23), []],
])('done %s', (_, deadline, since, texts) => {
  const recipients = [{ recipientID: 1, stateString: 'done', since }] as TaskEvent['recipients']
  const daily = { repeat: { type: 'daily' } as TaskEvent['repeat'], deadline, recipients, stateString: 'done' } as const
  expect(occurrenceBadges(entry(daily), now).map(({ text }) => text)).toEqual(texts)
})
