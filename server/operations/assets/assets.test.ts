import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, it, test } from 'vitest'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import {
  plausibilityWarning,
  type Asset,
  type AssetSaveRequest,
  type MeasurementType,
  type SmartTagsAnswer,
} from '../../../api/operations/assets.ts'
import type { WorkDetailAnswer } from '../../../api/operations/works/records.ts'
import { saveChecklist } from '../../checklists/checklists.ts'
import { addNode } from '../../core/org/trees.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { textsOf } from '../../core/texts.ts'
import { unixNow } from '../../core/time/time.ts'
import { openHotel } from '../../testing/fixture.ts'
import { addTag, bindTag, objectsOf } from '../tags/store.ts'

const decoder = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'))
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(decoder)).buffer } })

/** Ann manages the machines of Seaview, where Ben reads the meters. Cem works in another hotel. */
async function openMachines() {
  const hotel = await openHotel()
  const { db } = hotel.app
  db.run(`UPDATE quorls SET products = '["assets","ppm"]'`)
  grantAccess(db, 1, 3, { asset: ['edit'] })
  db.insert('workModules', {
    quorlID: 1,
    flavour: 'ppm',
    settings: JSON.stringify({ basicSettings: { allowEditMeasurements: ['u_1'] } }),
  })
  const node = (name: string, parentID: number | null, fields = {}, quorlID = 1) =>
    addNode(db, { tree: 'assetTypes', quorlID, parentID, name, fields, createTime: 1 })
  const field = (name: string) => {
    const ID = db.insert('customFields', { quorlID: 1, module: 'asset', name, fieldType: 'number', isRequired: 'Y' })
    const dataTypeID = db.insert('dataTypes', { quorlID: 1, module: 'asset', name })
    db.insert('dataTypeFields', { dataTypeID, pos: 0, customFieldID: ID })
    return { ID, dataTypeID }
  }
  const [power, burners] = [field('Power'), field('Burners')]
  const heating = node('Heating', node('Seaview', null), { dataTypeID: power.dataTypeID })
  const more = { dataTypeID: burners.dataTypeID, inheritCustomFields: true, required: { [power.ID]: false } }
  const boilers = node('Boilers', heating, more)
  const [ann, ben, cem] = [hotel.enter(1), hotel.enter(2), hotel.enter(3)]

  const call = async (who: object, path: string, body: object = {}) =>
    (await hotel.post(`/${path}`, body, { ...who })).json()
  const save = async (basicData: Partial<AssetSaveRequest['basicData']>, more: Partial<AssetSaveRequest> = {}) => {
    const data = { name: 'Boiler 2', counterType: 'gas', counterUnit: 'm³', counterValue: 0, ...basicData }
    const request = { basicData: data, status: ['inUse'], assetTypeID: boilers, quorlID: 1, ...more }
    return call(ann, 'assetManagement/save', request)
  }
  const { asset } = (await save({ purchaseDate: '2026-02-03' })) as { asset: Asset }
  return {
    ...hotel,
    db,
    ann,
    ben,
    cem,
    call,
    save,
    asset,
    heating,
    boilers,
    power,
    burners,
    read: (who: object, value: number | string, measurementTime = unixNow(), unit = 'm³') =>
      call(who, 'assetManagement/saveMeasurement', { data: { assetID: asset.ID, value, unit, measurementTime } }),
    readings: async ({ ID } = asset) =>
      (await call(ben, 'assetManagement/measurements.json', { assetID: ID })).measurements as { value: number }[],
  }
}

