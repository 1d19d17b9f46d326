import { quorls } from '@/core/org/quorls.ts'
import { taskCategories } from '@/core/org/trees.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, test, vi } from 'vitest'
import { requestedItems, valuesOfTemplate } from './taskContent.ts'

const stored = { ID: 1, quests: [] }

test.each([
  ['TASK', {}, undefined, undefined],
  ['TASK', { createEmptyChecklist: true }, undefined, { quests: [], fixedOrder: false }],
  ['WALK', {}, undefined, { quests: [], fixedOrder: true }],
  ['WALK', {}, stored, stored],
])('a template for a %s with %o and the checklist %o', (type, options, item, checklist) => {
  const template = {
    type: `${type}_TEMPLATE`,
    quorlID: 1,
    options: {},
    realRecipients: {},
    observers: {},
    attachements: item ? [{ role: 'checklist', item }] : [],
  } as unknown as TaskEvent
  expect(valuesOfTemplate(template, options).checklist).toEqual(checklist)
})

test.each([
  ['has the default category', {}, [{ ID: 2 }]],
  ['has none if the hotel requires one', { taskForm: { categoryRequired: 1 } }, undefined],
])('a new task %s', (_, settings, category) => {
  vi.spyOn(quorls, 'get').mockReturnValue({ 1: settings } as never)
  vi.spyOn(taskCategories, 'getDefaultCategory').mockReturnValue(2)
  vi.spyOn(taskCategories, 'getSearchInputValue').mockImplementation(ID => ({ ID }) as never)
  expect(requestedItems({}, 'TASK', 1).category).toEqual(category)
})
