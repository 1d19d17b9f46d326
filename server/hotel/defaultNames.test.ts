import { expect, test } from 'vitest'
import { ann, ben, dora, openTaskHotel } from '../tasks/fixture.ts'
import { defaultLostAndFound } from './provisionQuorls.ts'
import { defaultRepairTypes } from './defaultRepairTypes.ts'

test('default names are translated for each user, and names changed by the hotel are not', async () => {
  const { app, as, call, create, get } = await openTaskHotel()
  app.db.run(
    'UPDATE quorls SET tmTools = ?, options = ?',
    JSON.stringify([{ ...defaultLostAndFound, titleListing: 'Left behind' }]),
    JSON.stringify(defaultRepairTypes),
  )
  app.db.run("UPDATE users SET language = 'de_DE.utf8.stavora' WHERE ID = ?", ben)
  app.db.run("UPDATE users SET language = 'pl_PL.utf8.stavora' WHERE ID = ?", dora)
  const { taskID, dayID } = await create('Tap drips', {
    editOptions: { type: 'REPAIR' },
    recipients: { user: [ben, dora] },
  })
  await call(ann, 'tasks2/setSecondaryState', { taskID, dayID, state: 'spareParts', reason: '<p>Friday</p>' })

  async function read(userID: number) {
    const [{ tmTools, repairParkingStates }] = (await get('/quorl.json', as(userID))).json().quorls
    const { titleListing, titleDetail, additionalFields, exportFields, actionFields } = tmTools[0]
    const { notifications } = await call(userID, 'notifications.json', {})
    return [
      [titleListing, titleDetail, additionalFields[0].label, exportFields.storage, actionFields.do[0].label],
      Object.values(repairParkingStates).map(state => (state as { label: string }).label),
      notifications[0].actions[0].text,
    ]
  }
  expect(await read(ben)).toEqual([
    ['Left behind', 'Fundsache', 'Aufbewahrt in', 'Aufbewahrt in', 'Übergeben an'],
    ['Wartet auf Ersatzteile', 'Gast im Zimmer', 'Fremdfirma kommt'],
    'Wartet auf Ersatzteile: Friday',
  ])
  expect(await read(dora)).toEqual([
    ['Left behind', 'Rzecz znaleziona', 'Miejsce przechowywania', 'Miejsce przechowywania', 'Komu wydano'],
    ['Czeka na części', 'Gość w pokoju', 'Przyjdzie firma z zewnątrz'],
    'Czeka na części: Friday',
  ])
})
