import type { CategoryTreeNode } from '@api/org/trees.ts'
import { expect, test } from 'vitest'
import { treeKey, treeRows, pathTo } from './treeRows.ts'

const tree: CategoryTreeNode[] = [
  { ID: 1, name: 'Ground floor' },
  {
    ID: 2,
    name: 'First floor',
    children: [
      { ID: 3, name: '101' },
      { ID: 4, name: '102', children: [] },
    ],
  },
]
const rowsWith = (...open: unknown[]) => treeRows(tree, node => open.includes(node.ID))

test('returns the rows of expanded branches, and the path to a node', () => {
  expect(rowsWith().map(row => row.node.ID)).toEqual([1, 2])
  expect(rowsWith(2, 4).map(row => [row.node.ID, row.level, row.isOpen])).toEqual([
    [1, 1, false],
    [2, 1, true],
    [3, 2, false],
    [4, 2, false],
  ])
  expect(pathTo(tree, '4').map(node => node.name)).toEqual(['First floor', '102'])
  expect(pathTo(tree, 9)).toEqual([])
})

test.each([
  ['ArrowDown', 3, { to: 3 }],
  ['ArrowUp', 0, { to: 0 }],
  ['ArrowRight', 0, undefined],
  ['ArrowRight', 1, { to: 2 }],
  ['ArrowLeft', 1, { toggle: true }],
  ['ArrowLeft', 3, { to: 1 }],
  ['End', 0, { to: 3 }],
  ['a', 0, undefined],
])('%s on row %i leads to %j', (key, at, expected) => {
  expect(treeKey(key, rowsWith(2), at)).toEqual(expected)
})
