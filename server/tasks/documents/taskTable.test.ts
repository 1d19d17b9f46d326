/*
 * Exercises the exports and PDFs of tasks through their request paths. Each test opens a hotel,
 * creates tasks in it and, where requests can't produce the needed state, changes the database
 * directly. `call()` gives access to the fields of a result, such as `csv`, while `post()` gives
 * the raw response with status, headers and bytes. Tables are compared as text, whereas PDFs are
 * checked by signature, file name and size.
 */
import { expect, test } from 'vitest'
import { ann, ben, dora, openTaskHotel } from '../fixture.ts'

// Dora's export must lack the task with `isPublic: 0`, and its numbering must still start at 1.
test('the table of a list contains only tasks that the user may read, and escapes formulas', async () => {
  const { create, call } = await openTaskHotel()
  await create('=HYPERLINK("https://evil.example")', { basicData: { text: '<p>Line one</p><p>"Line" two</p>' } })
  await create('Secret party', { basicData: { isPublic: 0 } })
  const request = {
    type: '',
    quorlID: 1,
    cols: { position: true, title: true, recipients: true, text: true, id: false },
  }

  const { csv } = await call(dora, 'tmExport/task2Export', { ...request, format: 'csv' })
  // The leading apostrophe makes a spreadsheet treat the title as text. Quotes inside a cell are
  // doubled, the two paragraphs are joined by a space, and the column set to false doesn't appear
  // in the header.
  expect(csv.split('\r\n')).toEqual([
    '"No.","Title","Recipients","Text"',
    `1,"'=HYPERLINK(""https://evil.example"")","Ben Bo","Line one ""Line"" two"`,
  ])
})

test('tasks with and without a deadline are exported separately', async () => {
  const { create, call } = await openTaskHotel()
  // "@" is followed by Unix seconds; 86,400 of them are one day.
  const tomorrow = `@${Math.floor(Date.now() / 1000) + 86_400}`
  await create('Order towels')
  await create('Pay the baker', { basicData: { deadlineType: 'deadline' }, timeOptions: { start: tomorrow } })
  const titles = async (type: string) => {
    const request = { type, quorlID: 1, cols: { title: true }, format: 'csv', maxDate: '31.12.2099' }
    // The lookbehind wants a line break before the opening quote, which skips the header in the
    // first line and leaves the titles of the rows.
    return (await call(ann, 'tmExport/task2Export', request)).csv.match(/(?<=\n")[^"]+/g)
  }
  expect(await titles('TODO')).toEqual(['Order towels'])
  expect(await titles('TASK')).toEqual(['Pay the baker'])
  // An empty type covers both kinds.
  expect(await titles('')).toHaveLength(2)
})

test('the processing time of an occurrence counts from its own day', async () => {
  const { app, create, call, act } = await openTaskHotel()
  const start = `@${Math.floor(Date.now() / 1000)}`
  const today = await create('Count the cash', { timeOptions: { start, repeatType: 'daily', rate: 1 } })
  // Moves the creation of the stored days back by 864,000 seconds, which is ten days. Counting
  // from there would give about 240 hours, so the limit of 24 below tells the two ways of counting
  // apart.
  app.db.run('UPDATE taskDays SET createTime = createTime - 864000')
  await act(ben, today, 'do')
  const request = { type: '', quorlID: 1, cols: { timeProcess: true }, format: 'csv', minDate: '01.01.2020' }
  const { csv } = await call(ann, 'tmExport/task2Export', request)
  // Empty lines are dropped before the conversion to numbers. The other way round,
  // `filter(Boolean)` would also remove a processing time of 0.
  const hours = (csv as string).split('\r\n').slice(1).filter(Boolean).map(Number)
  expect(hours).toHaveLength(1)
  expect(hours[0]).toBeLessThan(24)
})