test("users can find, change and replace a machine if they have the permission, and other hotels can't see it", async () => {
  const { ann, ben, cem, call, save, asset, boilers, power, burners, db } = await openMachines()
  const find = async (who: object, body: object) =>
    ((await call(who, 'assetManagement/assets', body)).assets as Asset[]).map(({ name }) => name)
  await save({ name: 'Boiler 10', description: 'With Wi-Fi', counterType: null })
  expect(await find(ben, { sort: 'nameAsc' })).toEqual(['Boiler 2', 'Boiler 10'])
  expect(await find(ben, { q: 'boil heat' })).toHaveLength(2)
  expect(await find(ben, { q: 'wi-fi' })).toEqual(['Boiler 10'])
  expect(await find(ben, { q: 'wifi' })).toEqual(['Boiler 10'])
  expect(await find(ben, { typeID: boilers, dateFilter: 'purchaseDate', periodEnd: '01.02.2026' })).toEqual([])
  expect(await find(cem, {})).toEqual([])

  const detail = (who: object) => call(who, 'assetManagement/detail', { assetID: asset.ID })
  expect(await detail(cem)).toMatchObject({ success: false, error: 'Read accesss denied' })
  expect((await detail(ben)).currentUserRights).toMatchObject({ edit: true, write: false })
  // A field that isn't sent is cleared.
  const customFieldsValues = [
    { customFieldID: power.ID, numberValue: 4711 },
    { customFieldID: burners.ID, stringValue: 'O`Brien' },
  ]
  await save({ name: 'Boiler two' }, { assetID: asset.ID, customFieldsValues })
  const { assets } = await detail(ann)
  expect(assets).toMatchObject({ name: 'Boiler two', purchaseDate: '', dataTypeID: burners.dataTypeID })
  expect(assets.customFieldValuesList).toMatchObject(customFieldsValues)
  for (const q of ['4711', 'O’Brien']) expect(await find(ben, { q })).toEqual(['Boiler two'])

  const unitID = db.insert('workUnits', { quorlID: 1, type: 'asset', objID: Number(asset.ID), name: 'Boiler two' })
  const round = { quorlID: 1, flavour: 'ppm', name: 'Check', taskFor: 'assets' }
  db.insert('roomTypeUnits', { unitID, roomTypeID: db.insert('roomTypes', round) })
  const tag = addTag(db, 1)
  bindTag(db, tag.ID, 'asset', Number(asset.ID))
  const { asset: successor } = await save({ name: 'Boiler 3' }, { replacedAssetID: asset.ID })
  expect(objectsOf(db, tag.ID, 'asset')).toEqual([successor.ID])
  expect((await detail(ann)).assets.status).toEqual(['replaced'])
  expect(db.all('SELECT objID FROM roomTypeUnits JOIN workUnits ON workUnits.ID = unitID')).toEqual([
    { objID: successor.ID },
  ])

  expect((await call(ben, `assetManagement/deleteAsset/${asset.ID}`)).success).toBe(false)
  expect((await call(ann, `assetManagement/deleteAsset/${asset.ID}`)).success).toBe(true)
  expect((await detail(ann)).success).toBe(false)
})

test('a type inherits custom fields, and can override which are required', async () => {
  const { app, call, get, ann, ben, cem, asset, heating, boilers, burners } = await openMachines()
  const fields = async (who: object) => (await get(`/assetTypes/${boilers}/customFields/`, { ...who })).json()
  expect((await fields(ben)).customFields).toMatchObject([
    { name: 'Power', required: false },
    { name: 'Burners', required: true },
  ])
  expect((await fields(cem)).success).toBe(false)

  const save = (who: object, body: object) => call(who, 'assetManagement/saveType', body)
  const boilerType = { typeID: boilers, name: 'Burners', dataTypeID: burners.dataTypeID, inheritCustomFields: false }
  expect((await save(ben, boilerType)).success).toBe(false)
  expect((await save(ann, { typeID: heating, name: 'Heating', parentID: boilers })).success).toBe(false)
  expect((await save(ann, boilerType)).success).toBe(true)
  const required = { assetTypeCustomFieldData: { required: false } }
  const url = `/assetTypes/${boilers}/customFields/${burners.ID}/`
  await app.inject({ method: 'PATCH', url, payload: required, headers: ann })
  expect((await fields(ben)).customFields).toMatchObject([{ name: 'Burners', required: false }])

  // If a type is deleted, its assets get the parent type.
  await call(ann, 'assetManagement/deleteType', { assetTypeID: boilers, recursive: false })
  const { assets } = await call(ben, 'assetManagement/detail', { assetID: asset.ID })
  expect(assets.assetTypeID).toBe(heating)
})

test('a reading that is lower than the last one returns a warning', async () => {
  const { ann, ben, cem, call, read, readings } = await openMachines()
  const now = unixNow()
  expect(await read(ben, 100, now)).toEqual({ success: true })
  expect((await read(ben, 7, now)).warningMessage).toBe('The last reading was higher: 100')
  for (const refused of [
    read(cem, 1),
    read(ben, 'x'),
    read(ben, -1),
    read(ben, 1, now + 9000),
    read(ben, 1, now, 'kWh'),
  ]) {
    expect((await refused).success).toBe(false)
  }
  expect(await readings()).toMatchObject([{ value: 100 }, { value: 7 }])

  const [, last] = (await readings()) as { value: number; ID?: number }[]
  const modify = (who: object, action: string, data = {}) =>
    call(who, 'assetManagement/modifyMeasurement', { measurementID: last!.ID, action, data })
  // Users can correct their own reading until there is a newer one.
  expect(await modify(ben, 'edit', { value: 150 })).toEqual({ success: true })
  await read(ann, 160, now + 1)
  expect((await modify(ben, 'edit', { value: 170 })).success).toBe(false)
  expect(await modify(ann, 'edit', { value: 170 })).toEqual({ success: true })
  expect(await readings()).toMatchObject([
    { value: 100 },
    { value: 170, lastEditInfo: { createrID: 1 } },
    { value: 160 },
  ])
  await modify(ann, 'delete')
  expect(await readings()).toMatchObject([{ value: 100 }, { value: 160 }])
})

