import { expect, test } from 'vitest'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { openHotel } from '../../testing/fixture.ts'
import { renderPdf, renderSheet } from './renderReport.ts'
import { reportContext, type PdfReport, type TableReport } from './report.ts'

test('reports are made without a request, in the language and time zone of their user', async () => {
  const { app, enter, post } = await openHotel()
  const idea = { public: 2, title: 'Rutsche', text: '<p>Zum Pool</p>', quorlID: 2 }
  const { ID } = (await post('/ideas/save', idea, enter(3))).json().idea
  app.db.run("UPDATE posts SET createTime = unixepoch('2026-07-01 22:30:00')")
  // Restrictions to networks and devices don't apply to reports.
  app.db.run(`UPDATE quorls SET networks = '["10.0.0.0/8"]', approvedDevicesOnly = 1`)

  const reader = reportContext({ server: app, session: backgroundSession(app.db, 3) })
  const ideas = app.reports.get('ideasExport') as TableReport<object>
  const table = () => ideas.table(reader, { filter: '/all', reportFields: ['title', 'createTime'] })
  expect(String(await renderSheet(await table(), reader, { format: 'csv' }))).toBe(
    '\uFEFF"Titel";"Erstellt am"\r\n"Rutsche";"2026-07-02 00:30"',
  )
  const titles = async (q: string) => {
    const found = await ideas.table(reader, { q, reportFields: ['title'] })
    return String(await renderSheet(found, reader, { format: 'csv' }))
      .split('\r\n')
      .slice(1)
  }
  expect([await titles('rutsche'), await titles('sauna')]).toEqual([['"Rutsche"'], []])
  expect((await renderSheet(await table(), reader)).subarray(0, 2).toString()).toBe('PK')

  const page = { pdfOption: {} }
  const content = await (app.reports.get('ideaPDF') as PdfReport<{ ID: number }>).content(reader, { ID, ...page })
  expect((await renderPdf(content, reader, page)).subarray(0, 4).toString()).toBe('%PDF')
})
