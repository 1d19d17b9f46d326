import { expect, test } from 'vitest'
import type { PrintedKind } from './pdfKinds.ts'
import { headerAndFooter, defaultOptions } from './pdfOptions.ts'

const ofHotel = { comments: 0, attachements: 2, version: 0, format: 'landscape' }
const settings = {
  success: true,
  pdfOption: { fontSize: 8, news: ofHotel, ideas: ofHotel, handbook: ofHotel, header: { left: 'Seaview', right: '' } },
}

test.each<[PrintedKind, size: number, options: object]>([
  ['news', 10, { format: 'landscape', comments: false, attachements: true, version: false }],
  ['idea', 8, { format: 'landscape', comments: false }],
  ['article', 12, { format: 'landscape', description: true, version: true }],
  // The hotel has no print settings for appointments.
  ['appointment', 10, { format: 'portrait', comments: true }],
])("%s: uses the hotel's print settings", (kind, point, options) => {
  expect(defaultOptions(kind, settings)).toMatchObject({ ...options, fontSize: { point } })
  expect(defaultOptions(kind)).toMatchObject({ format: 'portrait', picturesPerRow: 2 })
})

test('appointments send header and footer texts as arrays', () => {
  expect(headerAndFooter('news', settings).header).toEqual({ left: 'Seaview', right: '' })
  expect(headerAndFooter('appointment', settings).header).toEqual(['Seaview', ''])
})
