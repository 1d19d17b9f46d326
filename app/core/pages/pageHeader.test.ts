import { liveCatalog } from '@/i18n/catalog.ts'
import { expect, test } from 'vitest'
import { pageHeader } from './pageHeader.ts'

test('translates a title once, and no names', () => {
  const italian = { 'Reports-|-': 'Report', 'Report-|-': 'Segnala' }
  liveCatalog.value = { ...liveCatalog.value, custom: italian }
  pageHeader.setHeader('Reports', 'Report')
  expect([pageHeader.title, pageHeader.subTitle]).toEqual(['Report', 'Report'])
  pageHeader.setHeader({ text: 'Report' })
  expect(pageHeader.title).toBe('Report')
})
