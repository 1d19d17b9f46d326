import { quorls } from '@/core/house/quorls.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { expect, test } from 'vitest'
import { newTaskForm } from './taskForm.ts'
import { acceptance, autoTitle, peopleOfTemplate, peopleOfType, typeOptions } from './typeDefaults.ts'

const path = (...nodes: object[]) => nodes as CategoryTreeNode[]

test('the deepest type that says anything decides', () => {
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
  ['a task that each does', undefined, 'all', true, false],
  ['a repair for one', path({}), 'one', false, true],
  ['a type that asks nobody', path({ config: { needsAcception: 0 } }), 'one', false, false],
  ['the same for several', path({ config: { needsAcception: 0 } }), 'one', true, true],
] as const)('%s has to be accepted or not', (_, types, taskType, isForSeveral, expected) => {
  expect(acceptance(types && [...types], taskType, isForSeveral)).toBe(expected)
})

test('a type names no group in which nobody is yet', () => {
  quorls.setGroup2User({ 7: [5] })
  const types = path({ defaultRecipients: { group: [7, 8] } })
  expect(peopleOfType(types, 'defaultRecipients')).toMatchObject([{ type: 'group', ID: 7 }])
  // Where nobody is left, it is for those whom the type above names.
  const below = path(...types, { defaultRecipients: { group: [8] } })
  expect(peopleOfType(below, 'defaultRecipients')).toMatchObject([{ type: 'group', ID: 7 }])
})

test('a template that names nobody leaves it to its type', () => {
  quorls.setGroup2User({ 7: [5], 8: [5] })
  const types = path({ defaultRecipients: { group: [7] }, defaultObservers: { group: [8] } })
  const ofType = { recipientList: [{ ID: 7 }], observers: [{ ID: 8 }] }
  expect(peopleOfTemplate(newTaskForm(), types)).toMatchObject(ofType)
  const own = { type: 'user' as const, ID: 5, name: 'Karim' }
  expect(peopleOfTemplate({ ...newTaskForm(), recipientList: [own] }, types)).toMatchObject({
    ...ofType,
    recipientList: [own],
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
])('%s is called by kind and place', (type, category, location, title) => {
  expect(autoTitle(type, category, location)).toBe(title)
})
