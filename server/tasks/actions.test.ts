import { applyAction, taskStateOf, type RecipientState, type TaskProgress } from '../../api/tasks/taskStates.ts'
import { expect, test } from 'vitest'
import { findOffer, offeredActions, type Viewer } from './actions.ts'

const [boss, ann, ben] = [1, 2, 3]
const ofBoss: Viewer = { userID: boss, manage: true, dispatch: false }
const ofAnn: Viewer = { userID: ann, manage: false, dispatch: false }

const work = (states: RecipientState[], more: Partial<TaskProgress> = {}): TaskProgress => ({
  createrID: boss,
  finishType: 'one',
  needsAcception: false,
  needsEvaluation: false,
  needsResult: false,
  inDispatch: false,
  isDone: false,
  recipients: states.map((state, at) => ({ userID: ann + at, state })),
  ...more,
})

/** Returns the offered actions as text, such as "2: do process | global: do". */
const offered = (task: TaskProgress, viewer: Viewer) =>
  Object.entries(offeredActions(task, viewer).elements)
    .map(([target, actions]) => `${target}: ${actions.map(({ action }) => action).join(' ')}`)
    .join(' | ')

test.for<[string, TaskProgress, string, string, string]>([
  ['one recipient', work(['inProgress']), 'inProgress', '2: do process', '2: do remind'],
  [
    'not accepted yet',
    work(['pending', 'pending']),
    'pending',
    '2: accept cancel',
    '2: do remind | 3: do remind | global: do',
  ],
  ['accepted by Ben', work(['pending', 'inProgress']), 'inProgress', '', '3: do remind | global: do'],
  [
    'accepted by Ben, who keeps it for its owner',
    work(['pending', 'inProgress'], { isToolEntry: true }),
    'inProgress',
    '2: do',
    '3: do remind | global: do',
  ],
  [
    'accepted by Ben, who is absent',
    work([], {
      recipients: [
        { userID: ann, state: 'pending' },
        { userID: ben, state: 'inProgress', isAway: true },
      ],
    }),
    'inProgress',
    '2: accept cancel',
    '2: do remind | 3: do remind | global: do',
  ],
  [
    'started by one of two',
    work(['inProcess', 'inProgress']),
    'inProcess',
    '2: do cancel',
    '2: do remind | 3: do remind | global: do',
  ],
  ['done by one of two', work(['done', 'inProgress']), 'done', '2: reopen', '2: reopen'],
  [
    'separately, done by one',
    work(['done', 'inProgress'], { finishType: 'all' }),
    'inProcess',
    '2: reopen',
    '2: reopen | 3: do remind | global: do',
  ],
  [
    'separately, done by all',
    work(['done', 'done'], { finishType: 'all' }),
    'done',
    '2: reopen',
    '2: reopen | 3: reopen | global: reopen',
  ],
  [
    'separately, results to evaluate',
    work(['inEvaluation', 'inEvaluation'], { finishType: 'all' }),
    'inEvaluation',
    '',
    '2: finish regress | 3: finish regress | global: finish regress',
  ],
  [
    'together',
    work(['inProgress', 'inProgress'], { finishType: 'coop' }),
    'inProgress',
    '2: do process',
    '2: remind | 3: remind | global: do',
  ],
  [
    'done together, to evaluate',
    work(['inEvaluation', 'inEvaluation'], { finishType: 'coop' }),
    'inEvaluation',
    '',
    'global: finish regress',
  ],
  ['one has declined', work(['inactive', 'inProgress']), 'inProgress', '', '3: do remind'],
  ['to be dispatched', work(['pending'], { inDispatch: true }), 'inDispatch', '', ''],
  ['no active recipient', work(['inactive']), 'inProgress', '', 'global: do'],
  [
    'done without an active recipient',
    applyAction(work(['inactive']), 'do', 'global', boss),
    'done',
    '',
    'global: reopen',
  ],
])('state of a task and the actions it offers: %s', ([, task, state, forAnn, forBoss]) => {
  expect(taskStateOf(task)).toBe(state)
  expect(offered(task, ofAnn)).toBe(forAnn)
  expect(offered(task, ofBoss)).toBe(forBoss)
})

test('a dispatcher can release a task without changes only if it has recipients', () => {
  const dispatcher = { ...ofAnn, dispatch: true }
  expect(offered(work(['pending'], { inDispatch: true }), dispatcher)).toBe('global: dispatch dispatchWithChanges')
  expect(offered(work([], { inDispatch: true }), dispatcher)).toBe('global: dispatchWithChanges')
})

test('findOffer() returns undefined for an action that is not offered', () => {
  const open = work(['inProgress', 'inProgress'])
  expect(findOffer(open, ofAnn, 'do')).toBe(ann)
  expect(findOffer(open, ofAnn, 'do', ben)).toBeUndefined()
  expect(findOffer(applyAction(open, 'do', ben, ben), ofAnn, 'do')).toBeUndefined()
  expect(findOffer(open, ofBoss, 'do')).toBe('global')
})
