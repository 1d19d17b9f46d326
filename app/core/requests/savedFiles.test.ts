import { expect, it } from 'vitest'
import { fileName } from './responseFile.ts'
import { exportFile } from './saveExportFile.ts'

it.each([
  ['attachment; filename="x.pdf"', 'x.pdf'],
  ['attachment; filename=Repairs.pdf', 'Repairs.pdf'],
  [`attachment; filename="Fr_hst_ck.pdf"; filename*=UTF-8''Fr%C3%BChst%C3%BCck.pdf`, 'Frühstück.pdf'],
  ['inline', ''],
])('the file name in "%s" is "%s"', (disposition, name) => {
  expect(fileName(disposition)).toBe(name)
})

it('converts an exported table to a file', async () => {
  const csv = exportFile({ csv: 'Käse' }, 'Tasks')
  expect([csv.name, await csv.text()]).toEqual(['Tasks.csv', '\uFEFFKäse'])
  expect(exportFile(btoa('PK'), 'Bar/Pool: what now?').name).toBe('Bar_Pool_ what now_.xlsx')
})
