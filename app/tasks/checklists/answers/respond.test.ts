/*
 * Runs `respond` on hand-made checklists, with the queue's `add` replaced by a spy. The return
 * value shows whether an answer was refused, and the spy's calls show what would have been queued.
 * As nothing really enters the queue, one call doesn't change the answers that the next one sees.
 */
import type { Quest } from '@api/tasks/checklists.ts'
import { expect, it, vi } from 'vitest'
import { answerQueue } from './answerQueue.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { respond } from './respond.ts'

it('accepts an answer to an item whose entry was reloaded meanwhile', () => {
  const add = vi.spyOn(answerQueue, 'add').mockReturnValue()
  const quest: Quest = { ID: 3, questType: 'quest', response: 'none' }
  // The checklist holds an equal but distinct object. Without the lookup by ID, `respond` would
  // not find the shown quest among the possible ones and would return an order message.
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'REPAIR', taskID: 7 },
    checklist: { ID: 1, quests: [structuredClone(quest)] },
    responses: [],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  expect(respond(api, quest, { state: 'problem', comment: 'It is stuck' })).toBeUndefined()
  expect(add.mock.lastCall![0].request).toMatchObject({ questID: 3, state: 'problem', comment: 'It is stuck' })

  // A colleague has added a note meanwhile: the server must learn that the user hasn't seen it.
  api.responses = [{ questID: 3, state: 'unset', comment: 'Bring oil', userID: 5, activeUserID: 5, createTime: 9 }]
  respond(api, quest, { state: 'problem', comment: 'It is stuck', previousNote: '' })
  expect(add.mock.lastCall![0].request.formerResponse).toMatchObject({ comment: '', createTime: 9 })
})

it("takes over a colleague's checkpoint only if its tag is scanned", () => {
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
  // Times equal IDs, so bar with time 4 is the current checkpoint. Scanning pool counts as a
  // return and is queued. Items 2 and 3 have no tag, so the colleague's answer blocks them.
  // Scanning bar again is ignored silently, and only the queue tells it apart from pool.
  expect(quests.map(quest => respond(api, quest, { state: 'done' }))).toEqual([undefined, foreign, foreign, undefined])
  expect(add.mock.calls.map(([{ request }]) => request.questID)).toEqual([1])
  // Scanning the tag of the current checkpoint again is no error, even after the time limit.
  const ownResponses = api.responses.map(response => ({ ...response, userID: 0, activeUserID: 0 }))
  const limited = {
    ...api,
    checklist: { ...api.checklist, flags: ['haccpTimeLimit'] },
    responses: ownResponses,
  } as ChecklistApi
  expect(respond(limited, quests[3]!, { state: 'done' })).toBeUndefined()
  // While the user is at the bar, they can add notes to checklist items at the pool, but can't answer them.
  const later = {
    ...api,
    checklist: { ...api.checklist, quests: quests.filter(({ ID }) => ID !== 2) },
    responses: ownResponses,
  }
  // Without checkpoint 2, item 3 belongs to pool while bar is current. Keeping "done" makes the
  // note an addition, which ignores the order; "problem" is a correction and has to wait.
  expect(respond(later, quests[2]!, { state: 'done', comment: 'Wet' })).toBeUndefined()
  expect(respond(later, quests[2]!, { state: 'problem', comment: 'Wet' })).toMatch('must be completed')
})
