import type { Page } from '@playwright/test'
import axe from 'axe-core'
import { expect } from './test.ts'

declare global {
  interface Window {
    axe: typeof axe
  }
}

/** Expects no serious accessibility problem within `selector`. */
export async function expectAccessible(page: Page, selector = 'body') {
  // Elements that are still fading in would fail the contrast check.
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
