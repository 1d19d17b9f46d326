import { ajax } from '@/core/requests/ajax.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import { expect, it, vi } from 'vitest'
import { formFiles } from './formFiles.ts'

const settle = () => new Promise(done => setTimeout(done))
const photo = (ID: number) => ({ ID, index: ID, title: `Photo ${ID}`, role: '' }) as AttachmentRecord

it('what she takes off a template stays off, also while its files are still being copied', async () => {
  ajax.setSI('session')
  const asked: { action: string; answer: (reply: object) => void }[] = []
  vi.stubGlobal(
    'fetch',
    (address: string) =>
      new Promise<Response>(done => {
        asked.push({ action: address.split('/').at(-1)!, answer: reply => done(Response.json(reply)) })
      }),
  )
  async function answer(action: string, reply: object) {
    const [first] = asked.splice(
      asked.findIndex(one => one.action === action),
      1,
    )
    first!.answer({ success: true, ...reply })
    await settle()
  }

  const files = formFiles('news/attachement', () => ({}))
  const filled = files.beginTemplate({ attachementPoolID: 3, attachements: [photo(1), photo(2)] })
  await answer('getTicket', { ticket: 'copies' })
  void files.uploadApi.value.remove(files.uploadApi.value.uploaded[0]!)
  await answer('addCopies', { files: [photo(11), photo(12)] })
  await filled
  await answer('getTicket', { ticket: 'shown', files: [1, 2] })
  await answer('remove', {})
  expect(files.names()).toEqual([2])
})