test('a number in a checklist is stored as a reading of the machine, and so are its corrections', async () => {
  const { ann, cem, call, save, read, readings, asset, db } = await openMachines()
  const { asset: otherAsset } = (await save({ name: 'Boiler 3', counterUnit: 'kWh' })) as { asset: Asset }
  await read(ann, 100, unixNow() - 60)
  const point = { questType: 'measurement' as const, response: 'number' as const }
  const quests = [point, { ...point, asset: { ID: otherAsset.ID, name: 'Boiler 3' } }]
  const checklist = saveChecklist(db, 1, null, { quests, mode: 'alone' })
  const routine = { quorlID: 1, flavour: 'ppm', type: 'maintenance', name: 'Maintenance', stepGroup: 'ppm' }
  const round = { quorlID: 1, flavour: 'ppm', name: 'Meters', taskFor: 'assets' }
  const workID = db.insert('works', {
    quorlID: 1,
    flavour: 'ppm',
    day: 1,
    unitID: db.insert('workUnits', { quorlID: 1, type: 'asset', objID: Number(asset.ID), name: 'Boiler 2' }),
    routineID: db.insert('routines', routine),
    roomTypeID: db.insert('roomTypes', round),
    userID: 1,
    status: 'open',
    conditions: 'commonArea',
  })
  const entryID = db.insert('workEntries', { workID, condition: 'commonArea', checklistID: checklist.ID })
  const former = new Map<number, object>()
  const answer = async (response: string | null, { who = ann, at = 0, comment = '' } = {}) => {
    const reply = await call(who, 'housekeeping/checklists/respond', {
      checklistID: checklist.ID,
      questID: checklist.quests[at]!.ID,
      item: { workGroupID: workID, workID: entryID },
      state: response === null ? 'unset' : 'done',
      response,
      comment,
      formerResponse: former.get(at) ?? null,
    })
    if (reply.success) former.set(at, reply.changes.new[0])
    return reply
  }
  // The checklist item names no machine, so the reading belongs to the one where the work is done.
  expect((await answer('9')).warningMessage).toBe('The last reading was higher: 100')
  expect(await answer('109,5')).not.toHaveProperty('warningMessage')
  expect((await answer('500', { who: cem })).success).toBe(false)
  expect(await readings()).toMatchObject([{ value: 100 }, { value: 109.5 }])
  // A correction of the reading stays if a comment is added to the answer.
  const { ID: measurementID } = db.get<{ ID: number }>('SELECT max(ID) AS ID FROM assetMeasurements')!
  await call(ann, 'assetManagement/modifyMeasurement', { measurementID, action: 'edit', data: { value: 108 } })
  await answer('109,5', { comment: 'Hard to read' })
  expect(await readings()).toMatchObject([{ value: 100 }, { ID: measurementID, value: 108 }])
  // A correction of the answer keeps the time of the reading.
  const measurementTime = unixNow() - 30
  db.run('UPDATE assetMeasurements SET measurementTime = ? WHERE ID = ?', measurementTime, measurementID)
  await answer('109')
  expect(await readings()).toMatchObject([{ value: 100 }, { ID: measurementID, value: 109, measurementTime }])
  await answer('7', { at: 1 })
  expect(await readings(otherAsset)).toMatchObject([{ value: 7 }])
  await answer(null)
  expect(await readings()).toMatchObject([{ value: 100 }])

  await save({ counterType: null }, { assetID: asset.ID })
  expect((await answer('110')).success).toBe(true)
  expect(await readings()).toHaveLength(1)

  const meter = async () => {
    const { work } = (await call(ann, 'housekeeping/work/details', { workID })) as WorkDetailAnswer
    return Object.values(work!.works)[0]!.checklist!.quests[1]!.asset
  }
  await save({ name: 'Steam boiler', counterUnit: 'MWh' }, { assetID: otherAsset.ID })
  expect(await meter()).toMatchObject({ name: 'Steam boiler', unit: 'MWh' })

  // From now on, the checklist item means the successor, even when the replaced machine is deleted.
  const { asset: successor } = (await save({ name: 'Boiler 4' }, { replacedAssetID: otherAsset.ID })) as {
    asset: Asset
  }
  await answer('8', { at: 1 })
  expect(await readings(otherAsset)).toMatchObject([{ value: 8 }])
  await answer(null, { at: 1 })
  expect(await meter()).toMatchObject({ name: 'Boiler 4', unit: 'm³' })
  const remove = ({ ID }: Asset) => call(ann, `assetManagement/deleteAsset/${ID}`)
  await remove(otherAsset)
  expect(await answer('3', { at: 1 })).not.toHaveProperty('warningMessage')
  expect(await readings(successor)).toMatchObject([{ value: 3 }])
  // After the machines are deleted, work in progress can still be finished, but a warning says what happens to the
  // reading.
  await remove(asset)
  await remove(successor)
  expect((await answer('4', { at: 1 })).warningMessage).toMatch('no longer exists')
})

