/*
 * Checks the upload session of a form, and the helpers around it, against a fake server. JSON
 * requests through `fetch` and files through `sendForm` both end in `receive()`, which parks them
 * in `server` until a test answers or loses them. A test therefore starts an action without
 * awaiting it, lets it run up to its next request with `settle()`, and then replies. Awaiting the
 * action first would block, since nothing else sends the reply. `server` is shared by the tests
 * and emptied before each one.
 */
import { ajax } from '@/core/requests/ajax.ts'
import { openDialogs } from '@/ui/dialogs/dialogs.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { getHtmlOfAttachement } from './fileMarkup.ts'
import { exifOrientation, pixelsOf } from './normalizePhoto.ts'
import { stalledUploads, type UploadProgress } from './uploadQueue.ts'
import { uploads } from './uploads.ts'

interface Sent {
  action: string
  body: Record<string, unknown>
  answer(reply: unknown, status?: number): Promise<void>
  /**
   * Fails the request like a broken connection, but leaves it in `server`. Tests take it out
   * themselves with `shift()`.
   */
  lose(): void
}

/** Requests without a response yet. */
const server: Sent[] = []
/**
 * A timer fires only after the queued promise callbacks have run, so a whole chain of awaits gets
 * to its next request in one call.
 */
const settle = () => new Promise(done => setTimeout(done))
const titles = (records: { title: string }[]) => records.map(({ title }) => title)

// Vitest moves this call above the imports. That works because `receive` is only looked up when a
// form is sent.
vi.mock('@/core/requests/sendForm.ts', () => ({
  sendForm: (address: string, { body, signal }: { body: FormData; signal: AbortSignal }) =>
    receive(address, Object.fromEntries(body), signal),
}))

function receive(address: string, body: Record<string, unknown>, signal?: AbortSignal | null): Promise<Response> {
  return new Promise((done, failed) => {
    // An abort rejects the promise, but the request stays in `server`.
    signal?.addEventListener('abort', () => failed(new TypeError('aborted')))
    server.push({
      action: address.split('/').at(-1)!,
      body,
      lose: () => failed(new TypeError('lost')),
      async answer(reply, status = 200) {
        // Leaves the list before the reply, so that `server[0]` is the next request once
        // `answer()` has resolved. Call it only on a request that is still listed: otherwise
        // `indexOf` gives -1, and `splice` would take out the last one.
        server.splice(server.indexOf(this), 1)
        done(new Response(JSON.stringify(reply), { status }))
        await settle()
      },
    })
  })
}

/**
 * The content is a single byte, which matters for the size limit below.
 */
const file = (name: string, type = 'text/plain') => new File(['x'], name, { type })
/**
 * The index equals the ID, so the numbers in expected `index`, `indexes` and `shown` fields can be
 * read as IDs.
 */
const record = (ID: number, title: string) => ({ ID, index: ID, title }) as AttachmentRecord
const arrives = (ID: number, title: string) => ({ success: true, files: [record(ID, title)] })

beforeEach(() => {
  // Emptied in place, because `receive()` keeps using the same array.
  server.length = 0
  ajax.setSI('session')
  vi.stubGlobal('fetch', (address: string, init: RequestInit) =>
    receive(address, JSON.parse(String(init.body)), init.signal),
  )
})

it('uploads files one after the other under one ticket, and continues after an error', async () => {
  const api = uploads.getApi('news/attachement', { quorlID: 4 })
  void api.uploadAll([file('a'), file('b'), file('c')])
  await settle()
  expect(server.map(({ action }) => action)).toEqual(['getTicket'])
  await server[0]!.answer({ success: true, ticket: 'T' })
  expect(server).toHaveLength(1)
  // The number 4 has become '4', since form fields are text. Bodies sent through `fetch` are JSON
  // and keep their types.
  expect(server[0]!.body).toMatchObject({ quorlID: '4', ticket: 'T' })
  await server[0]!.answer(arrives(1, 'a'))
  await server[0]!.answer({ error: 'no' }, 413)
  // The failed b still counts as unfinished, as does c, which is being sent.
  expect(api.uploadIsReady()).toBe(false)
  await server[0]!.answer(arrives(3, 'c'))

  expect(titles(api.uploaded)).toEqual(['a', 'c'])
  expect(api.uploading).toMatchObject([{ title: 'b', state: 'failed', error: 'Error! Uploaded file is too large!' }])
  api.retry(api.uploading[0]!)
  await settle()
  await server[0]!.answer(arrives(4, 'b'))
  expect(titles(api.uploaded)).toEqual(['a', 'c', 'b'])
  expect(api.uploadIsReady()).toBe(true)
})

