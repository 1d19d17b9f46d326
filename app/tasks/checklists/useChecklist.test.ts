/*
 * Tests `useChecklist` through what a user would notice: when completion is asked about, what
 * happens to implausible readings, when a follow-up form opens, and what is held while answering
 * is locked. Each test builds a small `ChecklistApi`, runs the composable in its own effect scope
 * and gives answers to it. The `fetch` mock is shared and stays pending unless a test queues a
 * reply, and the store of answers outlives a scope, which lets tests reopen a checklist.
 */
import { events } from '@/core/events.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Quest, QuestState } from '@api/tasks/checklists.ts'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import { answerStore } from './answers/answerStore.ts'
import type { ChecklistApi } from './checklistApi.ts'
import { meters } from './meters.ts'
import { useChecklist } from './useChecklist.ts'

// The server doesn't respond.
const fetch = vi.fn(() => new Promise<Response>(() => undefined))
// Replaces the global for the whole file. Replies queued with the `Once` methods are used up in
// the order of the requests, so a test should queue no more than it consumes.
vi.stubGlobal('fetch', fetch)
afterEach(() => void vi.useRealTimers())

it('asks the user who gave the last answer whether all is done, but no other viewer', async () => {
  vi.useFakeTimers()
  const quests: Quest[] = [1, 2].map(ID => ({ ID, questType: 'quest', response: 'none' }))
  // Builds the checklist as read from the server: the first state belongs to item 1, the second to
  // item 2. All responses come from user 9, while the only recipient is user 0.
  const read = (taskID: number, ...states: QuestState[]) =>
    ({
      apiBase: 'tm2/checklists',
      subject: { type: 'TASK', taskID },
      checklist: { ID: 1, quests },
      responses: states.map((state, at) => ({ questID: at + 1, userID: 9, activeUserID: 9, state, createTime: 1 })),
      recipients: { 0: { roles: ['recipient'] } },
    }) as unknown as ChecklistApi
  const api = shallowRef(read(7, 'done'))
  const completed = vi.fn()
  const checklist = effectScope().run(() => useChecklist(() => api.value, { completed, changed: vi.fn() }))!

  // User 9 completes the checklist here, so this viewer must not be asked, even after five
  // seconds.
  api.value = read(7, 'done', 'done')
  await vi.advanceTimersByTimeAsync(5000)
  expect(completed).not.toHaveBeenCalled()

  // Another task with item 2 still open. The tick lets the composable take over the new data
  // before the answer is given.
  api.value = read(8, 'done')
  await nextTick()
  checklist.give(quests[1]!, { state: 'done' })
  await vi.advanceTimersByTimeAsync(5000)
  // No reply ever arrives in this test, so the question can't depend on one.
  expect(completed).toHaveBeenCalledOnce()
})

it('sends an implausible reading only after the user has confirmed it', () => {
  const quest: Quest = { ID: 1, questType: 'measurement', response: 'number', asset: { ID: 4, name: 'Boiler' } }
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'TASK', taskID: 9 },
    checklist: { ID: 1, quests: [quest] },
    responses: [],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  // Each call makes a new instance with the same data, as if the user opened the checklist again.
  const open = () => effectScope().run(() => useChecklist(() => api, { completed: vi.fn(), changed: vi.fn() }))!
  meters.value = { prepare: vi.fn(), plausibilityError: (_, value) => (value > 500 ? 'Too much' : undefined) }
  // Gives the accepted reading, the doubtful one and the number of open items.
  const shownState = ({ answerOf, counts }: ReturnType<typeof open>) => {
    const { response, doubt } = answerOf(quest)
    return [response, doubt?.text, counts.open]
  }
  open().giveText(quest, '100')
  const checklist = open()
  checklist.giveText(quest, '9999')
  // 9999 is above the limit of 500, so it is only a doubt: 100 remains the response, and the item
  // counts as open.
  expect(shownState(checklist)).toEqual(['100', '9999', 1])
  // The app was closed while the user was correcting the number.
  checklist.type(quest, '999')
  const later = open()
  // The new instance shows 999, which was typed but never given, so unfinished typing is kept too.
  expect(shownState(later)).toEqual(['100', '999', 1])
  later.confirmText(quest, '999')
  // Confirming turns the doubt into the response, although 999 is still above 500, and no item is
  // open any more.
  expect(shownState(later)).toEqual(['999', undefined, 0])
})

/**
 * Queues a JSON reply for the next request. Each needs its own `Response`, since a body can be
 * read only once.
 */
const reply = (answer: object) =>
  fetch.mockResolvedValueOnce(new Response(JSON.stringify(answer), { headers: { 'Content-Type': 'application/json' } }))

