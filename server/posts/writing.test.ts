import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

const post = { public: 2, title: 'Pool', text: '<p>Closed</p>', quorlID: 1 }

test('an idea gets the category that its author has named', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const save = async (fields: object) => (await hotel.post('/ideas/save', { ...post, ...fields }, ann)).json()
  await hotel.post(
    '/ideas/saveCategories',
    { editedCategories: [], deletedCategories: [], newCategories: [{ quorlID: 1, name: 'Guests' }] },
    ann,
  )
  const { categories } = (await hotel.get('/ideas/categories.json', ann)).json()
  const [{ ID }] = categories
  const { idea } = await save({ ideaID: null, chosenCategoryName: 'Guests' })
  expect(idea.categoryID).toBe(ID)
  expect((await save({ ideaID: idea.ID, chosenCategoryName: 'Gone' })).error).toMatch('category')
  expect((await save({ ideaID: idea.ID, chosenCategoryName: null })).idea.categoryID).toBe(ID)
  // Drafts may have no category.
  expect((await save({ type: 'TEMPLATE', isDraft: true, chosenCategoryName: null })).success).toBe(true)
})

test('users who may not publish can correct the text of news whose recipients may edit it', async () => {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const corrected = async (recipientEdit: boolean) => {
    const { news } = (await hotel.post('/news/create', { ...post, recipientEdit, tags: 'pool' }, ann)).json()
    const wish = { ...post, title: 'Pool, too', public: 0, groupRecipients: [1], tags: '', publishTime: 'now' }
    const { success } = (await hotel.post(`/news/change/${news.ID}`, wish, ben)).json()
    const { title, readPublic, tags, createTime } = (await hotel.get(`/news.json/${news.ID}`, ann)).json().news
    return [success, title, readPublic, tags, createTime === news.createTime]
  }
  // Unfinished posts are saved as drafts.
  const unfinished = { ...post, type: 'TEMPLATE', isDraft: true }
  const saves = async (more: object) =>
    (await hotel.post('/news/create', { ...unfinished, ...more }, ben)).json().success
  expect([await saves({}), await saves({ isDraft: false }), await saves({ type: '' })]).toEqual([true, false, false])
  expect(await corrected(false)).toEqual([false, 'Pool', 2, 'pool', true])
  expect(await corrected(true)).toEqual([true, 'Pool, too', 2, 'pool', true])
})

test('a post with an invalid date is rejected instead of being published at once', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const statusOf = async (times: object) => (await hotel.post('/news/create', { ...post, ...times }, ann)).statusCode
  expect(await statusOf({ publishTime: 'datetime', publishDate: '2099-02-01 08:00' })).toBe(400)
  expect(await statusOf({ deactivate: 'datetime', deactivateDate: '31.02.2099' })).toBe(400)
  expect(await statusOf({ publishTime: 'datetime', publishDate: '01.02.2099 08:00' })).toBe(200)
})

test('the form of a handover gets the last recipients, and those who may always read it', async () => {
  const hotel = await openHotel()
  const [ann, dora] = [hotel.enter(1), hotel.enter(4)]
  const recents = async (who = ann) => (await hotel.post('/handover/lastContacted', { quorlID: 1 }, who)).json()
  expect((await recents()).recentRecipients).toEqual({ user: [], group: [] })
  await hotel.post('/handover/create', { ...post, recipients: [2], groupRecipients: [3], groupsAllowed: [1] }, ann)
  await hotel.post('/handover/create', { ...post, type: 'TEMPLATE', recipients: [3] }, ann)
  expect((await recents()).recentRecipients).toEqual({ user: [2], group: [3] })
  expect((await recents(dora)).recentRecipients?.user ?? []).toEqual([])
  for (const path of ['news', 'handover', 'ideas']) {
    const { notPublicRead } = (await hotel.post(`/${path}/alwaysAllowedToRead`, { quorlID: 1 }, ann)).json()
    expect(notPublicRead.user).toContain(1)
  }
  // Ben was the only member of the kitchen group, and has left. A template may still name both.
  hotel.app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")
  expect((await recents()).recentRecipients).toEqual({ user: [], group: [] })
  for (const named of [{ recipients: [2] }, { groupRecipients: [3] }]) {
    expect((await hotel.post('/handover/create', { ...post, ...named }, ann)).json().error).toMatch('deactivated')
  }
})

test('a new user is welcomed by name, with the text of the template', async () => {
  const hotel = await openHotel()
  // The hotel had selected another template, which was deleted.
  hotel.app.db.run("UPDATE quorls SET options = json_set(options, '$.welcomeTemplate', 99)")
  const ann = hotel.enter(1)
  const call = async (path: string, body: object) => (await hotel.post(path, body, ann)).json()
  const text = '<p>Dear [Mr./Mrs.] [last_name], your locker is open.</p>'
  const content = { ...post, type: 'TEMPLATE', title: 'Welcome, [first_name]!', text, recipients: [2] }
  const { handover } = await call('/handover/create', content)
  const record = { title: 'Welcome', description: '', itemType: 'handover', itemID: handover.ID, quorlID: 1 }
  const welcomeTemplateID = async () => (await hotel.get('/quorl.json', ann)).json().quorls[0].welcomeTemplate
  expect(await welcomeTemplateID()).toBeUndefined()
  const { template } = await call('/templates/editTemplate_handover', record)
  expect(await welcomeTemplateID()).toBe(template.ID)

  const person = {
    givenName: 'Zoe',
    surName: '<b>Hill</b>',
    gender: 'male',
    chosenGender: 'female',
    pwd1: 'first password',
  }
  const request = { ...person, pwd2: person.pwd1, sendWelcomeMessage: true }
  const { userID } = await call('/user/register', request)
  const { handovers } = await call('/handover.json', { filter: '/mine/byMe' })
  expect(handovers).toMatchObject([
    { title: 'Welcome, Zoe!', recipients: [{ recipientType: 'user', recipientID: userID }], recipientCount: 1 },
  ])
  const { handover: whole } = (await hotel.get(`/handover.json/${handovers[0].ID}`, ann)).json()
  expect(whole.text).toBe('<p>Dear Mrs. &lt;b&gt;Hill&lt;/b&gt;, your locker is open.</p>')
})