it('retries after connection errors, but not forever', async () => {
  const api = uploads.getApi('news/attachement', {}, { ticket: 'T' })
  void api.uploadAll([file('a'), file('b')])
  await settle()
  await server[0]!.answer({ error: 'no' }, 500)
  // There are more rounds than the queue has retries. If it still sent b again after the last
  // round, `server` wouldn't be empty.
  for (let attempt = 0; attempt < 9; attempt++) {
    if (server[0]) server.shift()!.lose()
    await settle()
    api.retryLost()
    await settle()
  }
  expect(server).toHaveLength(0)
  expect(api.uploading.map(({ state }) => state)).toEqual(['failed', 'failed'])
  api.retry(api.uploading[1]!)
  await settle()
  await server[0]!.answer(arrives(2, 'b'))
  // Selecting the same file again doesn't duplicate it.
  void api.uploadAll([file('b')])
  await settle()
  await server[0]!.answer(arrives(2, 'b'))
  expect(titles(api.uploaded)).toEqual(['b'])
})

it('cancels running and waiting uploads without a message', async () => {
  const api = uploads.getApi('news/attachement', {}, { ticket: 'T' })
  const sending = api.uploadAll([file('a'), file('b'), file('c')])
  await settle()
  // Taken before cancelling, because that changes the list. At this point a is running and b is
  // waiting.
  const [a, b] = api.uploading
  api.cancelUpload(b!)
  api.cancelUpload(a!)
  await settle()
  // The request of a is still listed, so that of c is the last one.
  await server.at(-1)!.answer(arrives(3, 'c'))
  // Cancelled uploads resolve to undefined. If they rejected, `Promise.all` in `uploadAll()` would
  // lose the result of c.
  expect((await sending).map(one => one?.title)).toEqual([undefined, undefined, 'c'])
  expect(openDialogs).toHaveLength(0)
})

it('removes a cancelled file that may have arrived without a response', async () => {
  const api = uploads.getApi('news/attachement', {}, { ticket: 'T', uploaded: [record(1, 'a')] })
  // A request sent here would get no answer and block the test, so this also shows that nothing is
  // sent without a cancelled upload.
  await api.removeDeleted()
  void api.uploadAll([file('b')])
  await settle()
  server.shift()!.lose()
  await settle()
  api.cancelUpload(api.uploading[0]!)
  const cleared = api.removeDeleted()
  await settle()
  // The form has no index for b, as the response was lost. So it names the files it shows, instead
  // of the one to remove.
  expect(server).toMatchObject([{ action: 'remove', body: { ticket: 'T', shown: [1] } }])
  await server[0]!.answer({ success: true })
  await cleared
  await api.removeDeleted()
  expect(server).toHaveLength(0)
})

it('removes a file by its index on the server', async () => {
  // The file with index 0 is in second place, so sending its position would give 1. An index of 0
  // must not be taken for none either.
  const uploaded = [record(8, 'z'), record(0, 'a')]
  const api = uploads.getApi('news/attachement', {}, { ticket: 'T', uploaded })
  void api.remove(uploaded[1]!)
  await settle()
  expect(server[0]!.body.index).toBe(0)
  await server[0]!.answer({ success: true })
  expect(titles(api.uploaded)).toEqual(['z'])
})

it('saving waits for a removal in progress, and fails with it', async () => {
  const uploaded = [record(1, 'a'), record(2, 'b')]
  const api = uploads.getApi('news/attachement', {}, { uploaded })
  const save = () => api.removeDeleted().then(() => [api.ticket, ...titles(api.uploaded)])
  // This rejection is swallowed because the test looks at the one that reaches `save()` through
  // `pendingChanges`.
  void api.remove(uploaded[0]!).catch(() => {})
  const firstSave = save().catch(() => 'failed')
  await settle()
  await server[0]!.answer({ success: true, ticket: 'T' })
  await server[0]!.answer({ error: 'no' }, 500)
  expect(await firstSave).toBe('failed')

  // The failed change has left `pendingChanges`, so it doesn't make this save fail too.
  void api.remove(uploaded[0]!)
  const secondSave = save()
  await settle()
  await server[0]!.answer({ success: true })
  expect(await secondSave).toEqual(['T', 'b'])
})

