import type { OperationsConfig } from '../../qvFinishSetup.ts'
import { commonStatusTexts } from './roomTile.ts'

const cachedWidths = new WeakMap<OperationsConfig, number>()

/** Returns the width of the longest word that may be on a tile, in pixels. Longer texts break between words. */
export function maxWordWidth(config: OperationsConfig): number {
  const cachedWidth = cachedWidths.get(config)
  if (cachedWidth !== undefined) return cachedWidth
  // An invisible element with all texts below each other gets as wide as the longest word.
  const ruler = document.createElement('div')
  ruler.style.cssText =
    'position: absolute; visibility: hidden; width: min-content; font-size: 0.75rem; font-weight: 500; letter-spacing: -0.2px'
  for (const text of commonStatusTexts(config)) {
    const line = document.createElement('div')
    line.textContent = text
    ruler.append(line)
  }
  document.body.append(ruler)
  const width = Math.ceil(ruler.getBoundingClientRect().width)
  ruler.remove()
  cachedWidths.set(config, width)
  return width
}
