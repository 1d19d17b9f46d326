import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

const changes = { editedCategories: [], deletedCategories: [], newCategories: [] }

/** Ann manages the ideas of Seaview, and Ben has written one. */
async function hotelWithIdea() {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const call = async (path: string, body: object, who = ann) => (await hotel.post(`/ideas/${path}`, body, who)).json()
  const { idea } = await call('save', { public: 2, title: 'Slide', text: '<p>Down to the pool</p>', quorlID: 1 }, ben)
  return { hotel, ben, cem: hotel.enter(3), call, ideaID: idea.ID }
}

test("categories with ideas can't be deleted, and their names are unique", async () => {
  const { hotel, ben, cem, call, ideaID } = await hotelWithIdea()
  const save = (fields: object, who?: typeof ben) => call('saveCategories', { ...changes, ...fields }, who)
  const categories = async () => (await hotel.get('/ideas/categories.json', ben)).json().categories

  expect((await save({ newCategories: [{ quorlID: 1, name: 'Fun' }] }, ben)).success).toBe(false)
  await save({ newCategories: ['Fun', 'Money'].map(name => ({ quorlID: 1, name })) })
  const [fun, money] = await categories()
  hotel.app.db.run("UPDATE posts SET options = json_set(options, '$.categoryID', ?) WHERE ID = ?", fun.ID, ideaID)

  const refused = [
    { deletedCategories: [fun] },
    { editedCategories: [{ ID: money.ID, newName: 'Fun' }] },
    { newCategories: [{ quorlID: 1, name: ' ' }] },
  ]
  for (const fields of refused) expect((await save(fields)).success).toBe(false)
  expect((await save({ deletedCategories: [money] }, cem)).success).toBe(false)
  expect(await categories()).toEqual([fun, money])
  await save({ deletedCategories: [money], editedCategories: [{ ID: fun.ID, newName: 'Joy' }] })
  expect(await categories()).toMatchObject([{ ID: fun.ID, name: 'Joy' }])
})

test('users who manage ideas set their status with a reason, and export them as PDF and spreadsheet', async () => {
  const { hotel, ben, call, ideaID } = await hotelWithIdea()
  const decision = { ideaID, newStatus: 'green', reason: '<p>It is <b>built</b></p>' }
  expect((await call('submitNewStatus', decision, ben)).success).toBe(false)
  expect((await call('submitNewStatus', { ...decision, reason: '<p><br></p>' })).success).toBe(false)
  expect((await call('submitNewStatus', decision)).success).toBe(true)
  const other = { ...decision, newStatus: 'red' }
  expect((await call('submitNewStatus', { ...other, knownSteps: 0 })).error).toMatch('Someone else')

  const { notifications } = (await hotel.post('/notifications.json', {}, ben)).json()
  expect(notifications).toMatchObject([{ itemID: ideaID }])
  const { idea } = (await hotel.get(`/ideas.json/${ideaID}`, ben)).json()
  expect(idea).toMatchObject({ currentStatus: 'green', status: { reason: decision.reason } })

  const wish = { filter: '/all', reportFields: ['title', 'currentStatus', 'currentStatusText'], format: 'csv' }
  expect((await call('export', wish, ben)).success).toBe(false)
  expect((await call('export', wish)).csv).toBe('"Title","State","Reason"\r\n"Slide","Accomplished","It is built"')
  const pdf = await hotel.post(`/ideas/pdf/${ideaID}`, { pdfOption: { comments: true } }, ben)
  expect(pdf.rawPayload.subarray(0, 4).toString()).toBe('%PDF')
})

test('an idea for some people is not published to everybody if its author may not restrict the readers', async () => {
  const { call, ben } = await hotelWithIdea()
  const idea = { public: 0, recipients: [1], title: 'Secret', text: '<p>Only for Ann</p>', quorlID: 1 }
  expect((await call('save', idea, ben)).success).toBe(false)
  const draft = await call('save', { ...idea, type: 'TEMPLATE', isDraft: true }, ben)
  expect(draft.idea).toMatchObject({ readPublic: 0 })
  expect((await call('save', { ...idea, recipients: [2] })).idea).toMatchObject({ readPublic: 0 })
})
