/*
 * Checks how the files of a queued change are sent, resumed and reported, without a real server.
 * Uploads go to the mocked `sendForm`, while the other requests go to a `fetch` that a test stubs.
 * Both may write to the shared `sent`, so a later test that asserts on it empties it first. Where
 * a retry matters, the callback overwrites `waiting`, as stored progress would be, and the second
 * call resumes from it.
 */
import { pendingFiles, type PendingFiles } from '@/core/offline/pendingChanges.ts'
import { expect, it, vi } from 'vitest'
import { uploadQueuedFiles } from './uploadQueuedFiles.ts'

const sent: string[] = []
vi.mock('@/core/requests/sendForm.ts', () => ({
  sendForm(_address: string, { body }: { body: FormData }) {
    const { name } = body.get('file') as File
    sent.push(name)
    // The index is the count of names so far, so it restarts at 1 once `sent` is emptied.
    return Response.json(
      { success: true, files: [{ index: sent.length }] },
      { status: name === 'film.txt' ? 413 : 200 },
    )
  },
}))

it('names a file that is too large, and sends the others on retry', async () => {
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ success: true, ticket: 'T' })))
  const kept = await Promise.all(['a.txt', 'film.txt', 'b.txt'].map(name => pendingFiles.put(new File([name], name))))
  let waiting: PendingFiles = { path: 'news/attachement', subject: {}, kept }
  const send = () => uploadQueuedFiles(waiting, now => (waiting = now), 'one')

  await expect(send()).rejects.toContain('film.txt')
  // The failure at position 1 left `kept` as a.txt and b.txt with `uploaded: 1`, so this run
  // starts at b.txt.
  expect(await send()).toBe('T')
  expect(sent).toEqual(['a.txt', 'film.txt', 'b.txt'])
})

it('uploads files once if two tabs send the same change', async () => {
  // Echoes the key as the ticket, so equal results show that both tabs sent the same key.
  vi.stubGlobal('fetch', (_address: string, { headers }: { headers: Record<string, string> }) =>
    Promise.resolve(Response.json({ success: true, ticket: headers['X-Request-Key'] })),
  )
  const waiting = { path: 'news/attachement', subject: {}, kept: [await pendingFiles.put(new File(['a'], 'a.txt'))] }
  const tab = () => uploadQueuedFiles(waiting, () => undefined, 'one')
  expect(await Promise.all([tab(), tab()])).toEqual(['one', 'one'])
})

it('sends the remaining files on retry if one is no longer on the device', async () => {
  sent.length = 0
  const kept = [{ key: 'gone', name: 'a.txt' }, await pendingFiles.put(new File(['b'], 'b.txt'))]
  // Only the first read, for `gone`, finds nothing; b.txt is really read.
  vi.spyOn(pendingFiles, 'read').mockResolvedValueOnce(undefined)
  // `uploaded` must fall back to 0 when the lost file is dropped: with 1 of 1 file counted as
  // done, b.txt would be skipped.
  let waiting: PendingFiles = { path: 'news/attachement', subject: {}, kept, ticket: 'T', uploaded: 1 }
  const send = () => uploadQueuedFiles(waiting, now => (waiting = now), 'two')
  await expect(send()).rejects.toContain('no longer on this device')
  await send()
  expect(sent).toEqual(['b.txt'])
})

it('removes cancelled files at the end, since they may arrive until then', async () => {
  sent.length = 0
  vi.stubGlobal('fetch', (_address: string, { body }: { body: string }) => {
    sent.push(body)
    return Promise.resolve(Response.json({ success: true }))
  })
  const kept = await Promise.all(['a.txt', 'b.txt'].map(name => pendingFiles.put(new File([name], name))))
  await uploadQueuedFiles(
    { path: 'news/attachement', subject: {}, kept, ticket: 'T', shown: [9] },
    () => undefined,
    'three',
  )
  // The existing index 9 stays, and the two uploads add 1 and 2 before the removal is posted.
  expect(sent).toEqual(['a.txt', 'b.txt', JSON.stringify({ ticket: 'T', shown: [9, 1, 2] })])
})
