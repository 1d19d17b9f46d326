import { expect, test } from 'vitest'
import type { AssetCheckAnswer, AssetImportRow } from '../../../../api/operations/assetImport.ts'
import type { Asset } from '../../../../api/operations/assets.ts'
import { addNode } from '../../../core/org/trees.ts'
import { makeSheet } from '../../../core/documents/spreadsheet.ts'
import { openHotel } from '../../../testing/fixture.ts'
import { parseDateAndTime } from './readCells.ts'

type Who = Record<'x-si' | 'x-xsrf-token', string>

/** Ann may add machines to Seaview, Ben may only see them, and Cem works in another hotel. */
async function openMachines() {
  const hotel = await openHotel({ uploadLimit: 5_000_000 })
  const { db } = hotel.app
  db.run(`UPDATE quorls SET products = '["assets"]'`)
  const node = (tree: 'assetTypes' | 'locations', name: string, parentID: number | null, fields = {}) =>
    addNode(db, { tree, quorlID: 1, parentID, name, fields, createTime: 1 })
  const customFieldID = db.insert('customFields', { quorlID: 1, module: 'asset', name: 'Power', fieldType: 'number' })
  const dataTypeID = db.insert('dataTypes', { quorlID: 1, module: 'asset', name: 'Heating' })
  db.insert('dataTypeFields', { dataTypeID, pos: 0, customFieldID })
  const allTypes = node('assetTypes', 'Seaview', null)
  const boilers = node('assetTypes', 'Boilers', allTypes, { dataTypeID })
  node('assetTypes', 'Lifts', allTypes)
  const house = node('locations', 'Seaview', null)
  const cellar = node('locations', 'Cellar', house)
  node('locations', 'Store', cellar)
  node('locations', 'Store', node('locations', 'Roof', house))

  const call = async (who: object, path: string, body: object = {}) =>
    (await hotel.post(`/assetManagement/${path}`, body, { ...who })).json()
  async function upload(who: Who, file: string | Buffer, name = 'assets.csv'): Promise<string> {
    const { ticket } = await call(who, 'attachment/getTicket', { quorlID: 1 })
    const form = new FormData()
    form.append('ticket', ticket)
    form.append('file', new Blob([new Uint8Array(Buffer.from(file))]), name)
    const body = new Response(form)
    const headers = { ...who, 'content-type': body.headers.get('content-type')! }
    const payload = Buffer.from(await body.arrayBuffer())
    await hotel.app.inject({ method: 'POST', url: '/assetManagement/attachment/add', payload, headers })
    return ticket
  }
  const [ann, ben, cem] = [hotel.enter(1), hotel.enter(2), hotel.enter(3)] as [Who, Who, Who]
  const defaults = { quorlID: 1, assetTypeOption: 'multiple-types' }
  return {
    db,
    post: hotel.post,
    ann,
    ben,
    cem,
    boilers,
    cellar,
    customFieldID,
    call,
    upload,
    check: async (file: string | Buffer, more = {}): Promise<AssetCheckAnswer> =>
      call(ann, 'import/assets', { ...defaults, ticket: await upload(ann, file), ...more }),
    save: (who: object, assetsData: AssetImportRow[]) =>
      call({ ...who, 'x-request-key': 'first attempt' }, 'save/assets', { quorlID: 1, assetsData }),
    assets: async () => (await call(ann, 'assets', { sort: 'nameAsc' })).assets as Asset[],
  }
}

test('each row lists its problems, and the valid ones can be saved', async () => {
  const { check, save, ann, assets, call, boilers, cellar, customFieldID } = await openMachines()
  const rows = [
    'Name;Art;Ort;Kaufpreis;Purchase date;Power;Colour',
    'Boiler 1;boilers;Cellar, by the door;1.234,50 €;24.12.2026;12,5;red',
    '"Boiler ""2""\nold";Boilers;Roof, Store;;31.02.2026;;',
    'Boiler 3;Boiler;Store;;;much;',
    '',
    ';Boilers;;;;;',
    'Twin;Boilers;Attic;;;;',
    'twin;Boilers;;dear;;;',
    'Lift;Lifts;;;;9;',
    'Old lift;Lifts;;1.299,-;15.06.98;;',
  ]
  const { importDataList: list, unknownColumns } = await check(rows.join('\r\n'))
  expect(unknownColumns).toEqual(['Colour'])
  expect(list).toMatchObject([
    {
      line: 2,
      assetTypeID: boilers,
      locationID: cellar,
      purchaseCost: 1234.5,
      purchaseDate: '2026-12-24',
      problems: [],
    },
    { name: 'Boiler "2"\nold', roomLocation: 'Roof > Store', problems: ['Purchase date can’t be read: 31.02.2026'] },
    { assetTypeName: 'Type not found', roomLocation: 'Ambiguous location' },
    { line: 6, problems: ['The name is missing'] },
    { duplicateEntryFile: true, roomLocation: 'Location not found', problems: [] },
    { duplicateEntryFile: true, problems: ['Purchase cost can’t be read: dear'] },
    { name: 'Lift', problems: ['This type has no field “Power”: 9'] },
    { name: 'Old lift', purchaseCost: 1299, purchaseDate: '1998-06-15', problems: [] },
  ])

  expect((await save(ann, [list[2]!])).success).toBe(false)
  const good = [list[0]!, list[4]!]
  // A retry, since the response to the first request got lost.
  expect(await Promise.all([save(ann, good), save(ann, good)])).toEqual([{ success: true }, { success: true }])
  expect(await save(ann, good)).toEqual({ success: true })
  const saved = await assets()
  expect(saved).toMatchObject([
    { name: 'Boiler 1', locationID: cellar, meta: { locExtra: 'by the door' } },
    { name: 'Twin', meta: { locExtra: 'Attic' } },
  ])
  const detail = await call(ann, 'detail', { assetID: saved[0]!.ID })
  expect(detail.assets.customFieldValuesList).toMatchObject([{ customFieldID, numberValue: 12.5 }])
  expect((await check('Name,Type\nboiler 1,Boilers')).importDataList).toMatchObject([{ duplicateEntryDB: true }])
})

