import { expect, test } from 'vitest'
import { pathTo } from '../core/org/trees.ts'
import { mayCorrectReadings } from '../operations/assets/rights.ts'
import { createHotelWithFile } from './fixture.ts'

async function openHotel() {
  const { db, start } = await createHotelWithFile()
  return {
    db,
    async start(language: string, technicians: string, ...rooms: string[]) {
      const groups = ['Group;May do;Rooms;Credits a day', `${technicians};technics;;`, 'Office;office;;']
      expect(await start(`Language;${language}`, ...groups, 'Floor;Number;Kind', ...rooms)).toBeUndefined()
    },
    /** Adds an asset: from then on the lists are in use, and are not replaced. */
    startUsing: () =>
      db.insert('assets', {
        quorlID: 1,
        name: 'Boiler',
        words: '',
        sortName: '',
        createrID: 1,
        createTime: 1,
        lastChange: 1,
      }),
    /** Returns the groups that receive entries of this type. */
    recipientsOf(type: string, tree = 'repairTypes') {
      const node = db.get<{ ID: number }>('SELECT ID FROM treeNodes WHERE tree = ? AND name = ?', tree, type)
      const people = node && pathTo(db, node.ID).findLast(({ defaultRecipients }) => defaultRecipients)
      const ids = JSON.stringify((people?.defaultRecipients as { group: number[] } | undefined)?.group)
      return node && db.all('SELECT name FROM groups WHERE ID IN (SELECT value FROM json_each(?))', ids)
    },
  }
}

test('a hotel gets its default lists with its first rooms, and keeps those that were changed', async () => {
  const { db, start, recipientsOf, startUsing } = await openHotel()
  await start('English', 'Technicians')
  expect(recipientsOf('Furniture')).toBeUndefined()
  await start('English', 'Technicians', '1;101;Double')
  expect(recipientsOf('Furniture')).toEqual([{ name: 'Technicians' }])
  const userID = db.insert('users', { login: 'tom', name: 'Tom', homequorlID: 1, lastChange: 1 })
  const join = (group: string) =>
    db.run('INSERT INTO groupMembers SELECT ID, ? FROM groups WHERE name = ?', userID, group)
  join('Office')
  expect(mayCorrectReadings(db, userID, 1)).toBe(false)
  join('Technicians')
  expect(mayCorrectReadings(db, userID, 1)).toBe(true)
  db.run('DELETE FROM users WHERE ID = ?', userID)

  // So far, the lists come from the example file. Rename an entry before the hotel's own file is imported.
  db.run("UPDATE treeNodes SET name = 'Mobiles' WHERE name = 'Phones'")
  await start('Deutsch', 'Technik', '1;1;Doppelzimmer', '1;Lobby;Common area')
  expect([recipientsOf('Furniture'), recipientsOf('Möbel')]).toEqual([undefined, [{ name: 'Technik' }]])
  const names = (tree: string) =>
    db.all<{ name: string }>('SELECT name FROM treeNodes WHERE tree = ?', tree).map(({ name }) => name)
  expect(names('tmToolType_lostAndFound')).toContain('Mobiles')
  expect(names('assetTypes')).toContain('Aufzüge')
  // Other default names are translated, too.
  expect(names('ideaCategories')).toEqual(['Allgemein'])
  expect(db.all("SELECT name FROM roomTypes WHERE taskFor = 'commonAreas'")).toEqual([{ name: 'Öffentlicher Bereich' }])

  startUsing()
  await start('English', 'Technicians', '1;1;Double')
  expect(recipientsOf('Möbel')).toEqual([{ name: 'Technicians' }])
  expect(recipientsOf('Temperatur', 'guestTypes')).toEqual([{ name: 'Technicians' }])
})

test('a hotel of an older version gets the missing lists, and keeps its recipients', async () => {
  const { db, start, recipientsOf } = await openHotel()
  await start('English', 'Technicians', '1;101;Double')
  const office = db.get<{ ID: number }>("SELECT ID FROM groups WHERE name = 'Office'")!.ID
  const fields = JSON.stringify({ defaultRecipients: { user: [], group: [office] } })
  db.run('UPDATE quorls SET listsGiven = NULL')
  db.run("DELETE FROM treeNodes WHERE tree = 'repairTypes' AND parentID IS NOT NULL")
  db.run("UPDATE treeNodes SET fields = ? WHERE tree = 'repairTypes'", fields)
  db.run("DELETE FROM treeNodes WHERE tree = 'taskCategories' AND name != 'Safety' AND parentID IS NOT NULL")
  await start('English', 'Technicians', '1;101;Double')
  expect(recipientsOf('Furniture')).toEqual([{ name: 'Office' }])
  expect(db.all("SELECT 1 FROM treeNodes WHERE tree = 'taskCategories'")).toHaveLength(2)
})

test('recipients follow when a group is replaced, and include the old group as long as it has members', async () => {
  const { db, start, recipientsOf, startUsing } = await openHotel()
  await start('English', 'Technicians', '1;101;Double')
  const userID = db.insert('users', { login: 'tom', name: 'Tom', homequorlID: 1, lastChange: 1 })
  db.insert('memberships', { quorlID: 1, userID })
  db.run("INSERT INTO groupMembers (groupID, userID) SELECT ID, ? FROM groups WHERE name = 'Technicians'", userID)
  startUsing()
  await start('English', 'Maintenance', '1;101;Double')
  expect(recipientsOf('Furniture')).toEqual([{ name: 'Technicians' }, { name: 'Maintenance' }])
})
