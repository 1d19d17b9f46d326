import { strToU8, zipSync } from 'fflate'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/fixture.ts'
import { readSheet } from './readSheet.ts'

test('a small file that claims to be an enormous table is refused before it fills the memory', async () => {
  const rows = Array.from({ length: 100_000 }, (_, at) => `<row r="${at + 1}"><c r="SF${at + 1}"><v>1</v></c></row>`)
  const files = {
    'xl/workbook.xml': '<workbook><sheets><sheet name="a" r:id="r1"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="worksheets/sheet1.xml"/></Relationships>',
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`,
  }
  const path = join(temporaryFolder(), 'a.xlsx')
  writeFileSync(path, zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)]))))
  const before = process.memoryUsage().rss
  expect(await readSheet(path, { rows: 200_000, signs: 1_000_000 })).toBe('tooLong')
  expect(process.memoryUsage().rss - before).toBeLessThan(300_000_000)
})
