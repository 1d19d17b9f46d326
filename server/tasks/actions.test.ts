import { act, entryState, type RecipientState, type Work } from '../../api/tasks/taskStates.ts'
import { expect, test } from 'vitest'
import { findOffer, offeredActions, type Viewer } from './actions.ts'

const [boss, ann, ben] = [1, 2, 3]
const ofBoss: Viewer = { userID: boss, manage: true, dispatch: false }
const ofAnn: Viewer = { userID: ann, manage: false, dispatch: false }

const work = (states: RecipientState[], more: Partial<Work> = {}): Work => ({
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

/** "2: do process | global: do" */
const offered = (one: Work, viewer: Viewer) =>
  Object.entries(offeredActions(one, viewer).elements)
    .map(([target, actions]) => `${target}: ${actions.map(({ action }) => action).join(' ')}`)
    .join(' | ')

test.for<[string, Work, string, string, string]>([
  ['one person', work(['inProgress']), 'inProgress', '2: do process', '2: do remind'],
  [
    'not accepted yet',
    work(['pending', 'pending']),
    'pending',
    '2: accept cancel',
    '2: do remind | 3: do remind | global: do',
  ],
  ['taken by Ben', work(['pending', 'inProgress']), 'inProgress', '', '3: do remind | global: do'],
  [
    'taken in by Ben until its owner comes',
    work(['pending', 'inProgress'], { isKept: true }),
    'inProgress',
    '2: do',
    '3: do remind | global: do',
  ],
  [
    'taken by Ben, who is away',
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
    'one of two has begun',
    work(['inProcess', 'inProgress']),
    'inProcess',
    '2: do cancel',
    '2: do remind | 3: do remind | global: do',
  ],
  ['done by one of two', work(['done', 'inProgress']), 'done', '2: reopen', '2: reopen'],
  [
    'each, one is through',
    work(['done', 'inProgress'], { finishType: 'all' }),
    'inProcess',
    '2: reopen',
    '2: reopen | 3: do remind | global: do',
  ],
  [
    'each, all are through',
    work(['done', 'done'], { finishType: 'all' }),
    'done',
    '2: reopen',
    '2: reopen | 3: reopen | global: reopen',
  ],
  [
    'each, results to confirm',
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
    'together done, to confirm',
    work(['inEvaluation', 'inEvaluation'], { finishType: 'coop' }),
    'inEvaluation',
    '',
    'global: finish regress',
  ],
  ['one has withdrawn', work(['inactive', 'inProgress']), 'inProgress', '', '3: do remind'],
  ['to hand out', work(['pending'], { inDispatch: true }), 'inDispatch', '', ''],
  ['nobody left to do it', work(['inactive']), 'inProgress', '', 'global: do'],
  ['done though nobody was left', act(work(['inactive']), 'do', 'global', boss), 'done', '', 'global: reopen'],
])('state and offers: %s', ([, one, state, forAnn, forBoss]) => {
  expect(entryState(one)).toBe(state)
  expect(offered(one, ofAnn)).toBe(forAnn)
  expect(offered(one, ofBoss)).toBe(forBoss)
})

test('who hands out may pass on as it stands only when somebody is named', () => {
  const dispatcher = { ...ofAnn, dispatch: true }
  expect(offered(work(['pending'], { inDispatch: true }), dispatcher)).toBe('global: dispatch dispatchWithChanges')
  expect(offered(work([], { inDispatch: true }), dispatcher)).toBe('global: dispatchWithChanges')
})

test('an action that is not offered is not found', () => {
  const open = work(['inProgress', 'inProgress'])
  expect(findOffer(open, ofAnn, 'do')).toBe(ann)
  expect(findOffer(open, ofAnn, 'do', ben)).toBeUndefined()
  expect(findOffer(act(open, 'do', ben, ben), ofAnn, 'do')).toBeUndefined()
  expect(findOffer(open, ofBoss, 'do')).toBe('global')
})
