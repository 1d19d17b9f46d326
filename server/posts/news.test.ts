import type { NewsRecord } from '../../api/news.ts'
import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

const post = { public: 2, title: 'Pool', text: '<p>Closed</p>', quorlID: 1 }

test('says what is wrong with a post, and who may write one', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const save = async (fields: object, who = ann) =>
    (await hotel.post('/news/create', { ...post, ...fields }, who)).json()
  const invalid = await save({ title: ' ', text: '<p><br></p>', tags: 'x'.repeat(101) })
  expect(invalid.dataValidation.fields.map((field: { name: string }) => field.name)).toEqual(['title', 'text', 'tags'])
  expect((await save({ public: 1 })).error).toMatch('who may read')
  // A group of another quorl is nobody here.
  expect((await save({ public: 1, groupRecipients: [2] })).success).toBe(false)
  for (const [who, quorlID] of [
    [hotel.enter(2), 1],
    [hotel.enter(3), 1],
  ] as const) {
    expect((await save({ quorlID }, who)).success).toBe(false)
  }
  expect((await save({})).news).toMatchObject({ title: 'Pool', new: '0', recipientCount: 3 })
})

test('lists show each person her own', async () => {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const IDs: Record<string, number> = {}
  for (const [title, fields] of Object.entries({
    all: {},
    kitchen: { public: 1, groupRecipients: [3] },
    admins: { public: 1, groupRecipients: [1] },
  })) {
    IDs[title] = (await hotel.post('/news/create', { ...post, ...fields, title }, ann)).json().news.ID
  }
  const list = async (body: object, who = ben) => {
    const { news } = (await hotel.post('/news.json', body, who)).json()
    return news.map(({ title }: NewsRecord) => title)
  }
  const mark = (word: string, ID: number) => hotel.get(`/news/${word}/${ID}`, ben)
  await hotel.get(`/news.json/${IDs.kitchen}`, ben)
  expect(await list({ filter: '/all' })).toEqual(['kitchen', 'all'])
  expect(await list({ filter: '/mine/byMe' })).toEqual([])
  expect(await list({ filter: '/mine/byMe' }, ann)).toEqual(['admins', 'kitchen', 'all'])
  expect(await list({ unreadOnly: '1' })).toEqual(['all'])
  expect(await list({ singleItem: 1, ID: IDs.admins })).toEqual([])
  await mark('markUnread', IDs.kitchen!)
  await mark('archive', IDs.all!)
  expect([await list({ unreadOnly: true }), await list({ filter: '/myArchive' })]).toEqual([['kitchen'], ['all']])

  expect((await mark('delete', IDs.kitchen!)).statusCode).toBe(403)
  await hotel.get(`/news/like?newsID=${IDs.kitchen}`, ben)
  const { news } = (await hotel.get(`/news.json/${IDs.kitchen}`, ann)).json()
  expect(news.roles.find((role: { objID: number }) => role.objID === 2).roles).toBe('recipient liker')
})