test('reads the files of spreadsheet programs, and rejects others', async () => {
  const { post, ann, check, boilers } = await openMachines()
  const kind = { quorlID: 1, assetTypeOption: 'select-type', assetTypeID: boilers }
  const sample = await post('/assetManagement/load/sample', kind, { ...ann })
  const read = await check(Buffer.from(sample.body, 'base64'), kind)
  expect(read).toMatchObject({ unknownColumns: [], customFields: [{ name: 'Power' }] })
  expect(read.importDataList).toMatchObject([{ name: 'Example', assetTypeID: boilers, roomLocation: 'Cellar' }])

  const columns = ['Name', 'Purchase date', 'Purchase cost'].map(label => ({ label }))
  const cells = [101, new Date('2026-02-03T18:00Z'), 99.5]
  const rows = [[null, null, null], cells, ['Mixer', 2019, 20]]
  const sheet = await makeSheet({ format: 'xlsx', locale: 'en-GB', columns }, rows)
  expect((await check(sheet)).importDataList).toMatchObject([
    { line: 3, name: '101', purchaseDate: '2026-02-03', purchaseCost: 99.5, problems: [] },
    { name: 'Mixer', purchaseDate: '', problems: ['Purchase date can’t be read: 2019'] },
  ])

  for (const empty of ['Name\n', ' ']) expect(await check(empty)).toMatchObject({ success: true, importDataList: [] })
  for (const other of [
    'Boiler 1\nBoiler 2',
    Buffer.from([1, 0, 2, 0]),
    'PK\x03\x04 no sheet',
    `Name${'\nBoiler'.repeat(5001)}`,
  ]) {
    expect(await check(other)).toMatchObject({ success: false, error: expect.stringMatching(/file/) })
  }
})

test.for([
  ['pl_PL', 'en_US', 'G³ówny', 'Główny'],
  ['fr_FR', 'pl_PL', 'Chaudière', 'Chaudière'],
  ['en_US', 'pl_PL', 'G³ówny', 'Główny'],
  ['', 'pl_PL', 'G³ówny', 'Główny'],
] as const)(
  'a list without Unicode is decoded for a hotel of %s and a user of %s',
  async ([hotel, userLanguage, bytes, name]) => {
    const { db, check } = await openMachines()
    db.run('UPDATE quorls SET language = ? WHERE ID = 1', hotel && `${hotel}.utf8.stavora`)
    db.run('UPDATE users SET language = ?', `${userLanguage}.utf8.stavora`)
    const { importDataList } = await check(Buffer.from(`Name,Type,Purchase cost\n${bytes},Boilers,12.500`, 'latin1'))
    expect(importDataList).toMatchObject([{ name, purchaseCost: 12_500 }])
  },
)

test('other users can neither read the file nor add assets', async () => {
  const { ann, ben, cem, call, upload, save, check, assets } = await openMachines()
  const table = 'Name,Type\nBoiler 1,Boilers'
  const ticket = await upload(ann, table)
  const asked = { quorlID: 1, assetTypeOption: 'multiple-types', ticket }
  const { importDataList: list } = await check(table)
  for (const who of [ben, cem]) {
    expect((await call(who, 'import/assets', asked)).success).toBe(false)
    expect((await call(who, 'load/sample', asked)).success).toBe(false)
    expect((await save(who, list)).success).toBe(false)
  }
  const foreign = await upload(ben, table)
  expect((await call(ann, 'import/assets', { ...asked, ticket: foreign })).success).toBe(false)
  expect(await assets()).toEqual([])
})

test('a number cell that contains something else is no date', () => {
  expect(parseDateAndTime(NaN, { firstDay: 0, order: 'dmy' })).toBeUndefined()
})
