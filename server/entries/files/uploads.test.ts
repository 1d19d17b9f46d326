import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { fileToken } from '../../core/accounts/fileTokens.ts'
import { invalidateClientCache } from '../../core/org/directory.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { openHotel, type Hotel } from '../../testing/fixture.ts'
import { addFile, filesIn, poolFor, type Part } from './attachments.ts'
import { applyUploads } from './applyUploads.ts'
import {
  createUploadSession,
  requireSavedSession,
  sessionFiles,
  removeFromForm,
  requireUploadSession,
} from './uploadSessions.ts'

const draw = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#c33' } })
    .jpeg({ quality: 50 })
    .toBuffer()
const picture = await draw(40, 20)

async function openForm(hotel: Hotel, who: Record<'x-si' | 'x-xsrf-token', string>, subject = {}) {
  const base = '/news/attachement'
  const { ticket } = (await hotel.post(`${base}/getTicket`, { quorlID: 1, ...subject }, who)).json()
  const SI = fileToken(hotel.app.db, who['x-si'])
  return {
    ticket,
    /** Uploads a file as a browser does. */
    async add(content: Buffer | string, name: string, sentTicket = ticket, frame?: string) {
      const form = new FormData()
      if (frame) form.append('frame', frame)
      form.append('file', new Blob([new Uint8Array(Buffer.from(content))]), name)
      form.append('ticket', sentTicket)
      const body = new Response(form)
      const headers = { ...who, 'content-type': body.headers.get('content-type')! }
      const payload = Buffer.from(await body.arrayBuffer())
      return hotel.app.inject({ method: 'POST', url: `${base}/add`, payload, headers })
    },
    ask: async (operation: string, body = {}) =>
      (await hotel.post(`${base}/${operation}`, { ticket, ...body }, who)).json(),
    save: async (fields = {}) => {
      const post = { public: 1, groupRecipients: [3], title: 'Menu', text: '', quorlID: 1, ticket, ...fields }
      return (await hotel.post('/news/create', post, who)).json().news
    },
    /** Returns the address of a file as pages use it. */
    address: ({ fileName, hash, ID }: AttachmentRecord, query = '') =>
      `/${fileName}?h=${hash}&i=${ID}&SI=${SI}${query}`,
  }
}

const filesOn = ({ dataDir }: Hotel) => readdirSync(join(dataDir, 'files'))

test.for<[string, string | Buffer, Partial<AttachmentRecord> | RegExp]>([
  ['menu.jpg', picture, { role: 'image', mimeType: 'image/jpeg', meta: { width: 40, height: 20 } }],
  ['108 megapixels.jpg', await draw(12_000, 9000), { role: 'image', meta: { width: 12_000, height: 9000 } }],
  ['no ending', picture, { role: 'image', mimeType: 'image/jpeg' }],
  ['../../../etc/passwd', 'root', { title: 'passwd', role: 'attachement' }],
  ['..\\..\\hotel.sqlite', 'x', { title: 'hotel.sqlite' }],
  ['the "big" menu.txt', 'x', { title: 'the "big" menu.txt' }],
  ['page.txt', '<html><script>alert(1)</script>', { mimeType: 'text/html', role: 'attachement' }],
  ['unicode.htm', Buffer.from('\uFEFF<html>', 'utf16le'), { mimeType: 'text/html' }],
  ['drawing.svg', '<svg onload="alert(1)">', { mimeType: 'image/svg+xml', role: 'attachement' }],
  ['menu\u202Egpj.exe', 'MZ', { title: 'menugpj.exe' }],
  ['photo.jpg', '<script>alert(1)</script>', /photo.jpg: .*not a picture/],
  ['photo.jpg', picture.subarray(0, 200), /photo.jpg: .*damaged/],
])('detects the real type and name of %s', async ([name, content, expected]) => {
  const hotel = await openHotel()
  const { add } = await openForm(hotel, hotel.enter(1))
  const answer = (await add(content, name)).json()
  if (expected instanceof RegExp) {
    expect(answer).toMatchObject({ success: false, error_msg: expect.stringMatching(expected) })
    expect(filesOn(hotel)).toEqual([])
  } else {
    expect(answer.files).toMatchObject([expected])
    expect(answer.files[0].fileName).toMatch(/^uploads\/f\/[0-9a-f]{40}\.\w+$/)
  }
})

