/**
 * Web addresses up to the next blank, or to the marks of Chinese and Arabic, and telephone numbers: eight digits and more,
 * however they are grouped.
 */
const pattern = /(?:https?:\/\/|\bwww\.)[^\s<>、。！，；？،؛؟]+|(?:^|\s)\+?[\d()\-/\s]{8,}/gi
const date = /\b(\d{1,2}([/-])\d{1,2}\2(19|20)\d\d|(19|20)\d\d([/-])\d{1,2}\5\d{1,2})\b/
/** "24/12 - 31/12", and "06-14 14-22" of a roster. */
const spans = /^(\d{1,2}\/\d{1,2}(\s*-\s*|\s+|$)){2,}$|^(\d{1,2}-\d{1,2}(\s+(-\s+)?|$)){2,}$/
const sentenceEnd = /[.,;:!?"')\]]$/
const openings: Record<string, string> = { ')': '(', ']': '[' }

/** What ends the sentence is no part of the address; a bracket that was opened within it is. */
export function withoutEnd(found: string): string {
  const last = found.at(-1) ?? ''
  const count = (sign: string) => found.split(sign).length
  const isClosing = last in openings && count(openings[last]!) >= count(last)
  return sentenceEnd.test(found) && !isClosing ? withoutEnd(found.slice(0, -1)) : found
}

/** "101 102 103": on one floor, one after the other. */
function areRooms(found: string): boolean {
  const numbers = found.match(/\d+/g) ?? []
  return numbers.every((number, at) => {
    const before = numbers[at - 1]
    return /^\d{3,4}$/.test(number) && (!before || (number > before && number.slice(0, -2) === before.slice(0, -2)))
  })
}

function addressOf(found: string): string | undefined {
  if (/^(https?:|www)/i.test(found)) return found.replace(/^www/i, 'http://$&')
  const number = found.replace(/[^\d+]/g, '')
  return number.length >= 8 && ![date, spans].some(one => one.test(found)) && !areRooms(found)
    ? `tel:${number}`
    : undefined
}

function linkText(node: Text) {
  const text = node.data
  const pieces: (string | Element)[] = []
  let done = 0
  for (const match of text.matchAll(pattern)) {
    const isWeb = !/^[+\d(\s]/.test(match[0])
    const found = isWeb ? withoutEnd(match[0]) : match[0].trim()
    const address = addressOf(found)
    if (!address) continue
    const start = match.index + match[0].indexOf(found)
    const link = node.ownerDocument.createElement('a')
    link.setAttribute('href', address)
    link.textContent = found
    pieces.push(text.slice(done, start), link)
    done = start + found.length
  }
  if (pieces.length) node.replaceWith(...pieces, text.slice(done))
}

/** Whether some of these words may be an address or a number to call. */
export const mayHoldLinks = (words: string): boolean => words.search(pattern) >= 0

/** Makes links of the addresses and numbers that stand in a text as words. */
export function linkAddresses(body: HTMLElement) {
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) if (!text.parentElement?.closest('a')) linkText(text)
}
