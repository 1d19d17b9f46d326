/*
 * Runs the offline queue from `pendingChanges` down to `fetch`, with a fake network and fake
 * timers. A test sets `connection`, opens the app with `openApp()`, makes changes and moves the
 * time forward. Then it checks which steps reached `fetch`, as recorded in `sent`, and what the
 * queue still holds. `openApp()` loads fresh modules, so a second call in one test acts as a
 * restart that has to find its changes in localStorage.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { PendingFiles } from './pendingChanges.ts'

interface Sent {
  step: string
  key: string
}
const sent: Sent[] = []
let connection: 'up' | 'one bar' | 'none' | 'refuses' = 'up'
/**
 * With `one bar` a request never settles, so its pass stays open and nothing behind it is sent.
 * With `none` it fails at once, like `fetch` without a network.
 */
const responses = {
  up: () => Promise.resolve(new Response('{"success":true,"n":1}')),
  refuses: () => Promise.resolve(new Response('{"success":false,"error":"gone"}', { status: 409 })),
  none: () => Promise.reject<Response>(new TypeError('no network')),
  'one bar': () => new Promise<Response>(() => undefined),
}
// Import it once before the fake timers start: the first import is slow.
await import('./pendingChanges.ts')
vi.useFakeTimers()
vi.stubGlobal('fetch', (_address: string, { body, headers }: RequestInit) => {
  const { step } = JSON.parse(String(body)) as Sent
  sent.push({ step, key: (headers as Record<string, string>)['X-Request-Key']! })
  // `connection` is read when a request starts, so changing it later doesn't settle a request that
  // is already open.
  return responses[connection]().then(response => {
    response.headers.set('Content-Type', 'application/json')
    return response
  })
})
/**
 * Empties the record, so each call returns only the steps sent since the one before. Read a key
 * from `sent` before calling this.
 */
const steps = () => sent.splice(0).map(({ step }) => step)

/** Starts the app again, with the data that the device has stored. */
async function openApp(
  sendAnswers = async () => true,
  uploadFiles: (files: PendingFiles, note: unknown, key: string, givenUp: Promise<void>) => Promise<string> = vi.fn(),
) {
  vi.resetModules()
  const { ajax } = await import('../requests/ajax.ts')
  const { pendingChanges } = await import('./pendingChanges.ts')
  const { events } = await import('../events.ts')
  // The user has to be known before the login event, since the outbox sends nothing from a store
  // that isn't the current user's.
  ajax.setUID(5)
  pendingChanges.start({ sendAnswers, uploadFiles })
  events.emit('loginComplete', { isCache: true })
  await vi.advanceTimersByTimeAsync(0)
  return pendingChanges
}
const step = (name: string) => ({ path: 'work', body: { step: name }, title: name, about: 'work 4' })

beforeEach(() => {
  localStorage.clear()
  sent.length = 0
  connection = 'up'
})

it('queued changes survive a restart, in order and with their idempotency keys; a waiting screen gets no result after six seconds', async () => {
  connection = 'one bar'
  const first = await openApp()
  const begun = first.addAndWait(step('begin'))
  const done = first.addAndWait(step('done'))
  // After five seconds both screens are still waiting, so `ofPage()` leaves their changes out. The
  // sixth second ends the wait, and both appear as pending.
  await vi.advanceTimersByTimeAsync(5000)
  expect(first.ofPage('work 4')).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect([await begun, await done]).toEqual([undefined, undefined])
  expect(first.ofPage('work 4').map(({ title }) => title)).toEqual(['begin', 'done'])
  const [{ key }] = sent as [Sent]
  expect(steps()).toEqual(['begin'])

  connection = 'up'
  const second = await openApp()
  await vi.advanceTimersByTimeAsync(100)
  // The repeated request has the key of the first attempt, so the server can recognise it if that
  // one did arrive.
  expect(sent[0]!.key).toBe(key)
  expect(steps()).toEqual(['begin', 'done'])
  expect(second.pending).toEqual([])
  expect(await second.addAndWait(step('open'))).toEqual({ success: true, n: 1 })
})