test('a task and a list are printed as PDFs, and a table is a valid spreadsheet', async () => {
  const { create, post, enter } = await openTaskHotel()
  // The title mixes Polish and Cyrillic letters with markup and an ampersand, so it tests the PDF
  // and the file name at once.
  const { taskID, dayID } = await create('Łódź: <b>tap</b> & Кран', { basicData: { text: '<p>Drips</p>' } })
  const headers = enter(ann)
  const pdfOption = { format: 'landscape', fontSize: { name: 'Normal', point: 11 } }
  const filters = { filter: 'all', periodStart: '21.12.2026', periodEnd: '27.12.2026' }
  // The third value must occur in the file name: a word of the title for the task, the end of the
  // period for the list.
  for (const [path, body, name] of [
    ['showPDFVersion', { taskID, dayID }, 'tap'],
    ['showListPDFVersion', { type: 'TASK', filters }, '27.12.2026'],
  ] as const) {
    const { rawPayload, headers: sent } = await post(`/tasks2/${path}`, { ...body, pdfOption }, headers)
    expect(rawPayload.subarray(0, 5).toString()).toBe('%PDF-')
    expect(sent['content-disposition']).toMatch(/^attachment; .*\.pdf$/)
    expect(sent['content-disposition']).toContain(name)
  }
  // Search results of other kinds aren't part of the list, whatever type the request names.
  await post('/news/create', { public: 2, title: 'The tap', quorlID: 1, text: '' }, headers)
  // The inner `type` belongs to the search and varies, while the outer one stays "TASK".
  const sizeOf = async (q: string, type: number | string = '') => {
    const body = { type: 'TASK', filters: { q, type, listingObj: true }, pdfOption }
    return (await post('/tasks2/showListPDFVersion', body, headers)).rawPayload.length
  }
  // Sizes stand in for content here. The margin of 500 bytes shows that a matching task adds rows,
  // and the equal sizes below show that the type in the search doesn't alter the list.
  expect(await sizeOf('tap'), 'what was searched for').toBeGreaterThan((await sizeOf('nothing')) + 500)
  expect(await sizeOf('tap', 9)).toBe(await sizeOf('tap'))

  // Without a `format` the body is a spreadsheet in base64. Such files are ZIP archives, which
  // begin with "PK".
  const table = await post('/tmExport/task2Export', { type: '', quorlID: 1, cols: { title: true } }, headers)
  expect(Buffer.from(table.body, 'base64').subarray(0, 2).toString()).toBe('PK')
})

test('users whose home hotel does not have a tool can print its list', async () => {
  const { app, post, enter } = await openTaskHotel()
  const tool = { key: 'found', accessedType: 'found', v2_tasks_type: 'FOUND', name: 'Found', titleListing: 'Found' }
  // The tool is stored for hotel 2 alone, so the list type has to be found without relying on the
  // user's home hotel. The empty `pdfOption` also shows that the options may be missing.
  app.db.run('UPDATE quorls SET tmTools = ? WHERE ID = 2', JSON.stringify([tool]))
  const list = { type: 'FOUND', filters: { filter: 'all' }, pdfOption: {} }
  expect((await post('/tasks2/showListPDFVersion', list, enter(ann))).statusCode).toBe(200)
})

test('the table of a tool contains its fields, and those filled in for a status action', async () => {
  const { app, act, call, create } = await openTaskHotel()
  const exportFields = { storage: 'Kept at', found: 'Found on', look: 'Look', owner: 'Given to' }
  const options = [{ value: 's', label: 'Safe' }]
  const additionalFields = [
    { name: 'storage', type: 'select', label: 'Kept at', meta: { options } },
    { name: 'found', type: 'time', label: 'Found on' },
    { name: 'look', type: 'text', label: 'Look' },
  ]
  const fields = { exportFields, additionalFields }
  const tool = { key: 'found', productName: 'found', accessedType: 'found', v2_tasks_type: 'FOUND', ...fields }
  // `$[#]` appends to the JSON array, so the products that the hotel already has are kept.
  app.db.run(
    "UPDATE quorls SET tmTools = ?, products = json_insert(products, '$[#]', 'found') WHERE ID = 1",
    JSON.stringify([{ ...tool, name: 'Found' }]),
  )
  // The stored values differ from the printed ones: "s" becomes the label "Safe", the seconds
  // become a date (month 0 is January), and the paragraph tags disappear.
  const values = { storage: 's', found: Date.UTC(2026, 0, 5, 12) / 1000, look: '<p>Gold</p>' }
  const basicData = { additionalFields: Object.entries(values).map(([name, value]) => ({ name, value })) }
  const ring = await create('Ring', { editOptions: { type: 'FOUND' }, basicData })
  // `owner` is named in `exportFields` but not among the additional fields of the tool; its value
  // arrives with the status action.
  await act(ben, ring, 'do', { additionalFields: [{ name: 'owner', value: 'Mrs Holm' }] })
  const request = {
    type: 'FOUND',
    quorlID: 1,
    cols: { storage: true, found: true, look: true, owner: true },
    format: 'csv',
  }
  const exportedRows = async () => (await call(ann, 'tmExport/tmToolExport', request)).csv.split('\r\n')
  const header = '"Kept at","Found on","Look","Given to"'
  expect(await exportedRows()).toEqual([header, '"Safe","2026-01-05 12:00","Gold","Mrs Holm"'])
  // Reopen the entry, as if the ring had been given to the wrong guest.
  await act(ben, ring, 'reopen')
  // Reopening empties the field that came with the action, while those entered at creation stay.
  expect(await exportedRows()).toEqual([header, '"Safe","2026-01-05 12:00","Gold",""'])
})