const day = 86_400
it.each<[string, MeasurementType, number[], number, string | undefined]>([
  ['consumption as usual', 'meterReading', [100, 110, 120], 131, undefined],
  ['one digit too many', 'meterReading', [100, 110, 120], 1300, 'That’s 1180 a day. The highest so far was 10.'],
  ['lower than the last reading', 'meterReading', [100, 110, 1300], 131, 'The last reading was higher: 1300'],
  ['no consumption before', 'meterReading', [100, 100], 1300, undefined],
  ['the first reading', 'meterReading', [], 1300, undefined],
  [
    'one digit too many in a consumption',
    'consumption',
    [9, 10, 8],
    101,
    'That’s 101 a day. The highest so far was 10.',
  ],
])('%s', (_, measurementType, before, value, expected) => {
  const [last, ...former] = [...before, value].map((one, at) => ({ value: one, measurementTime: at * day })).reverse()
  const meter = { measurementType, counterValue: '' }
  expect(plausibilityWarning(meter, last!, former.reverse(), textsOf('en_US'), String)).toBe(expected)
})

test('an export has the same assets as the list, with the selected columns and days', async () => {
  const { ann, ben, cem, call, save, read, power, asset, db } = await openMachines()
  const customFieldsValues = [{ customFieldID: power.ID, numberValue: 9 }]
  await save({ name: '=1+1', supplier: '@home', counterType: null }, { customFieldsValues })
  const now = unixNow()
  await read(ben, 100, now - 60)
  await read(ben, 107, now)

  const rows = async (who: object, path: string, body: object) => {
    const { csv } = await call(who, `assetManagement/amExport/${path}`, { format: 'csv', ...body })
    return (csv as string).split('\r\n').slice(1)
  }
  const reportFields = ['typePath', 'additionalFeatures', 'purchaseDate', 'supplier', 'name', 'assetStatus']
  expect(await rows(ben, 'assets', { reportFields, sort: 'nameDesc' })).toEqual([
    `"Boiler 2","","In use","Heating > Boilers","2026-02-03",""`,
    `"'=1+1","'@home","In use","Heating > Boilers",,"Power: 9"`,
  ])
  expect(await rows(ben, 'assets', { reportFields: ['name'], name: 'boil' })).toEqual(['"Boiler 2"'])
  expect(await rows(cem, 'assets', { reportFields: ['name'], quorlID: 1 })).toEqual([])

  const readings = (who: object, body: object) => rows(who, 'assetmeasurements', body)
  expect(await readings(ann, { duration: 'all' })).toMatchObject([
    expect.stringMatching(/^"Boiler 2","","Gas","[^"]+",100,"m³","/),
    expect.stringMatching(/,107,/),
  ])
  expect(await readings(ann, { duration: 'custom', fromDate: '01.03.2026', toDate: '31.03.2026' })).toEqual([])
  expect(await readings(cem, { duration: 'all' })).toEqual([])
  const noDays = await call(ann, 'assetManagement/amExport/assetmeasurements', { duration: 'custom' })
  expect(noDays.success).toBe(false)

  // Some meters are read every few minutes: the screen says that it doesn't show all readings, and the file contains
  // all.
  db.run(
    `INSERT INTO assetMeasurements (assetID, value, measurementTime, createrID)
     SELECT ?, 1, value, 1 FROM json_each(?)`,
    Number(asset.ID),
    JSON.stringify([...Array(9000).keys()]),
  )
  const { measurements, showMore } = await call(ben, 'assetManagement/measurements.json', { assetID: asset.ID })
  expect([measurements.length, measurements.at(-1).value, showMore]).toEqual([9000, 107, true])
  expect(await rows(ben, 'measurements', { assetIDs: [asset.ID] })).toHaveLength(9002)
  // After the test, each request is repeated with invalid values. With so many readings, that would take long.
  db.run('DELETE FROM assetMeasurements')
})