test('rejects files that are too large, and stores nothing', async () => {
  const hotel = await openHotel()
  const { add } = await openForm(hotel, hotel.enter(1))
  // The first file is rejected because of its content length, the second one during the upload.
  for (const size of [3_000_000, 1_500_000]) {
    const answer = await add(Buffer.alloc(size), 'film.mov')
    expect([answer.statusCode, answer.json().error_msg]).toEqual([413, 'This file is too large'])
  }
  expect(filesOn(hotel)).toEqual([])
})

test('unsaved forms hold ten times the largest file, until one is saved or discarded', async () => {
  const hotel = await openHotel()
  const { add, save, ask } = await openForm(hotel, hotel.enter(1))
  const film = (at: number) => add(Buffer.alloc(990_000, at), `${at}.mov`)
  for (let at = 0; at < 10; at++) expect((await film(at)).json().success).toBe(true)
  expect((await film(10)).json().error_msg).toMatch(/too many files in unsaved forms/)
  expect(filesOn(hotel)).toHaveLength(10)
  await ask('remove', { shown: [] })
  for (let at = 0; at < 10; at++) expect((await film(at)).json().success).toBe(true)
  await save()
  expect((await film(11)).json().success).toBe(true)
})

test('files are available to those who can read the entry', async () => {
  const hotel = await openHotel()
  const [ann, ben, dora] = [hotel.enter(1), hotel.enter(2), hotel.enter(4)]
  const form = await openForm(hotel, ann)
  const [file] = (await form.add(picture, 'menu "1".jpg')).json().files
  const as = async (who: typeof ann) => (await hotel.get((await openForm(hotel, who)).address(file))).statusCode
  expect([await as(ann), await as(ben)]).toEqual([200, 404])
  await form.save()
  expect([await as(ann), await as(ben), await as(dora)]).toEqual([200, 200, 404])

  const url = form.address(file)
  for (const wrong of [
    url.replace(/h=\w/, 'h='),
    url.replace(/i=\d+/, 'i=9'),
    url.replace(/SI=.*/, `SI=${ann['x-si']}`),
  ]) {
    expect((await hotel.get(wrong)).statusCode).toBe(404)
  }
  // The file token grants access to nothing else.
  expect((await hotel.get('/user.json', { 'x-si': /SI=(\w+)/.exec(url)![1] })).statusCode).toBe(400)

  const part = await hotel.get(url, { range: 'bytes=0-9' })
  expect([part.statusCode, part.rawPayload.length]).toEqual([206, 10])
  const saved = await hotel.get(form.address(file, '&title=menu%20%221%22.jpg'))
  expect(saved.headers['content-disposition']).toBe("attachment; filename*=UTF-8''menu%20%221%22.jpg")
  const fitted = await hotel.get(
    `/components/default/ressourceServer/fitImage.php?width=10&cut=1&file=${url.slice(1).replace('?', '&')}`,
  )
  expect(await sharp(fitted.rawPayload).metadata()).toMatchObject({ width: 10, height: 5 })

  await hotel.get('/user/logout', ann)
  expect((await hotel.get(url)).json().error).toBe('This no longer exists.')
  expect((await hotel.get(url, { accept: 'text/html,*/*' })).body).toContain('<h1>This no longer exists.</h1>')
})

test('only responses that the app reads name its outdated caches, not pictures', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const { add, address } = await openForm(hotel, ann)
  const [file] = (await add(picture, 'menu.jpg')).json().files
  invalidateClientCache(hotel.app.db, ['locations'], [1])
  const updateHeader = async (url: string, headers = {}) =>
    (await hotel.get(url, headers)).headers['x-stavora-cache-update']
  expect(await updateHeader(address(file))).toBeUndefined()
  expect(await updateHeader('/user.json', ann)).toBe('locations')
})

