import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { setOnline } from '@/core/requests/network.ts'
import type { QuestRespondRequest } from '@api/tasks/checklists.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { answerQueue } from './answerQueue.ts'
import { answerStore } from './answerStore.ts'
import { answerFiles, type KeptFile } from './answerFiles.ts'

/** Requests that the mocked server hasn't answered yet. */
const server: { questID: unknown; answer(status: number, reply?: unknown): Promise<void> }[] = []
/** Lets the app run until it waits for a response, or has nothing to do. */
const settle = () => vi.advanceTimersByTimeAsync(0)
const sent = () => server.map(({ questID }) => questID)

vi.useFakeTimers()
vi.stubGlobal('fetch', (_address: string, { body }: RequestInit) => {
  const { questID } = JSON.parse(String(body)) as QuestRespondRequest
  return new Promise<Response>((done, failed) => {
    server.push({
      questID,
      async answer(status, reply = { success: status === 200 }) {
        server.shift()
        if (status) done(new Response(JSON.stringify(reply), { status }))
        else failed(new TypeError('offline'))
        await settle()
      },
    })
  })
})

function give(questID: number, place = 'a', files?: KeptFile[]) {
  const person = { userID: 5, activeUserID: 5 }
  answerQueue.add({
    place,
    apiBase: 'tm2/checklists',
    files,
    request: { questID, state: 'done', ...person, checklistID: 1, item: {}, latestResponseCreateTime: 'unset' },
  })
}
async function signIn(userID: number) {
  ajax.setUID(userID)
  events.emit('loginComplete', { isCache: true })
  await settle()
}

answerQueue.start()
beforeEach(async () => {
  server.length = 0
  localStorage.clear()
  await signIn(9)
  await signIn(5)
})

it('sends answers one at a time and in order, including those added meanwhile', async () => {
  give(1)
  give(2)
  await settle()
  expect(sent()).toEqual([1])
  give(3)
  await server[0]!.answer(200)
  expect(sent()).toEqual([2])
  await server[0]!.answer(200)
  await server[0]!.answer(200)
  expect([sent(), answerStore.value.waiting]).toEqual([[], []])
})

it('a server error delays only its own checklist; a rejected answer delays nothing', async () => {
  give(1, 'a')
  give(2, 'a')
  give(3, 'b')
  give(4, 'b')
  await settle()
  await server[0]!.answer(500)
  expect(sent()).toEqual([3])
  await server[0]!.answer(409)
  expect(sent()).toEqual([4])
  await server[0]!.answer(200)
  expect(sent()).toEqual([])
  const isSent = Promise.all(['a', 'b'].map(answerQueue.retrySending))
  await settle()
  await server[0]!.answer(0)
  expect(await isSent).toEqual([false, true])
})

it("a photo that can't be uploaded delays only its own checklist", async () => {
  give(1, 'a', [await answerFiles.put(new File([], 'photo.jpg'))])
  give(2, 'a')
  give(3, 'b')
  await settle()
  expect(sent()).toEqual([3, 1])
  await server[0]!.answer(200)
  await server[0]!.answer(0)
  give(4, 'b')
  await settle()
  expect(sent()).toEqual([4])
  await server[0]!.answer(200)
})

it('sends answers only while their author is signed in', async () => {
  give(1)
  await settle()
  await server[0]!.answer(0)
  await signIn(6)
  expect([sent(), answerStore.value.waiting]).toEqual([[], []])
  await signIn(5)
  expect(sent()).toEqual([1])
  await server[0]!.answer(200)
})

it('retries a single failure after a delay, but everything at once after being offline', async () => {
  give(1)
  await settle()
  await server[0]!.answer(0)
  setOnline(true)
  await settle()
  expect(sent()).toEqual([])
  setOnline(false)
  await vi.advanceTimersByTimeAsync(5000)
  await server[0]!.answer(0)
  setOnline(true)
  await settle()
  expect(sent()).toEqual([1])
  await server[0]!.answer(200)
})