it('keeps all queued changes if the browser evicts localStorage while the app is open', async () => {
  connection = 'none'
  const changes = await openApp()
  changes.add(step('begin'))
  // The next `add()` has to build on the list in memory: starting from the emptied storage would
  // lose `begin`.
  localStorage.clear()
  changes.add(step('done'))
  expect(changes.pending.map(({ title }) => title)).toEqual(['begin', 'done'])
})

it('the first screen shows queued changes before the login is complete', async () => {
  connection = 'one bar'
  void (await openApp()).addAndWait(step('begin'))
  vi.resetModules()
  const { ajax } = await import('../requests/ajax.ts')
  // Neither `start()` nor a login follows here, so the stored queue has to be readable as soon as
  // the user ID is set.
  ajax.setUID(5)
  const { pendingChanges } = await import('./pendingChanges.ts')
  expect(pendingChanges.ofPage('work 4')).toHaveLength(1)
})

it('reports a rejected change to the screen that waits for it, otherwise on every screen', async () => {
  connection = 'refuses'
  const changes = await openApp()
  await expect(changes.addAndWait(step('done'))).rejects.toMatchObject({ status: 409 })
  expect(changes.rejectedChanges).toEqual([])
  changes.add(step('done'))
  await vi.advanceTimersByTimeAsync(100)
  expect(changes.rejectedChanges).toMatchObject([{ title: 'done', isOutdated: true }])
  // The connection still refuses, so this retry is rejected again. That leaves a rejected change
  // for the step below to clear.
  changes.retry(changes.rejectedChanges[0]!)
  expect(changes.pending).toMatchObject([{ title: 'done' }])
  await vi.advanceTimersByTimeAsync(100)
  connection = 'up'
  // `isStep` matters here: `add()` drops the rejected changes of a page only when the new change
  // is a step.
  await changes.addAndWait({ ...step('done'), isStep: true })
  expect(changes.rejectedChanges).toEqual([])
})

it('passes the result to the other screens if the one that waited for it was left', async () => {
  const changes = await openApp()
  const listener = vi.fn()
  changes.onResult(listener)
  const done = changes.addAndWait(step('done'))
  // Leaving ends the wait with undefined, but the change stays queued, and its response goes to
  // the listener.
  changes.leavePage('work 4')
  expect(await done).toBeUndefined()
  await vi.advanceTimersByTimeAsync(100)
  expect(listener).toHaveBeenCalledWith(expect.objectContaining({ title: 'done' }), { success: true, n: 1 })
})

it('reloads once for several changes that are sent together', async () => {
  const changes = await openApp()
  const read = vi.fn()
  changes.reloadAfterChanges(read)
  for (const name of ['begin', 'pause', 'done']) changes.add(step(name))
  await vi.advanceTimersByTimeAsync(1000)
  expect(steps()).toHaveLength(3)
  expect(read).toHaveBeenCalledOnce()
})

