import { expect, test } from 'vitest'
import type { NotificationFlag } from '../../../../api/tasks/tasks.ts'
import { ann, ben, cem, dora } from '../../fixture.ts'
import type { OccurrenceRow } from '../../rows.ts'
import type { Duty, TaskSnapshot } from '../recipients/snapshot.ts'
import { taskNotifications, type Cause } from './taskNotifications.ts'

const names = new Map([
  [ann, 'Ann'],
  [ben, 'Ben'],
  [cem, 'Cem'],
  [dora, 'Dora'],
] as [number, string][])

interface State extends Partial<Omit<TaskSnapshot, 'occurrence' | 'duties'>> {
  duties?: [number, Duty][]
  createrID?: number
  off?: NotificationFlag
}

/** Returns a task of Ann. Those who have a duty are its recipients or dispatchers. */
function snapshot({ duties = [], createrID = ann, off, ...more }: State): TaskSnapshot {
  const people = duties.flatMap(([person, duty]) => (duty === 'evaluate' ? [] : person))
  const state = duties.some(([, duty]) => duty === 'dispatch') ? 'inDispatch' : 'inProgress'
  const options = JSON.stringify({ notificationConfig: off ? { [off]: false } : {} })
  return {
    occurrence: { createrID, state, options } as OccurrenceRow,
    responsible: [createrID],
    observers: [],
    people,
    participants: more.people ?? people,
    duties: new Map(duties),
    includesLater: false,
    later: [],
    ...more,
  }
}

const forBen: State = { duties: [[ben, 'do']] }
const forDora: State = { duties: [[dora, 'do']] }
const forBoth: State = { duties: [...forBen.duties!, ...forDora.duties!] }
const dispatchedBy = (...people: number[]): State => ({ duties: people.map(person => [person, 'dispatch']) })
const doneByBen: State = { people: [ben, dora], participants: [ben] }
const inEvaluation: State = { ...doneByBen, duties: [[ann, 'evaluate']] }
const series: State = { includesLater: true, later: [ben] }

const add: Cause = { type: 'add', isWanted: true }
const edit: Cause = { type: 'edit', isWanted: true }
const done: Cause = { type: 'statusAction', action: 'do', assigners: [] }
const regrouped: Cause = { type: 'groupChange', previousRecipients: [ben], isToday: true, isOvertaken: false }

