import { strToU8, zipSync } from 'fflate'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/fixture.ts'
import { readSheet } from './readSheet.ts'

const wide = Array.from({ length: 100_000 }, (_, at) => `<row r="${at + 1}"><c r="SF${at + 1}"><v>1</v></c></row>`)

test.for([
  ['tooLong', 'claims to be an enormous table', wide.join('')],
  ['unreadable', 'is nested a million times', '<a>'.repeat(1_000_000)],
])('%s: a small file that %s is rejected before it fills the memory', async ([refusal, , rows]) => {
  const files = {
    'xl/workbook.xml': '<workbook><sheets><sheet name="a" r:id="r1"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="worksheets/sheet1.xml"/></Relationships>',
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows}</sheetData></worksheet>`,
  }
  const path = join(temporaryFolder(), 'a.xlsx')
  writeFileSync(path, zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)]))))
  const before = process.memoryUsage().rss
  expect(await readSheet(path, { rows: 200_000, signs: 1_000_000 })).toBe(refusal)
  expect(process.memoryUsage().rss - before).toBeLessThan(300_000_000)
})

test("a CSV file without Unicode is decoded by the hotel's language", async () => {
  const path = join(temporaryFolder(), 'a.csv')
  writeFileSync(path, 'G³ówna', 'latin1')
  expect(await readSheet(path, { rows: 1, signs: 9 }, 'pl_PL')).toMatchObject({ rows: [{ cells: ['Główna'] }] })
})
