/**
 * Matches web addresses up to the next space or Chinese or Arabic punctuation mark, and what may be a phone number, in
 * any grouping. `addressOf()` requires eight digits, and rules out dates and room numbers.
 */
const pattern = /(?:https?:\/\/|\bwww\.)[^\s<>、。！，；？،؛؟]+|(?:^|\s)\+?[\d()\-/\s]{8,}/gi
const datePattern = /\b(\d{1,2}([/-])\d{1,2}\2(19|20)\d\d|(19|20)\d\d([/-])\d{1,2}\5\d{1,2})\b/
/** Ranges of dates or times, which aren't phone numbers, such as "24/12 - 31/12", or "06-14 14-22" in a roster. */
const rangePattern = /^(\d{1,2}\/\d{1,2}(\s*-\s*|\s+|$)){2,}$|^(\d{1,2}-\d{1,2}(\s+(-\s+)?|$)){2,}$/
const sentenceEnd = /[.,;:!?"')\]]$/
const openings: Record<string, string> = { ')': '(', ']': '[' }

/**
 * Removes the punctuation after a web address in a text. A closing bracket stays if it was opened within the address.
 */
export function trimPunctuation(found: string): string {
  const last = found.at(-1) ?? ''
  const count = (sign: string) => found.split(sign).length
  const isClosing = last in openings && count(openings[last]!) >= count(last)
  return sentenceEnd.test(found) && !isClosing ? trimPunctuation(found.slice(0, -1)) : found
}

/**
 * Whether the numbers in a text are rooms, not a phone number: ascending and on the same floor, such as "101 102 103".
 */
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
  return number.length >= 8 && ![datePattern, rangePattern].some(one => one.test(found)) && !areRooms(found)
    ? `tel:${number}`
    : undefined
}

function linkText(node: Text) {
  const text = node.data
  const parts: (string | Element)[] = []
  let done = 0
  for (const match of text.matchAll(pattern)) {
    const isWeb = !/^[+\d(\s]/.test(match[0])
    const found = isWeb ? trimPunctuation(match[0]) : match[0].trim()
    const address = addressOf(found)
    if (!address) continue
    const start = match.index + match[0].indexOf(found)
    const link = node.ownerDocument.createElement('a')
    link.setAttribute('href', address)
    link.textContent = found
    parts.push(text.slice(done, start), link)
    done = start + found.length
  }
  if (parts.length) node.replaceWith(...parts, text.slice(done))
}

/** Whether a text may contain web addresses or phone numbers. */
export const mayContainLinks = (words: string): boolean => words.search(pattern) >= 0

/** Turns web addresses and phone numbers in a text into links. */
export function linkAddresses(body: HTMLElement) {
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) if (!text.parentElement?.closest('a')) linkText(text)
}
