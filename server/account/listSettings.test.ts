import type { SavedListSetting } from '../../api/account/settings.ts'
import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

test('a list has one default, and saving its style overwrites the previous one', async () => {
  const { enter, get, post } = await openHotel()
  const [ann, ben] = [enter(1), enter(2)]
  const save = async (title: string, kind: number, more = {}, who = ann) => {
    const setting = { settingID: null, userID: null, quorlID: null, module: 'tasks', title, settings: { title } }
    return (await post('/user/saveUserSettings', { ...setting, default: kind, ...more }, who)).json()
  }
  const saved = async (module = 'tasks') =>
    ((await get('/user/getUserSettings', { ...ann })).json().settings[module] ?? []).map(
      (one: SavedListSetting) => `${one.title}${one.default ? '*' : ''}`,
    )

  await save('mine', 0)
  await save('urgent', 1)
  const { ID } = await save('today', 1)
  expect(await saved()).toEqual(['today*', 'mine', 'urgent'])

  await save('now', 2)
  expect(await saved()).toEqual(['now*', 'mine', 'urgent'])
  await save('later', 0, { settingID: String(ID) })
  expect(await saved()).toEqual(['mine', 'urgent', 'later'])

  for (const listStyle of ['compact', 'normal', 'compact']) await save(listStyle, 2, { module: 'taskList', userID: 1 })
  expect(await saved('taskList')).toEqual(['compact*'])

  expect((await save('foreign', 0, { settingID: ID }, ben)).success).toBe(false)
  expect((await save('foreign', 0, { userID: 2 })).success).toBe(false)
  await post('/user/deleteUserSettings', { settingID: ID }, ben)
  expect(await saved()).toHaveLength(3)
  await post('/user/deleteUserSettings', { settingID: ID }, ann)
  expect(await saved()).toEqual(['mine', 'urgent'])
})
