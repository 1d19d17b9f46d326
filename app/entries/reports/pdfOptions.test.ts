import { expect, test } from 'vitest'
import type { PrintedKind } from './pdfKinds.ts'
import { edgesOf, usualOptions } from './pdfOptions.ts'

const ofHotel = { comments: 0, attachements: 2, version: 0, format: 'landscape' }
const settings = {
  success: true,
  pdfOption: { fontSize: 8, news: ofHotel, ideas: ofHotel, handbook: ofHotel, header: { left: 'Seaview', right: '' } },
}

test.each<[PrintedKind, size: number, options: object]>([
  ['news', 10, { format: 'landscape', comments: false, attachements: true, version: false }],
  ['idea', 8, { format: 'landscape', comments: false }],
  ['article', 12, { format: 'landscape', description: true, version: true }],
  // The hotel says nothing of these.
  ['appointment', 10, { format: 'portrait', comments: true }],
])('%s: printed as the hotel wants it', (kind, point, options) => {
  expect(usualOptions(kind, settings)).toMatchObject({ ...options, fontSize: { point } })
  expect(usualOptions(kind)).toMatchObject({ format: 'portrait', picturesPerRow: 2 })
})

test('appointments send the texts around a page without their places', () => {
  expect(edgesOf('news', settings).header).toEqual({ left: 'Seaview', right: '' })
  expect(edgesOf('appointment', settings).header).toEqual(['Seaview', ''])
})
