import { diffArrays, type ChangeObject } from 'diff'

// Runs in a worker thread, since comparing long texts takes a while.

interface Content {
  title: string
  /** The text as HTML. */
  text: string
  /** Separated by commas. */
  tags: string
}

/** Stop searching after this many differences. Texts that have nothing in common would take forever. */
const diffOptions = { maxEditLength: 1000 }

const wordsOf = (text: string) => text.match(/[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu) ?? []
const tokensOf = (markup: string) => markup.match(/<[^>]*>|&#?\w+;|[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu) ?? []
/** Tags of lists and tables are blocks of their own. Other blocks end with a paragraph, list item or table cell. */
const containerTag = '<\\/?(?:ul|ol|table|thead|tbody|tfoot|tr|div|blockquote)\\b[^>]*>'
const blockPattern = new RegExp(
  `${containerTag}|.+?(?:<\\/(?:p|li|h[1-6]|td|th|pre)>|<br ?\\/?>|$|(?=${containerTag}))`,
  'gs',
)
const blocksOf = (markup: string) => markup.match(blockPattern) ?? []

const isTag = (token: string) => /^<[^>]+>$/.test(token)
/** Whether a token is a picture. Pictures are marked like words. */
const isPicture = (token: string) => token.startsWith('<img')

/** Wraps the text of a change in `<ins>` or `<del>`. The HTML tags of the text stay outside. */
function markTokens(tokens: string[], mark: 'ins' | 'del'): string {
  let markup = ''
  let text = ''
  const appendText = () => {
    // Don't mark spaces alone.
    markup += text.trim() ? `<${mark}>${text}</${mark}>` : text
    text = ''
  }
  for (const token of tokens) {
    if (isTag(token) && !isPicture(token)) {
      appendText()
      markup += token
    } else {
      text += token
    }
  }
  appendText()
  return markup
}

/** Whether all opened tags are closed as well. Only then can the tokens be inserted anywhere. */
function isBalanced(tokens: string[]): boolean {
  const openTags: string[] = []
  for (const token of tokens) {
    const [, slash, name = ''] = /^<(\/?)(\w+)/.exec(token) ?? []
    const needsNoEnd = ['br', 'hr', 'img', 'col'].includes(name)
    if (!name || needsNoEnd) continue
    const isEndTag = slash === '/'
    if (!isEndTag) openTags.push(name)
    else if (openTags.pop() !== name) return false
  }
  return !openTags.length
}

/** Marks deleted text, without tags that would break the structure of the new text. */
function markDeleted(tokens: string[]): string {
  if (isBalanced(tokens)) return markTokens(tokens, 'del')
  const tokensWithoutTags = tokens.filter(token => !isTag(token) || isPicture(token))
  return markTokens(tokensWithoutTags, 'del')
}

type Change = Pick<ChangeObject<string[]>, 'added' | 'removed' | 'value'>

/**
 * Joins changes that are only separated by spaces. Otherwise two sentences that share some spaces would be marked word
 * by word.
 */
function joinChanges(changes: Change[]): Change[] {
  const joinedChanges: Change[] = []
  let adjacentChanges: Change[] = []
  for (const [index, change] of changes.entries()) {
    const isBetweenOthers = index > 0 && index < changes.length - 1
    const isSpace = change.value.every(token => /^\s+$/.test(token))
    if (change.added || change.removed || (isSpace && isBetweenOthers)) {
      adjacentChanges.push(change)
    } else {
      joinedChanges.push(...joinAdjacent(adjacentChanges), change)
      adjacentChanges = []
    }
  }
  return [...joinedChanges, ...joinAdjacent(adjacentChanges)]
}

/** Returns a single deletion and a single insertion that have the same effect as these changes together. */
function joinAdjacent(changes: Change[]): Change[] {
  if (changes.length < 2) return changes
  // Spaces that both texts have in common are neither added nor removed, so they belong to both.
  const previousTokens = changes.filter(({ added }) => !added).flatMap(({ value }) => value)
  const currentTokens = changes.filter(({ removed }) => !removed).flatMap(({ value }) => value)
  return [
    { removed: true, added: false, value: previousTokens },
    { removed: false, added: true, value: currentTokens },
  ]
}

function renderChange({ added, removed, value }: Change): string {
  if (added) return markTokens(value, 'ins')
  if (removed) return markDeleted(value)
  return value.join('')
}

const renderChanges = (changes: Change[]) => joinChanges(changes).map(renderChange).join('')

const distinctWords = (markup: string) => new Set(markup.replace(/<[^>]*>/g, ' ').match(/[\p{L}\p{N}]+/gu))

/** Returns how many words two texts have in common, as a fraction of the longer text. */
function similarity(words: Set<string>, otherWords: Set<string>): number {
  let commonCount = 0
  for (const word of words) if (otherWords.has(word)) commonCount++
  return commonCount / Math.max(1, words.size, otherWords.size)
}

/** How many paragraphs ahead to search for the one that was changed. */
const maxDistance = 30

/** Matches the paragraphs of the previous text with those of the new one. Returns pairs of indexes. */
function matchParagraphs(previous: string[], current: string[]): [number, number][] {
  const previousWords = previous.map(distinctWords)
  const pairs: [number, number][] = []
  // The first previous paragraph that has no match yet. Paragraphs before the last match aren't matched any more.
  let firstFree = 0
  for (const [currentIndex, paragraph] of current.entries()) {
    const words = distinctWords(paragraph)
    const candidates = previousWords.slice(firstFree, firstFree + maxDistance)
    const similarities = candidates.map(candidate => similarity(candidate, words))
    const highest = Math.max(...similarities)
    if (highest <= 0.4) continue
    const previousIndex = firstFree + similarities.indexOf(highest)
    pairs.push([previousIndex, currentIndex])
    firstFree = previousIndex + 1
  }
  return pairs
}

const replaceParagraphs = (previous: string[], current: string[]) =>
  markDeleted(previous.flatMap(tokensOf)) + markTokens(current.flatMap(tokensOf), 'ins')

/** Compares paragraphs that replace others: word by word, if they have enough in common. */
function compareParagraphs(previous: string[], current: string[]): string {
  const words = diffArrays(tokensOf(previous.join('')), tokensOf(current.join('')), diffOptions)
  if (words) return renderChanges(words)

  // The texts differ too much. Compare each paragraph with its previous text, and mark the others as a whole.
  if (previous.length === 1 && current.length === 1) return replaceParagraphs(previous, current)
  let markup = ''
  let previousStart = 0
  let currentStart = 0
  for (const [previousIndex, currentIndex] of matchParagraphs(previous, current)) {
    markup += replaceParagraphs(previous.slice(previousStart, previousIndex), current.slice(currentStart, currentIndex))
    markup += compareParagraphs([previous[previousIndex]!], [current[currentIndex]!])
    previousStart = previousIndex + 1
    currentStart = currentIndex + 1
  }
  return markup + replaceParagraphs(previous.slice(previousStart), current.slice(currentStart))
}

export function compareMarkup(previous: string, current: string): string {
  const previousBlocks = blocksOf(previous)
  const currentBlocks = blocksOf(current)
  const changes = diffArrays(previousBlocks, currentBlocks, diffOptions)
  if (!changes) return compareParagraphs(previousBlocks, currentBlocks)

  let markup = ''
  for (const [index, { value, removed, added }] of changes.entries()) {
    const isReplacement = added && changes[index - 1]?.removed
    // Replacements were already compared with the text that they replace.
    if (isReplacement) continue
    const next = changes[index + 1]
    if (removed && next?.added) markup += compareParagraphs(value, next.value)
    else if (removed || added) markup += renderChanges([{ value: value.flatMap(tokensOf), removed, added }])
    else markup += value.join('')
  }
  return markup
}

const escape = (text: string) => text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!)

/** Compares plain texts that `split` divides into words or tags. `separator` is inserted between these again. */
function comparePlain(previous: string, current: string, split: (text: string) => string[], separator = ''): string {
  const parts: string[] = []
  for (const { added, removed, value } of diffArrays(split(previous), split(current))) {
    const text = value.map(escape).join(separator)
    if (!text) continue
    if (added) parts.push(`<ins>${text}</ins>`)
    else if (removed) parts.push(`<del>${text}</del>`)
    else parts.push(text)
  }
  return parts.join(separator)
}

/** Compares two versions of an article. `<ins>` and `<del>` mark the differences. */
export const compare = (previous: Content, current: Content): Content => ({
  title: comparePlain(previous.title, current.title, wordsOf),
  text: compareMarkup(previous.text, current.text),
  tags: comparePlain(previous.tags, current.tags, tags => tags.split(',').filter(Boolean), ', '),
})
