import type { Quest } from '@api/tasks/checklists.ts'
import { expect, it, vi } from 'vitest'
import { answerQueue } from './answerQueue.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { respond } from './respond.ts'

it('takes an answer to an item whose entry was read anew while somebody wrote', () => {
  const add = vi.spyOn(answerQueue, 'add').mockReturnValue()
  const quest: Quest = { ID: 3, questType: 'quest', response: 'none' }
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'REPAIR', taskID: 7 },
    checklist: { ID: 1, quests: [structuredClone(quest)] },
    responses: [],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  expect(respond(api, quest, { state: 'problem', comment: 'It is stuck' })).toBeUndefined()
  expect(add.mock.lastCall![0].request).toMatchObject({ questID: 3, state: 'problem', comment: 'It is stuck' })
})