test.for<[string, State | undefined, State, Cause, string[]]>([
  ['a new task', undefined, forBen, add, ['request assign: Ben', 'notify add: Ann']],
  ['a new task to dispatch', undefined, dispatchedBy(dora), add, ['request dispatchable: Dora', 'notify add: Ann']],
  ['a new task without notifications', undefined, { ...forBen, off: 'createRecipient' }, add, ['notify add: Ann']],
  ['an edit', forBen, forBen, edit, ['notify edit: Ann, Ben']],
  [
    'an edit while an administrator evaluates a result, since the creator has left',
    { ...inEvaluation, createrID: cem, responsible: [ann] },
    { ...inEvaluation, createrID: cem, responsible: [ann] },
    edit,
    ['notify edit: Ben, Cem'],
  ],
  ['an edit of a whole series', { ...forBen, ...series }, { ...forBen, ...series }, edit, ['notify editAll: Ann, Ben']],
  [
    'another recipient, if nobody else is to be notified',
    forBen,
    forDora,
    { type: 'edit', isWanted: false },
    ['resolveRequests: Ben', 'resolve deadlines: Ben', 'request assign: Dora', 'remove takeOff: Ben'],
  ],
  [
    'another creator',
    forBen,
    { ...forBen, createrID: dora },
    edit,
    ['resolveRequests handOver: Ann', 'request handOver: Dora', 'remove takeOff: Ann', 'notify edit: Ben'],
  ],
  [
    'another recipient of a whole series',
    { ...forBen, ...series },
    { ...forDora, ...series, later: [dora] },
    { type: 'edit', isWanted: false },
    ['resolveRequests: Ben', 'resolve deadlines: Ben', 'request assign: Dora', 'remove takeOffAll: Ben'],
  ],
  [
    'another recipient of one occurrence',
    { ...forBen, ...series },
    { ...forDora, ...series },
    { type: 'edit', isWanted: false },
    ['resolveRequests: Ben', 'resolve deadlines: Ben', 'request assign: Dora', 'remove takeOff: Ben'],
  ],
  [
    'an edit of a whole series, if Ben had declined this occurrence',
    { ...forDora, ...series },
    { ...forDora, ...series },
    edit,
    ['notify editAll: Ann, Ben, Dora'],
  ],
  [
    'another recipient of a whole series, if Dora had taken over this occurrence',
    { ...forDora, ...series },
    { ...forDora, ...series, later: [dora] },
    { type: 'edit', isWanted: false },
    ['remove takeOffAll: Ben'],
  ],
  [
    'another creator, who also has to evaluate a result',
    inEvaluation,
    { ...inEvaluation, duties: [[dora, 'evaluate']], createrID: dora },
    { type: 'edit', isWanted: false },
    ['resolveRequests: Ann', 'resolveRequests handOver: Ann', 'request handOver: Dora', 'remove takeOff: Ann'],
  ],
  [
    'a task that one recipient has done for all',
    forBoth,
    doneByBen,
    done,
    ['resolve: Dora', 'resolveRequests: Ben, Dora', 'resolve deadlines: Ben, Dora', 'notify do: Ann, Ben'],
  ],
  [
    'a result to evaluate',
    forBen,
    inEvaluation,
    done,
    ['resolveRequests: Ben', 'resolve deadlines: Ben', 'request do: Ann', 'notify do: Ben'],
  ],
  [
    'an evaluated result: the creator may still wait for others',
    { ...inEvaluation, duties: [...inEvaluation.duties!, [dora, 'do']] },
    { ...forDora, people: [ben, dora] },
    { type: 'statusAction', action: 'finish', onlyTo: ben, assigners: [] },
    ['resolveRequests: Ann', 'notify finish: Ann, Ben'],
  ],
  [
    'a result, with the user who had assigned the task',
    forBen,
    { people: [ben] },
    { type: 'statusAction', action: 'do', onlyTo: ben, assigners: [dora] },
    ['resolveRequests: Ben', 'resolve deadlines: Ben', 'notify do: Ann, Ben, Dora'],
  ],
  ['a new group member', forBen, forBoth, regrouped, ['request assign: Dora']],
  ['a new group member, not on the day of the task', forBen, forBoth, { ...regrouped, isToday: false }, []],
  ['a new group member, for an overtaken occurrence', forBen, forBoth, { ...regrouped, isOvertaken: true }, []],
  [
    'a recipient who had declined, but nobody else is left',
    {},
    forBen,
    { ...regrouped, isToday: false },
    ['request assign: Ben'],
  ],
  [
    'a task whose last dispatcher has to do it now',
    dispatchedBy(ben),
    forBen,
    { ...regrouped, isToday: false, previousRecipients: [] },
    ['resolveRequests: Ben', 'resolve deadlines: Ben', 'request assign: Ben'],
  ],
  [
    'a task whose creator has to dispatch it now',
    dispatchedBy(dora),
    dispatchedBy(ann),
    { ...regrouped, isToday: false },
    ['resolveRequests: Dora', 'resolve deadlines: Dora', 'request dispatchable: Ann, even if they made the change'],
  ],
  [
    'a second dispatcher, not on the day of the task',
    dispatchedBy(dora),
    dispatchedBy(dora, ben),
    { ...regrouped, isToday: false, previousRecipients: [] },
    [],
  ],
])('notifications of %s', ([, before, after, cause, expected]) => {
  const notifications = taskNotifications({ before: before && snapshot(before), after: snapshot(after) }, cause)
  const lines = notifications.flatMap(one => {
    if (one.type === 'record' || !one.people.length) return []
    const detail = 'action' in one ? one.action : one.actions?.includes('due') ? 'deadlines' : one.actions
    const people = [...new Set(one.people)].sort().map(person => names.get(person))
    const suffix = 'notifiesActor' in one && one.notifiesActor ? ', even if they made the change' : ''
    return `${[one.type, detail].filter(Boolean).join(' ')}: ${people.join(', ')}${suffix}`
  })
  expect(lines).toEqual(expected)
})