// The server's data says 'done' with 100 throughout, so the completion has to be noticed from the
// doubt that opens the item and the confirmation that closes it.
it('asks whether all is done after the last implausible reading, though the server had the item as done', async () => {
  ajax.setUID(5)
  events.emit('loginComplete', { isCache: true })
  reply({ success: true })
  const quest: Quest = { ID: 1, questType: 'measurement', response: 'number', asset: { ID: 4, name: 'Boiler' } }
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'TASK', taskID: 9 },
    checklist: { ID: 1, quests: [quest] },
    responses: [{ questID: 1, userID: 0, activeUserID: 0, state: 'done', response: '100', createTime: 1 }],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  meters.value = { prepare: vi.fn(), plausibilityError: (_, value) => (value > 500 ? 'Too much' : undefined) }
  const completed = vi.fn()
  const checklist = effectScope().run(() => useChecklist(() => api, { completed, changed: vi.fn() }))!
  checklist.giveText(quest, '9999')
  // Lets the item be seen as open before the confirmation closes it again.
  await nextTick()
  checklist.confirmText(quest, '9999')
  await vi.waitFor(() => expect(completed).toHaveBeenCalledOnce())
})

// Item 1 is already done and only gets a note, while item 2 is the last answer. The first reply
// says nothing of completion, and the second reports it.
it('asks once if a note to another item is sent just before the last answer', async () => {
  reply({ success: true })
  reply({ success: true, info: 'checklistCompleted', actions: {} })
  const quests: Quest[] = [1, 2].map(ID => ({ ID, questType: 'quest', response: 'none' }))
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'TASK', taskID: 10 },
    checklist: { ID: 1, quests },
    responses: [{ questID: 1, userID: 0, activeUserID: 0, state: 'done', createTime: 1 }],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  const completed = vi.fn()
  const checklist = effectScope().run(() => useChecklist(() => api, { completed, changed: vi.fn() }))!
  checklist.give(quests[0]!, { state: 'done', comment: 'Dusty' })
  checklist.give(quests[1]!, { state: 'done' })
  // Compares all calls at once: exactly one, with the empty `actions` of the second reply.
  await vi.waitFor(() => expect(completed.mock.calls).toEqual([[{}]]))
})

it.each([
  [1, 1],
  [60, 0],
])('a problem opens its follow-up form only while the user is waiting for it: after %i s', async (seconds, times) => {
  // Clears the calls of the previous run, so that each run counts from zero.
  const handle = vi.spyOn(stavoraIntent, 'handle').mockReset()
  const quest: Quest = { ID: 1, questType: 'status', response: 'none', meta: { createEntry: 'repair' } }
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'TASK', taskID: 20 + seconds },
    checklist: { ID: 1, quests: [quest, { ID: 2, questType: 'quest', response: 'none' }] },
    responses: [],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  const checklist = effectScope().run(() => useChecklist(() => api, { completed: vi.fn(), changed: vi.fn() }))!
  const now = Date.now()
  // Moves the clock while the request is under way, so the reply seems to take 1 or 60 seconds.
  // Only `Date` is faked: real timers go on, and the test doesn't have to wait.
  fetch.mockImplementationOnce(async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: now + seconds * 1000 })
    return new Response('{"success":true}', { headers: { 'Content-Type': 'application/json' } })
  })
  checklist.give(quest, { state: 'problem' })
  // Waits until the answer has left the queue. Otherwise the run that expects no form would pass
  // before anything had happened.
  await vi.waitFor(() => expect(answerStore.value.waiting).toHaveLength(0))
  await nextTick()
  expect(handle).toHaveBeenCalledTimes(times)
})

// The presence of `showRequirement` is what locks answering here, and removing it unlocks.
it('holds texts until answering is allowed, then sends them, but holds no mere taps', async () => {
  const quests: Quest[] = [1, 2, 3].map(ID => ({ ID, questType: 'quest', response: 'optional' }))
  const showRequirement = vi.fn()
  const locked = {
    apiBase: 'tm2/checklists',
    subject: { type: 'TASK', taskID: 11 },
    checklist: { ID: 1, quests },
    responses: [],
    recipients: { 0: { roles: ['recipient'] } },
    showRequirement,
  } as Partial<ChecklistApi> as ChecklistApi
  const api = shallowRef(locked)
  const open = () => effectScope().run(() => useChecklist(() => api.value, { completed: vi.fn(), changed: vi.fn() }))!
  const before = open()
  before.giveText(quests[0]!, 'The tap drips')
  before.give(quests[1]!, { state: 'done', comment: 'Dusty' })
  before.give(quests[2]!, { state: 'done' })
  // All three attempts show the requirement, also the two whose texts are held.
  expect(showRequirement).toHaveBeenCalledTimes(3)
  // The user leaves the checklist, and opens it again.
  const checklist = open()
  const shownState = () => [quests.map(quest => checklist.answerOf(quest).state), answerStore.value.waiting.length]
  // The text and the comment survive reopening as 'done', the mere tap is gone, and nothing waits
  // to be sent yet.
  expect(shownState()).toEqual([['done', 'done', 'unset'], 0])
  // The answers start the work, so they get the current time, although the user gave them an hour ago.
  const later = Math.floor(Date.now() / 1000) + 3600
  // `createTime` is in seconds but `Date` in milliseconds, hence the rounding above and the factor
  // here.
  vi.useFakeTimers({ toFake: ['Date'], now: later * 1000 })
  api.value = { ...locked, showRequirement: undefined }
  await nextTick()
  // Unlocking queues the two held answers. They stay in `waiting`, since `fetch` doesn't settle.
  expect(shownState()).toEqual([['done', 'done', 'unset'], 2])
  expect(answerStore.value.waiting.map(({ request }) => request.createTime)).toEqual([later, later])
})