test('users who may see a machine can print its tags, which lead to it', async () => {
  const { app, get, ben, ann, cem, call, asset, db } = await openMachines()
  grantAccess(db, 1, 1, { tag: ['edit'] })
  const ofAsset = { quorlID: 1, objID: asset.ID, objType: 'asset' }
  for (let count = 0; count < 30; count++) await call(ann, 'mobileTags/createTagByObject', ofAsset)
  const { listTags } = (await call(ben, 'mobileTags/listTagsByObject', ofAsset)) as SmartTagsAnswer
  const IDs = listTags.map(({ ID }) => ID)

  const labels = (who: object, quorlID = 1) =>
    get(`/mobileTags/exportPDF/${quorlID}/1/1/0/0/${IDs.map(ID => `${ID}.1`).join()}`, { ...who })
  expect((await labels(ben)).body).toMatch(/^%PDF/)
  for (const refused of [labels(cem), labels(cem, 2), labels({})]) expect((await refused).json().success).toBe(false)

  // This tag is also assigned to a room, so it must not be deleted.
  bindTag(db, Number(IDs[1]), 'roomLocation', 7)
  for (const ID of IDs.slice(1, 3)) await call(ann, `mobileTags/deleteTag/${ID}`, ofAsset)
  expect(IDs.slice(0, 3).map(ID => db.get('SELECT ID FROM smartTags WHERE ID = ?', Number(ID)))).toEqual([
    { ID: IDs[0] },
    { ID: IDs[1] },
    undefined,
  ])
  expect(objectsOf(db, Number(IDs[1]), 'asset')).toEqual([])

  const pictures = (who: object, quorlID: number) => call(who, 'mobileTags/exportZIP', { quorlID, tagData: [IDs[0]] })
  expect((await pictures(cem, 1)).success).toBe(false)
  expect((await pictures(cem, 2)).success).toBe(false)
  async function printed() {
    const { requestID } = await pictures(ben, 1)
    const zip = (await app.inject(`/uploads/zip/${requestID}.zip`)).rawPayload
    // The archive contains the picture uncompressed, so its beginning can be found in the file.
    const picture = zip.subarray(zip.indexOf('\x89PNG', 0, 'latin1'))
    return (await readBarcodes(new Uint8Array(picture)))[0]?.text.replace(listTags[0]!.code, 'CODE')
  }
  // The default is an HTTP address, since not every hotel has HTTPS.
  expect(await printed()).toMatch(/^http:\/\/localhost(:80)?\/tag\/CODE$/)
  app.settings.publicUrl = 'http://192.168.1.10:8080/'
  expect(await printed()).toBe('http://192.168.1.10:8080/tag/CODE')
  app.settings.tagHost = 'tag.hotel.example'
  expect(await printed()).toBe('https://tag.hotel.example/CODE')
})

test('a checklist can only name meters of its own hotel', async () => {
  const { ann, call, save, asset, db } = await openMachines()
  db.run(`UPDATE quorls SET products = '["assets","tasks2"]'`)
  const point = (assetID: unknown) => [{ questType: 'measurement', response: 'number', meta: { assetID } }]
  const write = (quests: object[], path = 'save') =>
    call(ann, `tm2/checklists/${path}`, { quorlID: 1, type: 'TASK', quests })
  const { checklist } = await write(point(asset.ID))
  expect(checklist.quests).toMatchObject([{ meta: { assetID: asset.ID }, asset: { name: 'Boiler 2', unit: 'm³' } }])

  const { asset: foreign } = (await save({ name: 'Boiler next door' })) as { asset: Asset }
  db.run('UPDATE assets SET quorlID = 2 WHERE ID = ?', Number(foreign.ID))
  const { asset: door } = (await save({ name: 'Fire door', counterType: null })) as { asset: Asset }
  const named = [{ ...point(asset.ID)[0], asset: { ID: foreign.ID, name: 'Boiler 2' } }]
  for (const quests of [point(foreign.ID), point(String(foreign.ID)), point(door.ID), point(99), named]) {
    for (const path of ['save', `save/${checklist.ID}`]) {
      expect((await write(quests, path)).error).toMatch(/^There is no meter/)
    }
  }
})