it.each([
  ['sent a change', []],
  ['sent a change and added another', [{ key: 'new' }]],
  ['sent a change that the server rejected', [{ refusal: 'gone' }]],
])('reloads after another tab has %s', async (_, edits) => {
  connection = 'none'
  const changes = await openApp()
  const read = vi.fn()
  changes.reloadAfterChanges(read)
  changes.add(step('done'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(read).not.toHaveBeenCalled()
  // In each case the key of `done` is no longer among the queued ones. With `new` the queue still
  // has one item, so comparing lengths wouldn't notice it.
  const left = edits.map(edit => ({ ...changes.pending[0], ...edit }))
  localStorage.setItem('5waitingChanges', JSON.stringify({ changes: left }))
  // Browsers fire `storage` only in other tabs than the one that wrote, so the test has to
  // dispatch it.
  window.dispatchEvent(new StorageEvent('storage', { key: '5waitingChanges' }))
  await vi.advanceTimersByTimeAsync(1000)
  expect(read).toHaveBeenCalledOnce()
})

it('retries within seconds after reconnecting, even if the first attempt online failed', async () => {
  const changes = await openApp()
  const { setOnline } = await import('../requests/network.ts')
  connection = 'none'
  setOnline(false)
  changes.add(step('done'))
  // Passes fail after 0, 5, 15, 35 and 75 seconds, so the next one would be due at 155.
  // Reconnecting at 100 has to reset the delay to 5 seconds.
  await vi.advanceTimersByTimeAsync(100_000)
  setOnline(true)
  await vi.advanceTimersByTimeAsync(100)
  connection = 'up'
  sent.length = 0
  await vi.advanceTimersByTimeAsync(6000)
  expect(steps()).toEqual(['done'])
})

it('sends the answers of a checklist before the change that needs them; only changes to the same resource wait', async () => {
  let isSent = false
  const changes = await openApp(async () => isSent)
  // `about` differs for each change, so it is the shared `thing` that makes `inspect` wait for
  // `done`.
  const about = (thing: string, name: string) => ({ ...step(name), about: `${name} of ${thing}`, thing })
  const done = changes.addAndWait({ ...about('room 1', 'done'), after: ['list'] })
  changes.add(about('room 1', 'inspect'))
  expect(await changes.addAndWait(about('room 2', 'begin'))).toMatchObject({ success: true })
  expect(steps()).toEqual(['begin'])
  // The checklist still fails on the retry after five seconds, so the waiting screen gives up
  // after six.
  await vi.advanceTimersByTimeAsync(6000)
  expect(await done).toBeUndefined()
  isSent = true
  await changes.send()
  expect(steps()).toEqual(['done', 'inspect'])
})

it('an upload that always fails blocks only changes to the same resource, and can be discarded', async () => {
  const changes = await openApp(undefined, async ({ path }) => {
    const { RequestError } = await import('../requests/request.ts')
    // Status 0 has to count as a network failure. As the change has files, the result is then
    // `held up` and not `offline`, so `photo` is still tried.
    if (path === 'film') throw new RequestError({ status: 0, data: '', request: { method: 'POST', path, config: {} } })
    return 'ticket'
  })
  const comment = (path: string) => ({ ...step(path), about: path, files: { path, subject: {}, kept: [] } })
  changes.add(comment('film'))
  changes.add(comment('photo'))
  await vi.advanceTimersByTimeAsync(100)
  expect(steps()).toEqual(['photo'])
  // This change has no files and so belongs to the other outbox, but it still waits, because both
  // look at the same list of items.
  changes.add({ ...step('later'), about: 'film' })
  await vi.advanceTimersByTimeAsync(100)
  expect(steps()).toEqual([])
  changes.discard(changes.pending[0]!)
  await vi.advanceTimersByTimeAsync(100)
  expect(steps()).toEqual(['later'])
})

it('a change discarded during its upload is not sent, and does not block the next', async () => {
  const changes = await openApp(undefined, async ({ path }, _note, _key, givenUp) => {
    // `givenUp` resolves when the change leaves the queue. The upload then returns a ticket as
    // usual, and `sendChange()` has to check the queue again before it posts.
    if (path === 'film') await givenUp
    return 'ticket'
  })
  // Both changes are about `work 4`, so `photo` can't overtake `film`.
  for (const path of ['film', 'photo']) changes.add({ ...step(path), files: { path, subject: {}, kept: [] } })
  await vi.advanceTimersByTimeAsync(100)
  expect(steps()).toEqual([])
  changes.discard(changes.pending[0]!)
  await vi.advanceTimersByTimeAsync(100)
  expect(steps()).toEqual(['photo'])
})
