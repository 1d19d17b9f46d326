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

  // A colleague's note came while she wrote hers: the server has to hear that she hasn't seen it.
  api.responses = [{ questID: 3, state: 'unset', comment: 'Bring oil', userID: 5, activeUserID: 5, createTime: 9 }]
  respond(api, quest, { state: 'problem', comment: 'It is stuck', formerNote: '' })
  expect(add.mock.lastCall![0].request.formerResponse).toMatchObject({ comment: '', createTime: 9 })
})

it('takes a checkpoint from a colleague only for whoever comes back there with a scan', () => {
  const add = vi.spyOn(answerQueue, 'add').mockClear().mockReturnValue()
  const tag = (smartTagID: string) => ({ tagRequired: true, smartTagID })
  const quests: Quest[] = [
    { ID: 1, questType: 'checkpoint', response: 'none', meta: tag('pool') },
    { ID: 2, questType: 'checkpoint', response: 'none' },
    { ID: 3, questType: 'quest', response: 'none' },
    { ID: 4, questType: 'checkpoint', response: 'none', meta: tag('bar') },
  ]
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'WALK', taskID: 8 },
    checklist: { ID: 2, quests },
    responses: quests.map(({ ID }) => ({ questID: ID, state: 'done', userID: 5, activeUserID: 5, createTime: ID })),
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  const foreign = 'NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK'
  expect(quests.map(quest => respond(api, quest, { state: 'done' }))).toEqual([undefined, foreign, foreign, undefined])
  expect(add.mock.calls.map(([{ request }]) => request.questID)).toEqual([1])
  // Whoever holds the phone to the tag once more where she has been for long hears no complaint.
  const own = api.responses.map(one => ({ ...one, userID: 0, activeUserID: 0 }))
  const limited = { ...api, checklist: { ...api.checklist, flags: ['haccpTimeLimit'] }, responses: own } as ChecklistApi
  expect(respond(limited, quests[3]!, { state: 'done' })).toBeUndefined()
  // From the bar she can still tell more of the pool, but answers nothing there.
  const later = { ...api, checklist: { ...api.checklist, quests: quests.filter(({ ID }) => ID !== 2) }, responses: own }
  expect(respond(later, quests[2]!, { state: 'done', comment: 'Wet' })).toBeUndefined()
  expect(respond(later, quests[2]!, { state: 'problem', comment: 'Wet' })).toMatch('must be completed')
})
