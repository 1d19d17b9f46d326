import { expect, test } from 'vitest'
import { applyAction, taskStateOf, displayedState, type ActionTarget, type TaskProgress } from './taskStates.ts'

const [boss, ann, ben] = [1, 2, 3]

test.for<[string, string, Partial<TaskProgress>, string, ActionTarget, number, string, string]>([
  [
    'the first recipient to accept gets the task',
    'pending pending',
    {},
    'accept',
    ann,
    ann,
    'inProgress pending',
    'inProgress',
  ],
  [
    'a result awaits evaluation',
    'inProgress',
    { needsEvaluation: true },
    'do',
    ann,
    ann,
    'inEvaluation',
    'inEvaluation',
  ],
  [
    'but not if the author completes the task',
    'inProgress',
    { needsEvaluation: true },
    'do',
    ann,
    boss,
    'done',
    'done',
  ],
  ['a rejected result', 'inEvaluation', { needsEvaluation: true }, 'regress', ann, boss, 'inProgress', 'inProgress'],
  ['done by one of two', 'inProgress inProgress', {}, 'do', ann, ann, 'done inProgress', 'done'],
  ['reopened for all recipients', 'done done', {}, 'reopen', ann, ann, 'inProgress inProgress', 'inProgress'],
  [
    'one of two has done it, each has to',
    'inProgress inProgress',
    { finishType: 'all' },
    'do',
    ann,
    ann,
    'done inProgress',
    'inProcess',
  ],
  ['one has done it for all', 'inProgress inProcess', { finishType: 'coop' }, 'do', ann, ann, 'done done', 'done'],
  [
    'done by all active recipients',
    'pending inactive',
    { finishType: 'all' },
    'do',
    'global',
    boss,
    'done inactive',
    'done',
  ],
  ['declined', 'pending pending', {}, 'cancel', ann, ann, 'inactive pending', 'pending'],
  [
    'dispatched',
    'inProgress',
    { inDispatch: true, needsAcception: true },
    'dispatch',
    'global',
    ben,
    'pending',
    'pending',
  ],
  ['reminded', 'pending inProcess', {}, 'remind', ann, boss, 'pending inProcess', 'inProcess'],
])(
  'an action changes the state of recipients and task: %s',
  ([, states, more, action, target, actor, after, state]) => {
    const progress: TaskProgress = {
      createrID: boss,
      finishType: 'one',
      needsAcception: false,
      needsEvaluation: false,
      needsResult: false,
      inDispatch: false,
      isDone: false,
      recipients: states
        .split(' ')
        .map((state, at) => ({ userID: ann + at, state: state as TaskProgress['recipients'][0]['state'] })),
      ...more,
    }
    const moved = applyAction(progress, action, target, actor)
    expect(moved.recipients.map(one => one.state).join(' ')).toBe(after)
    expect(taskStateOf(moved)).toBe(state)
  },
)

test('a task is overdue if nobody has started it by its deadline', () => {
  expect(displayedState('inProgress', 100, 101)).toBe('expired')
  expect([displayedState('inProcess', 100, 101), displayedState('inProgress', 0, 101)]).toEqual([
    'inProcess',
    'inProgress',
  ])
})
