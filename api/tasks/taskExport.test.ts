import { expect, test } from 'vitest'
import { lookUpIn } from '../texts/catalog.ts'
import type { TmToolRecord } from '../org/directory.ts'
import { exportColumns } from './taskExport.ts'

const english = lookUpIn(() => ({ custom: {}, sections: {}, pluralCat: () => 0 }))

test('offers the columns that the quorl has enabled, and for a tool those that its entries have', () => {
  const quorl = { disabledTmExportFields: ['creater'] }
  const tool = {
    additionalFields: [{ name: 'finder', type: 'string', label: 'Found by' }],
    exportFields: { storage: 'Kept at', finder: true, other: true },
  } as unknown as TmToolRecord
  const labels = (...wish: Parameters<typeof exportColumns>) => exportColumns(...wish).map(({ label }) => label)

  const taskLabels = labels(english, quorl)
  expect(taskLabels).toEqual(expect.arrayContaining(['Title', 'Due', 'Result']))
  expect(taskLabels).not.toContain('Creator')
  const toolLabels = labels(english, quorl, tool)
  expect(toolLabels.slice(-3)).toEqual(['Kept at', 'Found by', 'other'])
  for (const missing of ['Creator', 'Due', 'Result']) expect(toolLabels).not.toContain(missing)
})
