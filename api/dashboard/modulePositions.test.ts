/*
 * Checks where dashboard modules may be moved or added, with boards written as short texts. `read`
 * turns a text into columns and `written` turns the result back; the character code serves as ID,
 * so each letter can be followed through a move.
 */
import { expect, test } from 'vitest'
import { withNewModule, withMovedModule, nextVisiblePosition, nextPosition } from './modulePositions.ts'
import type { ModuleType } from './records.ts'

/**
 * Any other letter becomes a movable list.
 */
const types: Record<string, ModuleType> = { F: 'announcements', S: 'activityStream' }
/**
 * Reads a dashboard from text. "Fab|cS|" has a fixed module above a and b, c above the activity stream, and an empty
 * column.
 */
const read = (board: string) =>
  board
    .split('|')
    .map(column =>
      [...column].map(name => ({ ID: name.charCodeAt(0), settings: { moduleType: types[name] ?? 'list' } })),
    )
/**
 * Passes `undefined` through, so that a refused move can be expected as such.
 */
const written = (columns: { ID: number }[][] | undefined) =>
  columns?.map(column => column.map(({ ID }) => String.fromCharCode(ID)).join('')).join('|')

// Positions count without the moved module: taking a out of "Fab" leaves "Fb", where 2 is the end
// and 0 would be above the fixed module.
test.each([
  ['Fab|cS|', 'a', 0, 2, 'Fba|cS|'],
  ['Fab|cS|', 'a', 0, 0, undefined],
  ['Fab|cS|', 'a', 1, 1, 'Fb|caS|'],
  ['Fab|cS|', 'a', 1, 2, undefined],
  ['Fab|cS|', 'F', 2, 0, undefined],
  ['Fab|cS|', 'S', 2, 0, undefined],
  ['Fab|cS|', 'a', 3, 0, undefined],
])('%s: moving %s to column %i, position %i returns %s', (board, name, column, position, expected) => {
  expect(written(withMovedModule(read(board), name.charCodeAt(0), { column, position }))).toBe(expected)
})

test.each([
  ['Fab|cS|', 'b', -1, 'Fba|cS|'],
  ['Fab|cS|', 'a', -1, undefined],
  ['Fab|cS|', 'c', -1, 'Fabc|S|'],
  ['Fab|cS|', 'b', 1, 'Fa|bcS|'],
  ['Fab|cS|', 'c', 1, 'Fab|S|c'],
  ['a|Fb|', 'b', -1, 'ab|F|'],
  ['a|Fb|', 'a', 1, '|Fab|'],
  ['a|S|b', 'b', -1, 'a|bS|'],
  ['a|S|b', 'S', -1, undefined],
] as const)('%s: moving %s by %i step returns %s', (board, name, by, expected) => {
  const columns = read(board)
  const place = nextPosition(columns, name.charCodeAt(0), by)
  // A missing place is compared directly, without trying to move.
  expect(place && written(withMovedModule(columns, name.charCodeAt(0), place))).toBe(expected)
})

// In "a||b", a passes the empty column and the place above b, since both leave the visible order
// "ab", and stops below b.
test.each([
  ['ab|c|', 'c', -1, 'acb||'],
  ['a||b', 'a', 1, '||ba'],
  ['a|b|', 'b', 1, undefined],
] as const)('single column, %s: moving %s by %i step returns %s', (board, name, by, expected) => {
  const columns = read(board)
  const place = nextVisiblePosition(columns, name.charCodeAt(0), by)
  expect(place && written(withMovedModule(columns, name.charCodeAt(0), place))).toBe(expected)
})

test('a new module is added at the end, a fixed one below other fixed ones, and nothing below the stream', () => {
  // One column supplies all three new modules.
  const [[a, F, S]] = read('aFS') as [ReturnType<typeof read>[number]]
  expect(written(withNewModule(read('Fb|cS|'), a!, 0))).toBe('Fba|cS|')
  expect(written(withNewModule(read('Fb|cS|'), a!, 1))).toBe('Fb|caS|')
  expect(written(withNewModule(read('c|b|'), F!, 0))).toBe('Fc|b|')
  expect(written(withNewModule(read('c|b|'), S!, 0))).toBe('cS|b|')
})
