import type { Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import type { ChecklistApi } from '../checklistApi.ts'
import { followUpInfos } from './followUp.ts'

const node = (ID: number, name: string) => ({ type: 'category' as const, ID, name })
const tag = (name: string) => ({ type: 'tag' as const, name })

function checklistWith(meta: QuestMeta, above: QuestMeta = {}) {
  const quest: Quest = { ID: 2, questType: 'status', response: 'none', meta: { createEntry: 'repair', ...meta } }
  const quests: Quest[] = [{ ID: 1, questType: 'checkpoint', response: 'none', meta: above }, quest]
  const api = { subject: { taskID: 5, quorlID: 1 }, locationID: 30, checklist: { quests } } as ChecklistApi
  return { api, quest }
}

it.each<[string, QuestMeta, QuestMeta, object]>([
  ['of the entry', { locationOption: 'task' }, {}, { locationID: 30 }],
  ['that the item defines', { locationOption: 'custom', location: [node(40, 'Bar')] }, {}, { locationID: 40 }],
  ['of the checkpoint by default', {}, { location: [node(50, 'Pool')] }, { locationID: 50 }],
  ['of the entry if no checkpoint has one', {}, {}, { locationID: 30 }],
  ['none', { locationOption: 'none' }, { location: [node(50, 'Pool')] }, {}],
  ['of the checkpoint', { locationOption: 'checkpoint' }, { location: [node(50, 'Pool')] }, { locationID: 50 }],
  [
    'of the checkpoint as text',
    { locationOption: 'checkpoint' },
    { location: [tag('Pool'), tag('left side')] },
    { locName: 'Pool left side' },
  ],
  [
    'none, but a category',
    { locationOption: 'none', typeOption: 'custom', type: [node(7, 'Lamps')] },
    {},
    { categoryID: 7 },
  ],
])('a follow-up entry gets the location %s', (_, meta, above, expected) => {
  const { api, quest } = checklistWith(meta, above)
  const { type, locationID, locName, categoryID } = followUpInfos(api, quest, 'repair')
  expect({ type, locationID, locName, categoryID }).toEqual({ type: 'REPAIR', ...expected })
})

it('refers to the room, not to the checklist of its work', () => {
  const { api, quest } = checklistWith({})
  const origin = { itemType: 'qvWorkGroup', ID: 7, title: '214' }
  expect(followUpInfos({ ...api, origin }, quest, 'repair').subject).toBe(origin)
})
