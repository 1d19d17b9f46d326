import { expect, test } from 'vitest'
import { act, entryState, shownState, type Target, type Work } from './taskStates.ts'

const [boss, ann, ben] = [1, 2, 3]

test.for<[string, string, Partial<Work>, string, Target, number, string, string]>([
  ['the first to accept has it', 'pending pending', {}, 'accept', ann, ann, 'inProgress pending', 'inProgress'],
  ['a result waits', 'inProgress', { needsEvaluation: true }, 'do', ann, ann, 'inEvaluation', 'inEvaluation'],
  ['but not the creator’s own word', 'inProgress', { needsEvaluation: true }, 'do', ann, boss, 'done', 'done'],
  ['a refused result', 'inEvaluation', { needsEvaluation: true }, 'regress', ann, boss, 'inProgress', 'inProgress'],
  ['done by one of two', 'inProgress inProgress', {}, 'do', ann, ann, 'done inProgress', 'done'],
  ['done for all, and not yet after all', 'done done', {}, 'reopen', ann, ann, 'inProgress inProgress', 'inProgress'],
  ['each does it', 'inProgress inProgress', { finishType: 'all' }, 'do', ann, ann, 'done inProgress', 'inProcess'],
  ['together done', 'inProgress inProcess', { finishType: 'coop' }, 'do', ann, ann, 'done done', 'done'],
  ['done but for who is out', 'pending inactive', { finishType: 'all' }, 'do', 'global', boss, 'done inactive', 'done'],
  ['declined', 'pending pending', {}, 'cancel', ann, ann, 'inactive pending', 'pending'],
  [
    'handed out',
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
  'an action moves its people, and the entry with them: %s',
  ([, states, more, action, target, actor, after, state]) => {
    const work: Work = {
      createrID: boss,
      finishType: 'one',
      needsAcception: false,
      needsEvaluation: false,
      needsResult: false,
      inDispatch: false,
      isDone: false,
      recipients: states
        .split(' ')
        .map((state, at) => ({ userID: ann + at, state: state as Work['recipients'][0]['state'] })),
      ...more,
    }
    const moved = act(work, action, target, actor)
    expect(moved.recipients.map(one => one.state).join(' ')).toBe(after)
    expect(entryState(moved)).toBe(state)
  },
)

test('what nobody works on in time is overdue', () => {
  expect(shownState('inProgress', 100, 101)).toBe('expired')
  expect([shownState('inProcess', 100, 101), shownState('inProgress', 0, 101)]).toEqual(['inProcess', 'inProgress'])
})
