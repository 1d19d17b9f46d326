import type { House } from '../../qvFinishSetup.ts'
import { wordsOf } from './roomFace.ts'

const known = new WeakMap<House, number>()

/** How wide the longest word is that can stand below a room's name, in pixels. Phrases break between their words. */
export function widthOfWords(house: House): number {
  const measured = known.get(house)
  if (measured !== undefined) return measured
  const ruler = document.createElement('div')
  ruler.style.cssText =
    'position: absolute; visibility: hidden; width: min-content; font-size: 0.75rem; font-weight: 500; letter-spacing: -0.2px'
  for (const word of wordsOf(house)) ruler.appendChild(document.createElement('div')).textContent = word
  document.body.append(ruler)
  const width = Math.ceil(ruler.getBoundingClientRect().width)
  ruler.remove()
  known.set(house, width)
  return width
}