test('a video is played as uploaded, with a frame from the browser as its preview', async () => {
  const hotel = await openHotel()
  const { add, address } = await openForm(hotel, hotel.enter(1))
  const frame = `data:image/jpeg;base64,${picture.toString('base64')}`
  const start = (brand: string) => Buffer.from(`\0\0\0\x18ftyp${brand}\0\0\0\0mp42isom`, 'latin1')
  const send = async (content: Buffer, name: string, drawn: string): Promise<AttachmentRecord> =>
    (await add(content, name, undefined, drawn)).json().files[0]
  const video = await send(start('mp42'), 'tap.mp4', frame)
  expect(video).toMatchObject({ role: 'video', meta: { width: 40, height: 20, mp4: video.fileName } })
  const played = await hotel.get(address(video), { range: 'bytes=4-7' })
  expect([played.statusCode, played.headers['content-type'], played.body]).toEqual([206, 'video/mp4', 'ftyp'])
  const preview = await hotel.get(address({ ...video, fileName: video.meta!.preview! }))
  expect(await sharp(preview.rawPayload).metadata()).toMatchObject({ width: 40, height: 20 })

  // If the uploaded frame of the video isn't valid, the preview is a plain tile.
  const other = await send(start('qt  '), 'tap.mov', frame.slice(0, 200))
  expect(other.meta).toMatchObject({ width: 640, height: 360, mp4: other.fileName })
  const old = await send(Buffer.from('RIFF\0\0\0\0AVI LIST'), 'tap.avi', '')
  expect([old.role, old.meta!.mp4]).toEqual(['video', undefined])
})

test("HTML and SVG files can't run scripts", async () => {
  const hotel = await openHotel()
  const form = await openForm(hotel, hotel.enter(1))
  for (const [name, content, disposition] of [
    ['a.html', '<html><script>alert(1)</script>', /^attachment/],
    ['a.svg', '<svg><script>alert(1)</script></svg>', /^undefined/],
  ] as const) {
    const [file] = (await form.add(content, name)).json().files
    const { headers } = await hotel.get(form.address(file, `&noDownload&title=${name}`))
    expect(headers['content-security-policy']).toMatch(/^sandbox; default-src 'none'/)
    expect(headers['x-content-type-options']).toBe('nosniff')
    expect(String(headers['content-disposition'])).toMatch(disposition)
  }
})

test('a form keeps its files in order and without duplicates, and can remove them', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const { add, ask, save } = await openForm(hotel, ann)
  const files: AttachmentRecord[] = []
  for (const name of ['b.txt', 'a.txt', 'b.txt', 'c.txt']) files.push((await add(name, name)).json().files[0])
  expect(files[2]!.ID).toBe(files[0]!.ID)
  expect((await add('x', 'x.txt', 'made up')).json().error).toBe('invalidTicket')
  await ask('remove', { index: files[1]!.index })
  expect(filesOn(hotel)).toHaveLength(3)
  // The response to this upload got lost.
  await add('d', 'd.txt')
  await ask('remove', { shown: [files[0]!.index, files[3]!.index] })

  const read = async (ID: number) => (await hotel.get(`/news.json/${ID}`, ann)).json()
  const { ID } = await save()
  const { news, attachements } = await read(ID)
  expect(attachements.map((file: AttachmentRecord) => file.title)).toEqual(['b.txt', 'c.txt'])

  // Editing the files of a saved entry has no effect until the form is saved.
  const edit = await openForm(hotel, ann, { poolId: news.attachementPoolID })
  expect(filesOn(hotel)).toHaveLength(2)
  await edit.ask('remove', { indexes: [attachements[0].index] })
  await edit.add(picture, 'd.jpg')
  expect((await read(ID)).attachements).toHaveLength(2)
  const change = { public: 2, title: 'Menu', text: '', quorlID: 1, ticket: edit.ticket }
  await hotel.post(`/news/change/${ID}`, change, ann)
  // The same files are added to a second entry, and stay there when the first one is deleted.
  const copy = await edit.save()
  await hotel.get(`/news/delete/${ID}`, ann)
  await openForm(hotel, ann)
  const [kept] = (await read(copy.ID)).attachements
  expect(kept.title).toBe('c.txt')
  expect(existsSync(join(hotel.dataDir, 'files', kept.fileName.replace('uploads/f/', '')))).toBe(true)
  await hotel.get(`/news/delete/${copy.ID}`, ann)
  await openForm(hotel, ann)
  expect(filesOn(hotel)).toEqual([])
})

