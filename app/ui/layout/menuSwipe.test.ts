/*
 * Checks the decision of `menuSwipe` with plain coordinates, without touch events; a row without
 * `means` expects undefined.
 */
import { expect, it } from 'vitest'
import { menuSwipe } from './menuSwipe.ts'

// Several rows sit right at a limit: 120 across and 40 down is too steep, since 120 isn't more
// than 3 × 40.
it.each([
  { what: 'in from the edge', x: 40, way: [100, 20], means: 'open' },
  { what: 'too short', x: 10, way: [99, 0] },
  { what: 'too far from the edge', x: 41, way: [200, 0] },
  { what: 'too steep', x: 10, way: [120, 40] },
  { what: 'over a dialog', x: 10, way: [200, 0], isOnPage: false },
  { what: 'to the left, anywhere', x: 300, way: [-150, -10], isOnPage: false, means: 'close' },
])('$what: $means', ({ x, way: [right = 0, down = 0], isOnPage = true, means }) => {
  expect(menuSwipe({ x, y: 400, isOnPage }, { x: x + right, y: 400 + down })).toBe(means)
})
