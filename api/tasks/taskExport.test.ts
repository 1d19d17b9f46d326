import { expect, test } from 'vitest'
import { lookUpIn } from '../texts/catalog.ts'
import type { TmToolRecord } from '../house/directory.ts'
import { exportColumns } from './taskExport.ts'

const english = lookUpIn(() => ({ custom: {}, sections: {}, pluralCat: () => 0 }))

test('offers what the quorl allows, and for a tool what its entries have', () => {
  const quorl = { disabledTmExportFields: ['creater'] }
  const tool = {
    additionalFields: [{ name: 'finder', type: 'string', label: 'Found by' }],
    exportFields: { storage: 'Kept at', finder: true, other: true },
  } as unknown as TmToolRecord
  const labels = (...wish: Parameters<typeof exportColumns>) => exportColumns(...wish).map(({ label }) => label)

  const ofTasks = labels(english, quorl)
  expect(ofTasks).toEqual(expect.arrayContaining(['Title', 'Due', 'Result']))
  expect(ofTasks).not.toContain('Creator')
  const ofTool = labels(english, quorl, tool)
  expect(ofTool.slice(-3)).toEqual(['Kept at', 'Found by', 'other'])
  for (const missing of ['Creator', 'Due', 'Result']) expect(ofTool).not.toContain(missing)
})
