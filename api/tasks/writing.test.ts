import { expect, it } from 'vitest'
import type { TmToolRecord } from '../house/directory.ts'
import { writableKinds } from './writing.ts'

const products = ['tasks2', 'repairTool', 'guestRequest', 'found']
const tool: TmToolRecord = {
  key: 'lost',
  name: 'Lost',
  productName: 'found',
  accessedType: 'lostThings',
  v2_tasks_type: 'LOST_1',
  baseCtrl: 'lost',
}
const hotel = { products, tmTools: [tool] }

it.each<[string, Parameters<typeof writableKinds>, string]>([
  ['nothing without rights', [hotel], ''],
  [
    'for herself or for others',
    [hotel, { repair: { createSelf: true }, guest: { createOther: true } }],
    'REPAIR GUEST',
  ],
  [
    'rounds apart from tasks',
    [hotel, { walkthrough: { write: true }, inspection: { write: true } }],
    'WALK INSPECTION',
  ],
  ['no rounds with tasks alone', [hotel, { tasks: { createSelf: true } }], 'TASK'],
  ['what a tool names its rights after', [hotel, { lostThings: { write: true }, lost: { write: true } }], 'LOST_1'],
  ['reading is not writing', [hotel, { repair: { export: true }, lostThings: { export: true } }], ''],
  [
    'only what the quorl has',
    [{ products: ['tasks2'] }, { repair: { createSelf: true }, tasks: { createOther: true } }],
    'TASK',
  ],
])('writes %s', (_, [quorl, granted], kinds) => {
  expect(writableKinds(quorl, granted).join(' ')).toBe(kinds)
})
