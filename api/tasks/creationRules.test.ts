import { expect, it } from 'vitest'
import type { TmToolRecord } from '../org/directory.ts'
import { creatableKinds } from './creationRules.ts'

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

it.each<[string, Parameters<typeof creatableKinds>, string]>([
  ['none without rights', [hotel], ''],
  [
    'one right is enough, to create for oneself or for others',
    [hotel, { repair: { createSelf: true }, guest: { createOther: true } }],
    'REPAIR GUEST',
  ],
  [
    'walkthroughs and inspections have rights of their own',
    [hotel, { walkthrough: { write: true }, inspection: { write: true } }],
    'WALK INSPECTION',
  ],
  ['rights for tasks include neither of them', [hotel, { tasks: { createSelf: true } }], 'TASK'],
  [
    'a custom tool uses its own module of rights',
    [hotel, { lostThings: { write: true }, lost: { write: true } }],
    'LOST_1',
  ],
  ['rights to export are not enough', [hotel, { repair: { export: true }, lostThings: { export: true } }], ''],
  [
    'only types that are enabled in the quorl',
    [{ products: ['tasks2'] }, { repair: { createSelf: true }, tasks: { createOther: true } }],
    'TASK',
  ],
])('writable types: %s', (_, [quorl, granted], kinds) => {
  expect(creatableKinds(quorl, granted).join(' ')).toBe(kinds)
})
