import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, test } from 'vitest'
import { valuesOfTemplate } from './taskContent.ts'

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
