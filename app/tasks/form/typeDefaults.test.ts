import { quorls } from '@/core/org/quorls.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { expect, test } from 'vitest'
import { newTaskForm } from './taskForm.ts'
import { needsAcceptance, autoTitle, peopleOfTemplate, peopleOfType, typeOptions } from './typeDefaults.ts'

const path = (...nodes: object[]) => nodes as CategoryTreeNode[]

test('the deepest type that has a setting decides', () => {
  const options = typeOptions(
    path(
      { config: { finishType: 2, needsResult: 1 }, priority: 'high', isPublic: '0' },
      { config: { finishType: 0 }, notificationConfig: ['commentCreater'] },
      {},
    ),
  )
  expect(options).toMatchObject({ taskType: 'all', needsResult: false, priority: 'high', public: false })
  expect(options.notificationConfig).toMatchObject({ commentCreater: true, commentRecipient: false })
  expect(typeOptions(path({}))).toMatchObject({
    taskType: 'one',
    public: null,
    escalationTime: 'no',
    priority: 'normal',
  })
})

test.each([
  ['a task for one', undefined, 'one', false, false],
  ['a task for several', undefined, 'one', true, true],
  ['a task for each of several', undefined, 'all', true, false],
  ['a repair for one', path({}), 'one', false, true],
  ['a type that doesn’t require it', path({ config: { needsAcception: 0 } }), 'one', false, false],
  ['the same type for several', path({ config: { needsAcception: 0 } }), 'one', true, true],
] as const)('%s: has to be accepted or not', (_, types, taskType, isForSeveral, expected) => {
  expect(needsAcceptance(types && [...types], taskType, isForSeveral)).toBe(expected)
})

test('a type skips groups without members', () => {
  quorls.setGroup2User({ 7: [5] })
  const types = path({ defaultRecipients: { group: [7, 8] } })
  expect(peopleOfType(types, 'defaultRecipients')).toMatchObject([{ type: 'group', ID: 7 }])
  // If all default recipients have left, those of the parent type are used.
  const below = path(...types, { defaultRecipients: { group: [8] } })
  expect(peopleOfType(below, 'defaultRecipients')).toMatchObject([{ type: 'group', ID: 7 }])
})

test('a template without recipients gets those of its type', () => {
  quorls.setGroup2User({ 7: [5], 8: [5] })
  const types = path({ defaultRecipients: { group: [7] }, defaultObservers: { group: [8] } })
  const ofType = { recipientList: [{ ID: 7 }], observers: [{ ID: 8 }] }
  expect(peopleOfTemplate(newTaskForm(), types)).toMatchObject(ofType)
  const recipient = { type: 'user' as const, ID: 5, name: 'Karim' }
  expect(peopleOfTemplate({ ...newTaskForm(), recipientList: [recipient] }, types)).toMatchObject({
    ...ofType,
    recipientList: [recipient],
  })
  expect(peopleOfTemplate({ ...newTaskForm(), toAll: true }, types).recipientList).toEqual([])
})

const item = (shortName: string) =>
  ({ type: 'category', ID: 1, name: `Above > ${shortName}`, shortName }) as TagInputItem

test.each([
  ['REPAIR', [item('Taps')], [item('212')], 'Taps · 212'],
  ['REPAIR', [item('Taps')], [], 'Taps'],
  ['REPAIR', [], [item('212')], '212'],
  ['GUEST', [], [item('212')], 'Guest request · 212'],
  ['REPAIR', [], [], ''],
])('a %s is titled by category and location', (type, category, location, title) => {
  expect(autoTitle(type, category, location)).toBe(title)
})
