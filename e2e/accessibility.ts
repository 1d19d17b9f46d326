import type { Page } from '@playwright/test'
import axe from 'axe-core'
import { expect } from './test.ts'

declare global {
  interface Window {
    axe: typeof axe
  }
}

/** Nothing serious stands between what the page shows and people who hear it or use it by keyboard. */
export async function expectAccessible(page: Page, selector = 'body') {
  // What still fades in has less contrast.
  await page.waitForFunction(() => {
    const isMoving = ({ playState, effect }: Animation) =>
      playState === 'running' && effect?.getComputedTiming().endTime !== Infinity
    return !document.querySelector('[class*=-enter-active]') && !document.getAnimations().some(isMoving)
  })
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate(place => window.axe.run(place, { resultTypes: ['violations'] }), selector)
  const serious = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ help, nodes }) => `${help}: ${nodes.map(node => node.html.slice(0, 200)).join('\n')}`)
  expect(serious).toEqual([])
}
