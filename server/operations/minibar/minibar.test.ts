import { expect, test } from 'vitest'
import type { RoomMinibar } from '../../../api/operations/minibar.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../../core/time/time.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { assignWork } from '../works/assignWork.ts'

async function openMinibar() {
  const { post, db, rooms, roomTypeID, ...people } = await createRoomTestHotel()
  grantAccess(db, 1, null, { minibar: ['use', 'read'] })
  const call = async (who: object, path: string, body: object) =>
    (await post(`/minibar/${path}`, body, { ...who })).json()
  const { newArticle } = await call(people.ann, 'createArticle', { quorlID: 1, title: 'Cola', price: 3.1 })
  const type = {
    quorlID: 1,
    title: 'Minibar',
    description: '',
    useForRooms: true,
    articleListData: [{ articleID: newArticle.ID, count: 4 }],
    settingGroupListData: [{ settingGroupID: roomTypeID }],
  }
  expect((await call(people.ben, 'saveMinibarType', type)).success).toBe(false)
  expect((await call(people.ann, 'saveMinibarType', type)).success).toBe(true)
  const unitID = rooms[0]
  const bar = async (): Promise<RoomMinibar> => (await call(people.ben, 'searchMinibar', { unitID })).minibarList[0]
  return { ...people, db, call, unitID, roomTypeID, bar, articleID: newArticle.ID }
}

test('retries charge a product only once, and the charges of two users add up', async () => {
  const { call, ann, ben, unitID, bar, articleID } = await openMinibar()
  const { ID } = await bar()
  const take = (who: object, key: string, count: number, createTime = unixNow()) =>
    call({ ...who, 'x-request-key': key }, `bar/${ID}/debitMinibarStock`, {
      minibarID: ID,
      unitID,
      charges: [{ articleID, count }],
      createTime,
    })
  const tappedAt = unixNow()
  for (const key of ['first-try', 'first-try']) expect((await take(ben, key, 1, tappedAt)).success).toBe(true)
  await take(ann, 'first-try', 2)
  expect((await bar()).articles).toMatchObject([{ title: 'Cola', price: 3.1, count: 1 }])

  const { listMinibarCharges } = await call(ben, 'listCharges', { unitID })
  expect(listMinibarCharges.map(({ count, price }: { count: number; price: number }) => [count, price])).toEqual([
    [2, 6.2],
    [1, 3.1],
  ])
  await call(ben, `resetMinibarStock/${ID}`, { unitID })
  await take(ann, 'late', 2, unixNow() - secondsPerHour)
  expect((await bar()).articles[0]!.count, 'taken before it was filled up').toBe(4)
  await take(ann, 'now', 1)
  expect((await bar()).articles[0]!.count).toBe(3)
})

test('a late charge from yesterday is accepted, even if the user has no access today and the minibar was removed', async () => {
  const { call, db, ben, ann, unitID, roomTypeID, cleaning, today, bar, articleID } = await openMinibar()
  const { ID, minibarTypeID } = await bar()
  db.run("UPDATE memberships SET states = 'external' WHERE userID = 2")
  const place = { quorlID: 1, flavour: 'housekeeping', unitID, routineID: cleaning, roomTypeID }
  const workID = db.insert('works', { ...place, day: today - 1, status: 'done', conditions: 'stay' })
  assignWork(db, workID, 2)
  await call(ann, `deleteType/${minibarTypeID}`, {})

  const take = async (ago: number) =>
    call(ben, `bar/${ID}/debitMinibarStock`, {
      minibarID: ID,
      unitID,
      charges: [{ articleID, count: 2 }],
      createTime: unixNow() - ago,
    })
  expect([await take(secondsPerDay), await take(0)]).toMatchObject([{ success: true }, { success: false }])
  const { listMinibarCharges } = await call(ann, 'listCharges', { unitID })
  expect(listMinibarCharges).toMatchObject([{ title: 'Cola', count: 2, price: 6.2, userID: 2 }])
})

test('two products of a hotel have different names, ignoring case and spaces', async () => {
  const { ann, articleID, call } = await openMinibar()
  const save = async (path: string, title: string) => (await call(ann, path, { quorlID: 1, title, price: 2 })).success
  expect([await save('createArticle', 'cola '), await save('createArticle', 'Water')]).toEqual([false, true])
  expect([await save(`editArticle/${articleID}`, 'Cola'), await save(`editArticle/${articleID}`, 'Water')]).toEqual([
    true,
    false,
  ])
})

const always = { duration: 'custom', fromDate: '01.01.2020', toDate: '31.12.2099' }

test('the front desk sees the sales outlet of each charge', async () => {
  const { call, ann, unitID } = await openMinibar()
  await call(ann, 'charge', { unitID, price: 30, salesOutlet: 12 })
  const { listMinibarCharges } = await call(ann, 'listCharges', { unitID })
  expect(listMinibarCharges).toMatchObject([{ price: 30, salesOutlet: 12 }])
  const { csv } = await call(ann, 'allRoomChargesReport/export', { reportType: 'csv', ...always })
  expect(csv).toContain(',30,12,')
})

test('sales of a product are added up under its current name', async () => {
  const { call, ann, unitID, articleID } = await openMinibar()
  const take = async (productID: unknown) => call(ann, 'charge', { unitID, productID, amount: 2 })
  await take(articleID)
  await call(ann, `editArticle/${articleID}`, { title: 'Cola 0.2 l', price: 3 })
  await take(articleID)
  await call(ann, `deleteArticle/${articleID}`, {})
  const { newArticle } = await call(ann, 'createArticle', { quorlID: 1, title: 'Cola 0.2 l', price: 3 })
  await take(newArticle.ID)
  const { csv } = await call(ann, 'statsReport/export', { reportType: 'csv', ...always })
  expect(csv.split('\r\n').slice(1)).toEqual(['"Cola 0.2 l",6,1,18.2'])
})

test('users of other hotels have no access to the minibars', async () => {
  const { call, cem, unitID, bar, articleID } = await openMinibar()
  const { ID } = await bar()
  for (const [path, body] of Object.entries({
    searchMinibar: { unitID },
    [`resetMinibarStock/${ID}`]: { unitID },
    charge: { unitID, price: 3 },
    [`editArticle/${articleID}`]: { title: 'Mine', price: 1 },
    [`deleteType/1`]: {},
    [`bar/${ID}/debitMinibarStock`]: { minibarID: ID, unitID, charges: [{ articleID, count: 1 }] },
  })) {
    expect(await call(cem, path, body), path).toMatchObject({ success: false })
  }
  expect((await bar()).articles[0]).toMatchObject({ title: 'Cola', count: 4 })
})

test('only users who charge or edit prices can read them', async () => {
  const { db, call, ann, ben } = await openMinibar()
  const isTold = async (who: object) => (await call(who, 'listArticles', { quorlID: 1 })).success
  expect([await isTold(ann), await isTold(ben)]).toEqual([true, true])
  db.run("DELETE FROM rights WHERE module = 'minibar' AND action = 'use'")
  expect([await isTold(ann), await isTold(ben)]).toEqual([true, false])
})
