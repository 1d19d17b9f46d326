import type { GenericField } from '@api/fields.ts'
import type { TaskAction } from '@api/tasks/taskActions.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, it } from 'vitest'
import {
  actionRequest,
  withActions,
  predictedState,
  getGlobalActions,
  getUserActions,
  mainAction,
  needsInput,
  offeredActions,
  hiddenFieldValues,
  type TaskButton,
} from './taskActions.ts'

const me = 1
const lists = (elements: Record<string, string>) => {
  const actions = (names: string): TaskAction[] =>
    names.split(' ').map(name => ({ action: name.replace('!', ''), needsResult: name.endsWith('!') }))
  const all = Object.entries(elements).map(([key, names]) => [key, actions(names)])
  return { actions: { length: all.length, elements: Object.fromEntries(all) } }
}
const names = (buttons: TaskButton[]) => buttons.map(({ name, userID }) => `${name}@${userID ?? ''}`).join(' ')

it.each([
  ['own and global ones', { 1: 'do process', global: 'do remind' }, 'do@1 process@1', 'remind@global'],
  ['the only recipient is somebody else', { 7: 'do remind' }, 'markDone@7 remind@7', ''],
  ['a result is required', { 1: 'do!' }, 'submitResult@1', ''],
  [
    'only for the whole entry',
    { global: 'dispatch dispatchWithChanges' },
    '',
    'dispatch@global dispatchWithChanges@global',
  ],
  ['the same for the user and the whole entry', { 1: 'do cancel', global: 'do cancel' }, 'do@1 cancel@1', ''],
  [
    'the same, but there are other recipients',
    { 1: 'do cancel', 7: 'do', global: 'do cancel' },
    'do@1 cancel@1',
    'markDone@global cancel@global',
  ],
])('buttons: %s', (_, elements, own, global) => {
  expect(names(getUserActions(lists(elements), me))).toBe(own)
  expect(names(getGlobalActions(lists(elements), me))).toBe(global)
})

it('offers to remind everybody only if there are several recipients, and the form to dispatchers', () => {
  expect(names(offeredActions(lists({ 7: 'do remind', 8: 'do remind', global: 'do' }), me))).toBe(
    'markDone@global remindAll@',
  )
  expect(names(offeredActions(lists({ global: 'dispatch dispatchWithChanges' }), me))).toBe(
    'dispatch@global dispatchWithChanges@global',
  )
})

it('asks for input only if there are visible fields', () => {
  const [done] = getUserActions(lists({ 1: 'do' }), me)
  const withFields = (...types: GenericField['type'][]) => {
    const additionalFields = types.map(type => ({ name: type, type, value: 7 }))
    return { ...done!, action: { action: 'do', additionalFields } }
  }
  expect([withFields(), withFields('hidden'), withFields('hidden', 'number')].map(needsInput)).toEqual([
    false,
    false,
    true,
  ])
  expect(hiddenFieldValues(withFields('hidden'))).toEqual({ additionalFields: [{ name: 'hidden', value: 7 }] })
})

it('the main button has the most likely action', () => {
  expect(mainAction(offeredActions(lists({ 1: 'cancel process do' }), me))?.name).toBe('do')
  expect(mainAction(offeredActions(lists({ 1: 'reopen' }), me))).toBeUndefined()
})

it('sends the action of a button, without empty values', () => {
  const entry = { taskID: 5, dayID: 6 }
  const [done] = getUserActions(lists({ 7: 'do' }), me)
  expect(actionRequest(entry, done!)).toEqual({ action: 'do', taskID: 5, dayID: 6, userID: '7' })
  const [submit] = getUserActions(lists({ 1: 'do!' }), me)
  expect(actionRequest(entry, submit!, { text: '', ticket: 'T' })).toEqual({
    action: 'do',
    taskID: 5,
    dayID: 6,
    userID: '1',
    ticket: 'T',
  })
})

it.each<[string, string, Partial<TaskEvent['options']>, string]>([
  ['accept', '1', {}, 'inProgress'],
  ['do', '1', {}, 'done'],
  ['do', '1', { needsEvaluation: true }, 'inEvaluation'],
  ['do', '1', { finishType: 'all' }, 'inProcess'],
  ['do', 'global', { finishType: 'all' }, 'done'],
  ['remind', '2', {}, 'pending'],
])('"%s" for %s with %j leads to %s', (action, userID, options, state) => {
  const entry = {
    stateString: 'pending',
    createrID: 9,
    options: { finishType: 'one', ...options },
    recipients: [
      { recipientID: 1, stateString: 'pending' },
      { recipientID: 2, stateString: 'pending' },
    ],
  } as unknown as TaskEvent
  expect(predictedState(entry, { name: action, action: { action }, userID }, me)).toBe(state)
})

it.each([
  ['accept', 'inProgress', 'submitResult@1 process@1'],
  ['accept process', 'inProcess', 'submitResult@1'],
  ['accept process do', 'done', ''],
])('after "%s" offline, an entry is %s, and offers "%s"', (done, state, offered) => {
  const entry = {
    type: 'REPAIR',
    stateString: 'pending',
    createrID: 9,
    options: { finishType: 'one', needsResult: true },
    recipients: [{ recipientID: me, stateString: 'pending' }],
    ...lists({ [me]: 'accept', global: 'remind' }),
  } as unknown as TaskEvent
  const after = withActions(
    entry,
    done.split(' ').map((action, at) => ({ action, taskID: 5, userID: me, createTime: at })),
    me,
  )
  expect([after.stateString, names(offeredActions(after, me))]).toEqual([state, offered])
  expect(after.recipients).toEqual([{ recipientID: me, stateString: state, since: done.split(' ').length - 1 }])
})