test('a file that is removed and added again is saved, even if a draft has it already', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const { add, ask, save } = await openForm(hotel, ann)
  const [file] = (await add(picture, 'a.jpg')).json().files
  await save({ type: 'TEMPLATE', isDraft: true })
  await ask('remove', { index: file.index })
  await add(picture, 'a.jpg')
  const { ID } = await save()
  expect((await hotel.get(`/news.json/${ID}`, ann)).json().attachements).toMatchObject([{ title: 'a.jpg' }])
})

test.for<[part: Part, expected: string[]]>([
  // A retry after a lost response uploads the photo of a checklist answer again. It must not appear twice.
  ['quest/1', ['d.jpg', 'e.jpg']],
  // If the text of an entry contains a picture twice, both copies are kept.
  ['', ['d.jpg', 'd.jpg', 'e.jpg']],
])('a file that is uploaded again with another ticket, to the part "%s"', async ([part, expected]) => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const entryRef = { kind: 'news', ID: 1, dayID: 0 } as const
  for (const titles of [['d.jpg'], ['d.jpg', 'e.jpg']]) {
    const { add, ticket } = await openForm(hotel, ann)
    for (const title of titles) await add(picture, title)
    applyUploads(hotel.app.db, { ticket, userID: 1 }, entryRef, part)
  }
  expect(filesIn(hotel.app.db, entryRef, part).map(({ title }) => title)).toEqual(expected)
})

test.for<[string, userID: number, idleDays: number, upload: string, save: string]>([
  ['is used again after 29 days each time', 1, 29, 'ok', 'ok'],
  ['was last used 31 days ago', 1, 31, 'invalidTicket', 'The files in this form are gone. Please add them again.'],
  ['belongs to another user', 2, 0, 'invalidTicket', 'The files in this form are gone. Please add them again.'],
])('an upload ticket that %s', async ([, userID, idleDays, upload, save]) => {
  const { db } = (await openHotel()).app
  const ticket = createUploadSession(db, 1, null)
  const passDays = (days: number) => {
    db.run('UPDATE uploadSessions SET createTime = createTime - ?', days * secondsPerDay)
    // This deletes expired sessions.
    createUploadSession(db, 1, null)
  }
  const resultOf = (requireSession: typeof requireUploadSession) => {
    try {
      requireSession(db, ticket, userID)
      return 'ok'
    } catch (error) {
      return (error as Error).message
    }
  }
  passDays(29)
  resultOf(requireUploadSession)
  passDays(idleDays)
  expect([resultOf(requireUploadSession), resultOf(requireSavedSession)]).toEqual([upload, save])
})

test("a form that can't be saved because the disk is full doesn't report its files as gone", async () => {
  const { db } = (await openHotel()).app
  const ticket = createUploadSession(db, 1, null)
  db.run('UPDATE uploadSessions SET createTime = createTime - ?', 2 * secondsPerDay)
  db.run("CREATE TRIGGER full BEFORE UPDATE ON uploadSessions BEGIN SELECT RAISE(FAIL, 'disk is full'); END")
  expect(() => requireSavedSession(db, ticket, 1)).toThrow('disk is full')
})

test('a removed file stays removed, even if a copy has replaced it before the form is saved', async () => {
  const { db } = (await openHotel()).app
  const entryRef = { kind: 'news', ID: 1, dayID: 0 }
  const file = { poolID: poolFor(db, entryRef), file: 'a.jpg' }
  const { ID } = addFile(db, file)
  const ticket = createUploadSession(db, 1, file.poolID)
  const session = requireUploadSession(db, ticket, 1)
  removeFromForm(db, session, [ID])
  addFile(db, file)
  db.run('DELETE FROM attachments WHERE ID = ?', ID)
  // The draft of the form gets copies of its files.
  const added = addFile(db, { ticket: session.ticket, file: 'b.jpg' })
  applyUploads(db, { ticket, userID: 1, isHidden: true }, entryRef)
  expect(filesIn(db, entryRef)).toMatchObject([{ file: 'b.jpg' }])
  removeFromForm(db, session, [added.ID])
  applyUploads(db, { ticket, userID: 1 }, entryRef)
  expect(filesIn(db, entryRef)).toEqual([])
})

