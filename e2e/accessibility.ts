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
    const isEntering = document.querySelector('[class*=-enter-active]')
    // Endless animations, such as progress indicators, don't count.
    const hasAnimation = document
      .getAnimations()
      .some(({ playState, effect }) => playState === 'running' && effect?.getComputedTiming().endTime !== Infinity)
    return !isEntering && !hasAnimation
  })
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate(
    selector => window.axe.run(selector, { resultTypes: ['violations'] }),
    selector,
  )
  const seriousViolations = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical')
  const problems = seriousViolations.map(({ help, nodes }) => {
    const elements = nodes.map(node => node.html.slice(0, 200))
    return `${help}: ${elements.join('\n')}`
  })
  expect(problems).toEqual([])
}