it('replaces a cropped picture in the form only', async () => {
  const uploaded = [record(1, 'a'), record(2, 'b')]
  const api = uploads.getApi('news/attachement', {}, { ticket: 'T', uploaded })
  void api.cropImage(api.uploaded[0]!, { top: 0, left: 0, width: 0.5, height: 1 })
  await settle()
  await server[0]!.answer({ success: true, new: record(3, 'a') })
  // The crop takes the same place in the session's list, while the array that was passed in keeps
  // its old record.
  expect([uploaded, api.uploaded].map(files => files.map(({ ID }) => ID))).toEqual([
    [1, 2],
    [3, 2],
  ])
})

it('requests a new ticket once if the old one has expired, and names the lost files', async () => {
  const uploaded = [record(1, 'of the entry'), record(2, 'added'), record(3, 'taken off')]
  const api = uploads.getApi('news/attachement', {}, { ticket: 'old', uploaded })
  void api.remove(uploaded[2]!)
  await settle()
  await server[0]!.answer({ success: true })
  const adding = api.addReference({ ID: 5 }, 'template', { hidden: true })
  await settle()
  await server[0]!.answer({ error: 'invalidTicket' }, 400)
  // The server has 1 and 3, and the form shows 1 and 2. So 2 is lost and leaves the form, while 3
  // has to be removed again.
  await server[0]!.answer({ success: true, ticket: 'new', files: [1, 3] })
  // This removal is sent without `ticket.use()`, which would wait for the ticket request that is
  // itself waiting for `onTicket()`. The reference follows only after it.
  expect(server[0]).toMatchObject({ action: 'remove', body: { ticket: 'new', indexes: [3] } })
  await server[0]!.answer({ success: true })
  expect(server[0]!.body).toMatchObject({ ticket: 'new', hidden: true, role: 'template', directlyAddTo: null })
  await server[0]!.answer(arrives(4, 'template'))
  expect((await adding)?.title).toBe('template')
  expect(titles(api.uploaded)).toEqual(['of the entry', 'template'])
  expect(JSON.stringify(openDialogs.map(({ props }) => props))).toMatch(/form was open for too long: added"/)
})

const failed = { title: 'a', state: 'failed', progress: 0, movedAt: 0 } as const
const waiting = { title: 'b', state: 'waiting', progress: 0, movedAt: 0 } as const
const running = { title: 'c', state: 'running', progress: 40, movedAt: 0 } as const
// `held` joins the titles of the expected uploads in order. With 5000 as the last argument, a
// running upload with `movedAt` 0 counts as stalled, and one with 1 doesn't.
it.each([
  [
    'offline: failed uploads, unless the server has rejected them',
    false,
    [failed, { ...failed, isRejected: true }],
    'a',
  ],
  ['online: no failed uploads', true, [failed], ''],
  ['all unfinished uploads on a dead connection', true, [failed, running, waiting], 'cb'],
  ['none while a file makes progress', true, [{ ...running, movedAt: 1 }, waiting], ''],
  ['none while a file was sent, but has no response yet', true, [{ ...running, progress: 100 }, waiting], ''],
])('files that can be queued: %s', (_, isOnline, files, held) => {
  expect(titles(stalledUploads<UploadProgress>(files, isOnline, 5000)).join('')).toBe(held)
})

it('numbers pasted pictures, which have no names', async () => {
  const api = uploads.getApi('news/attachement', {}, { ticket: 'T' })
  void api.uploadAll([file('', 'image/png'), file('image.png', 'image/png')], true)
  // The count goes on from the first call, since it belongs to the session. A selected 'image.png'
  // keeps its name, unlike a pasted one.
  void api.uploadAll([file('image.png', 'image/png'), file('blob', 'image/svg+xml')])
  expect(titles(api.uploading)).toEqual([
    'Pasted picture 1.png',
    'Pasted picture 2.png',
    'image.png',
    'Pasted picture 3.svg',
  ])
})

/**
 * Builds the start of a JPEG with one orientation field. The lengths of its segments are always
 * big-endian; only the values inside the Exif data follow `little`.
 */
const exif = (little: boolean, turn: number) => {
  const view = new DataView(new ArrayBuffer(64))
  view.setUint16(0, 0xffd8)
  view.setUint16(2, 0xffe0)
  // A length includes its own two bytes but not the marker, so the next segment begins at 2 + 2 +
  // 4 = 8.
  view.setUint16(4, 4)
  view.setUint16(8, 0xffe1)
  view.setUint16(10, 40)
  view.setUint32(12, 0x45786966)
  view.setUint16(18, little ? 0x4949 : 0x4d4d)
  // Counted from the byte order mark at 18, so the list of fields begins at 18 + 8 = 26. Its count
  // takes two bytes, which puts the first field at 28 and its value at 28 + 8 = 36.
  view.setUint32(22, 8, little)
  view.setUint16(26, 1, little)
  view.setUint16(28, 0x0112, little)
  view.setUint16(36, turn, little)
  return view
}
// The cut-off file ends at byte 30, after the field's number but before its value at 36. Reading
// past the end of a `DataView` throws, and the result must still be 1.
it.each([
  ['little-endian', exif(true, 6), 6],
  ['big-endian', exif(false, 3), 3],
  ['a cut-off file', new DataView(exif(true, 6).buffer, 0, 30), 1],
  ['no JPEG', new DataView(new ArrayBuffer(8)), 1],
])('reads the orientation of a photo: %s', (_, bytes, turn) => {
  expect(exifOrientation(bytes)).toBe(turn)
})

it('reads the size of a photo without decoding it', () => {
  const view = exif(true, 6)
  // The Exif segment ends at 8 + 2 + 40 = 50, so the frame begins there. Its height is 5 bytes
  // further on and its width 7: 6000 * 8000 = 48,000,000.
  view.setUint16(50, 0xffc0)
  view.setUint16(55, 6000)
  view.setUint16(57, 8000)
  expect([pixelsOf(view), pixelsOf(exif(true, 6))]).toEqual([48_000_000, 0])
})

it.each([
  ['image', { width: 900 }, '<img src="/uploads/f/1.x" alt="a &amp; b" width="500">'],
  ['image', { width: 300 }, '<img src="/uploads/f/1.x" alt="a &amp; b">'],
  ['video', { width: 9, height: 5, preview: 'p.jpg' }, '<img class="video" src="/p.jpg" width="9" height="5">'],
  ['attachement', {}, '<a href="/uploads/f/1.x" target="_blank">a &amp; b</a>'],
])('creates the HTML of a file with the role %s', (role, meta, markup) => {
  const one = { ...record(1, 'a & b'), role, meta, fileName: 'uploads/f/1.x' }
  expect(getHtmlOfAttachement(one)).toBe(markup)
})

it("doesn't upload files that are too large, and names the limit", async () => {
  const api = uploads.getApi('news/attachement')
  void api.uploadAll([file('a')])
  await settle()
  // The file has 1 byte, which is more than 0.5. The limit is kept for the whole module until the
  // next ticket answer, and one without `maxFileSize` clears it.
  await server[0]!.answer({ success: true, ticket: 'T', maxFileSize: 0.5 })
  expect(server).toHaveLength(0)
  expect(api.uploading).toMatchObject([{ state: 'failed', isRejected: true, error: expect.stringContaining('0 MB') }])
})

it('drops the files of an entry that was deleted meanwhile, and names them', async () => {
  const uploaded = [record(1, 'menu.pdf'), { ...record(2, 'list'), hidden: 1 as const }]
  const begin = async (files?: number[]) => {
    const api = uploads.getApi('news/attachement', { poolId: 7 }, { uploaded })
    void api.getTicket()
    await settle()
    // `JSON.stringify` omits `files` if it is undefined, which together with a `poolId` means that
    // the entry is gone. An empty array still means that it exists.
    await server[0]!.answer({ success: true, ticket: 'T', files })
    return api.uploaded
  }
  // A colleague has removed the files. The form only learns that when it is saved.
  expect(await begin([])).toEqual(uploaded)
  expect(await begin()).toEqual([])
  expect(JSON.stringify(openDialogs.map(({ props }) => props))).toMatch(/"menu.pdf"/)
})
