import { ajax } from '@/core/requests/ajax.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { formFiles } from './formFiles.ts'

const nextTask = () => new Promise(done => setTimeout(done))
const photo = (ID: number, fileName = '') =>
  ({ ID, index: ID, title: `Photo ${ID}`, role: '', fileName }) as AttachmentRecord

const asked: { action: string; answer: (reply: object) => void }[] = []
async function answer(action: string, reply: object) {
  const [first] = asked.splice(
    asked.findIndex(one => one.action === action),
    1,
  )
  first!.answer({ success: true, ...reply })
  await nextTask()
}
beforeEach(() => {
  ajax.setSI('session')
  vi.stubGlobal(
    'fetch',
    (address: string) =>
      new Promise<Response>(done => {
        asked.push({ action: address.split('/').at(-1)!, answer: reply => done(Response.json(reply)) })
      }),
  )
})

it('files removed from a template stay removed, even while they are still being copied', async () => {
  const files = formFiles('news/attachement', () => ({}))
  const filled = files.beginTemplate({ attachementPoolID: 3, attachements: [photo(1), photo(2)] })
  await answer('getTicket', { ticket: 'copies' })
  void files.uploadApi.value.remove(files.uploadApi.value.uploaded[0]!)
  await answer('addCopies', { files: [photo(11), photo(12)] })
  await filled
  await answer('getTicket', { ticket: 'shown', files: [1, 2] })
  await answer('remove', {})
  expect(files.fileIDs()).toEqual([2])
})

it('the files of a resumed draft are copied, since the draft may be deleted on another device', async () => {
  const files = formFiles('news/attachement', () => ({}))
  const isThere = files.beginDraft({ attachementPoolID: 3, attachements: [photo(1)] })
  await answer('getTicket', { ticket: 'copies' })
  await answer('addCopies', { files: [photo(11)] })
  await isThere
  expect([files.fileIDs(), await files.ticketFor(false)]).toEqual([[11], 'copies'])
})

it('resuming the draft of an edit keeps changes that others have made to the files', async () => {
  const files = formFiles('news/attachement', () => ({}))
  const template = (ID: number) => ({ ...photo(ID), role: 'template', item: { ID: 8 } })
  // The user has removed "a" and added "c" and a template. Meanwhile a colleague has removed "b" and added "d".
  files.begin({ attachementPoolID: 3, attachements: [photo(1, 'a'), photo(4, 'd')] }, { newsID: 7 })
  const attachements = [photo(12, 'b'), photo(13, 'c'), template(14)]
  const change = { added: ['c', '{"ID":8}'], takenOff: ['a'] }
  const isThere = files.applyChange({ attachementPoolID: 5, attachements }, change)
  await answer('getTicket', { ticket: 'T', files: [1, 4] })
  await answer('remove', {})
  await answer('addCopies', { files: [photo(23, 'c'), template(24)] })
  await isThere
  expect(files.fileIDs()).toEqual([4, 23, 24])

  // The entry is deleted, with the files it had.
  files.dropEntryFiles()
  expect(files.fileIDs()).toEqual([23, 24])
})
