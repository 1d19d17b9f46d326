import { withoutTrunkZero } from '@/core/text.ts'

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
export function trimPunctuation(address: string): string {
  if (!sentenceEnd.test(address)) return address
  const last = address.at(-1)!
  const countOf = (sign: string) => address.split(sign).length
  const closesOwnBracket = last in openings && countOf(openings[last]!) >= countOf(last)
  // There may be several punctuation marks, as in "(see www.example.com)."
  return closesOwnBracket ? address : trimPunctuation(address.slice(0, -1))
}

/**
 * Whether the numbers in a text are rooms, not a phone number: ascending and on the same floor, such as "101 102 103".
 */
function areRooms(text: string): boolean {
  const numbers = text.match(/\d+/g) ?? []
  /** The floor is everything before the last two digits. */
  const floorOf = (room: string) => room.slice(0, -2)
  return numbers.every((room, index) => {
    if (!/^\d{3,4}$/.test(room)) return false
    const previousRoom = numbers[index - 1]
    if (!previousRoom) return true
    return room > previousRoom && floorOf(room) === floorOf(previousRoom)
  })
}

/** Returns the address for a link. Undefined if the text is neither a web address nor a phone number. */
function addressOf(text: string): string | undefined {
  const isWebAddress = /^(https?:|www)/i.test(text)
  if (isWebAddress) return text.replace(/^www/i, 'http://$&')
  const phoneNumber = withoutTrunkZero(text).replace(/[^\d+]/g, '')
  const isDate = datePattern.test(text) || rangePattern.test(text)
  if (phoneNumber.length < 8 || isDate || areRooms(text)) return undefined
  return `tel:${phoneNumber}`
}

/** Replaces the addresses in a text node with links. */
function linkText(node: Text) {
  const text = node.data
  const parts: (string | Element)[] = []
  let partsEnd = 0
  for (const match of text.matchAll(pattern)) {
    const [candidate] = match
    const isPhoneNumber = /^[+\d(\s]/.test(candidate)
    const linkedText = isPhoneNumber ? candidate.trim() : trimPunctuation(candidate)
    const address = addressOf(linkedText)
    if (!address) continue

    const link = node.ownerDocument.createElement('a')
    link.setAttribute('href', address)
    link.textContent = linkedText
    const start = match.index + candidate.indexOf(linkedText)
    parts.push(text.slice(partsEnd, start), link)
    partsEnd = start + linkedText.length
  }
  if (parts.length) node.replaceWith(...parts, text.slice(partsEnd))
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