test("a form gets copies of another entry's files, and removes files from the entry it is saved to", async () => {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const titles = async (ID: number) =>
    (await hotel.get(`/news.json/${ID}`, ann)).json().attachements.map((file: AttachmentRecord) => file.title)
  const first = await openForm(hotel, ann)
  await first.add('a', 'a.txt')
  await first.add('b', 'b.txt')
  const { ID, attachementPoolID: poolId } = await first.save()

  // Ben sees the copies in his form. A second request adds nothing.
  const bens = await openForm(hotel, ben)
  const { files } = await bens.ask('addCopies', { poolId })
  expect((await bens.ask('addCopies', { poolId })).files).toEqual(files)
  expect((await hotel.get(bens.address(files[0]))).statusCode).toBe(200)

  const second = await openForm(hotel, ann)
  await second.add('own', 'own.txt')
  const [copy] = (await second.ask('addCopies', { poolId })).files
  await second.ask('remove', { index: copy.index })
  expect(await titles((await second.save()).ID)).toEqual(['own.txt', 'b.txt'])
  expect(await titles(ID)).toEqual(['a.txt', 'b.txt'])

  // This upload ticket wasn't created for the entry, so the form names the file of the entry that is to be removed.
  const third = await openForm(hotel, ann)
  await third.add('c', 'c.txt')
  const { attachements } = (await hotel.get(`/news.json/${ID}`, ann)).json()
  await third.ask('remove', { index: attachements[0].index })
  expect(await titles(ID)).toEqual(['a.txt', 'b.txt'])
  await hotel.post(`/news/change/${ID}`, { public: 2, title: 'Menu', text: '', quorlID: 1, ticket: third.ticket }, ann)
  expect(await titles(ID)).toEqual(['b.txt', 'c.txt'])

  // Adding copies of files that the entry already has changes nothing.
  const fourth = await openForm(hotel, ann)
  await fourth.ask('addCopies', { poolId })
  await hotel.post(`/news/change/${ID}`, { public: 2, title: 'Menu', text: '', quorlID: 1, ticket: fourth.ticket }, ann)
  expect(await titles(ID)).toEqual(['b.txt', 'c.txt'])

  // If the user may no longer read the entry that the form started with, its files aren't saved with another entry:
  // only those that are added afterwards.
  const { ticket, ask } = await openForm(hotel, ben, { poolId })
  const taken = () => sessionFiles(hotel.app.db, requireSavedSession(hotel.app.db, ticket, 2)).map(({ title }) => title)
  const reference = { role: 'template', item: { ID: 7 } }
  const [fifth, sixth] = [await openForm(hotel, ann, { poolId }), await openForm(hotel, ann, { poolId })]
  await fifth.ask('addRef', reference)
  await sixth.ask('addRef', reference)
  const change = { title: 'Menu', text: '', quorlID: 1, ticket: fifth.ticket }
  const changed = (await hotel.post(`/news/change/${ID}`, { ...change, public: 2 }, ann)).json().attachements
  expect(taken()).toHaveLength(3)
  // After the first form was saved, the second one shows the saved reference instead of its own.
  await sixth.ask('remove', { shown: changed.map(({ index }: AttachmentRecord) => index) })
  await hotel.post(`/news/change/${ID}`, { ...change, public: 2, ticket: sixth.ticket }, ann)
  expect(taken()).toHaveLength(3)
  await hotel.post(`/news/change/${ID}`, { ...change, public: 0, recipients: [1] }, ann)
  expect(taken()).toEqual([])
  await ask('addRef', reference)
  expect(taken()).toHaveLength(1)

  // The entry of an open form was deleted, so the form is saved as a new one.
  await hotel.get(`/news/delete/${ID}`, ann)
  const { success, files: left } = (await hotel.post('/news/attachement/getTicket', { poolId }, ann)).json()
  expect([success, left]).toEqual([true, undefined])
})

test('crops pictures, and accepts pasted pictures and links', async () => {
  const hotel = await openHotel()
  const { add, ask } = await openForm(hotel, hotel.enter(1))
  const [file] = (await add(picture, 'menu.jpg')).json().files
  const newPicturePercentages = { top: 0.5, left: 0, height: 0.5, width: 0.25 }
  const cropped = (await ask('cropImage', { index: file.index, newPicturePercentages })).new
  expect(cropped).toMatchObject({ title: 'menu.jpg', meta: { width: 10, height: 10 } })

  const baseMedia = [{ type: 'image', format: 'jpeg', baseData: `${picture.toString('base64')}"`, hash: -77 }]
  expect((await ask('uploadBase64', { baseMedia, pastedCount: 2 })).files).toMatchObject([
    { hash: -77, role: 'image', title: '3.jpeg' },
  ])
  for (const link of ['javascript:alert(1)', 'file:///etc/passwd', '/news']) {
    expect((await ask('addExternalLink', { link })).success).toBe(false)
  }
  const link = 'http://127.0.0.1:1/inside'
  const { files } = await ask('addExternalLink', { link })
  expect(files).toMatchObject([{ mimeType: 'link/external', fileName: link, title: '127.0.0.1' }])
  // A retry after a lost response adds the link only once.
  expect((await ask('addExternalLink', { link })).files).toEqual(files)
})

test("a user uploads at most six files at a time, and cancelled uploads don't count", async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const [{ add }, other] = [await openForm(hotel, ann), await openForm(hotel, hotel.enter(2))]
  await hotel.app.listen({ port: 0 })
  const { port } = hotel.app.server.address() as AddressInfo
  const headers = { ...ann, 'content-type': 'multipart/form-data; boundary=x', 'content-length': 1000 }
  const photos = Array.from({ length: 15 }, () => {
    const photo = request({ port, method: 'POST', path: '/news/attachement/add', headers }).on('error', () => {})
    photo.write('--x\r\ncontent-disposition: form-data; name="file"; filename="a.jpg"\r\n\r\nhalf')
    return photo
  })
  await vi.waitFor(() => expect(filesOn(hotel)).toHaveLength(6))
  expect((await other.add('x', 'next.txt')).statusCode).toBe(200)
  for (const photo of photos) photo.destroy()
  expect((await add('x', 'next.txt')).statusCode).toBe(200)
  await vi.waitFor(() => expect(filesOn(hotel)).toHaveLength(2))

  hotel.app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")
  expect((await other.add('x', 'b.txt')).json()).toMatchObject({ success: false, error: 'no user' })
})

test('archives contain only files that the user may read', async () => {
  const hotel = await openHotel()
  const [ann, dora] = [hotel.enter(1), hotel.enter(4)]
  const { add, save } = await openForm(hotel, ann)
  const files: AttachmentRecord[] = []
  for (const text of ['one', 'two', 'three', 'four']) files.push((await add(text, 'a.txt')).json().files[0])
  await save()
  await hotel.post('/attachements/rename', { attachementID: files[2]!.ID, name: 'A: 1/2.txt' }, ann)

  const ask = async (who: typeof ann, list = files) =>
    (await hotel.post('/attachements/zipped', { attachements: list.map(file => file.ID) }, who)).json()
  expect(await ask(dora)).not.toHaveProperty('requestID')
  const { requestID } = await ask(ann)
  // A file is deleted before the download.
  rmSync(join(hotel.dataDir, 'files', files[3]!.fileName.replace('uploads/f/', '')))
  const archive = await hotel.get(`/uploads/zip/${requestID}.zip`)
  expect(archive.headers['content-type']).toBe('application/zip')
  const names = archive.rawPayload.toString('latin1').match(/[\w: ]+( \(\d\))?\.txt/g)
  expect(new Set(names)).toEqual(new Set(['a.txt', 'a (2).txt', 'A_ 1_2.txt']))
  expect((await ask(ann, files.slice(3))).success).toBe(false)
  hotel.app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 1")
  expect((await hotel.get(`/uploads/zip/${requestID}.zip`)).statusCode).toBe(404)
  const gone = await hotel.get('/uploads/zip/00.zip', { accept: 'text/html,*/*', 'accept-language': 'de' })
  expect(gone.statusCode).toBe(404)
  expect(gone.body).toContain('<h1>Dieses Archiv ist nicht mehr da. Bitte fordern Sie es noch einmal an.</h1>')
})
