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
  let words = ''
  const close = () => {
    if (words) markup += words.trim() ? `<${mark}>${words}</${mark}>` : words
    words = ''
  }
  for (const token of tokens) {
    if (isTag(token) && !isPicture(token)) {
      close()
      markup += token
    } else words += token
  }
  close()
  return markup
}

/** Whether all opened tags are closed as well. Only then can the tokens be inserted anywhere. */
function isBalanced(tokens: string[]): boolean {
  const open: string[] = []
  for (const token of tokens) {
    const [, end, name = ''] = /^<(\/?)(\w+)/.exec(token) ?? []
    if (!name || ['br', 'hr', 'img', 'col'].includes(name)) continue
    if (!end) open.push(name)
    else if (open.pop() !== name) return false
  }
  return !open.length
}

/** Marks deleted text, without tags that would break the structure of the new text. */
const markDeleted = (tokens: string[]) =>
  markTokens(isBalanced(tokens) ? tokens : tokens.filter(token => !isTag(token) || isPicture(token)), 'del')

type Change = Pick<ChangeObject<string[]>, 'added' | 'removed' | 'value'>

/**
 * Joins changes that are only separated by spaces. Otherwise two sentences that share some spaces would be marked word
 * by word.
 */
function joinChanges(changes: Change[]): Change[] {
  const runs: Change[][] = [[]]
  changes.forEach((change, at) => {
    const isBetween = at > 0 && at < changes.length - 1 && change.value.every(token => /^\s+$/.test(token))
    if (change.added || change.removed || isBetween) runs.at(-1)!.push(change)
    else runs.push([change], [])
  })
  return runs.flatMap(run => {
    if (run.length < 2) return run
    const side = (left: 'added' | 'removed') => run.filter(change => !change[left]).flatMap(({ value }) => value)
    return [
      { removed: true, added: false, value: side('added') },
      { removed: false, added: true, value: side('removed') },
    ]
  })
}

const renderChanges = (changes: Change[]) =>
  joinChanges(changes)
    .map(({ added, removed, value }) =>
      added ? markTokens(value, 'ins') : removed ? markDeleted(value) : value.join(''),
    )
    .join('')

const contentOf = (block: string) => new Set(block.replace(/<[^>]*>/g, ' ').match(/[\p{L}\p{N}]+/gu))

/** Returns how many words two texts have in common, as a fraction of the longer text. */
function similarity(one: Set<string>, other: Set<string>): number {
  let common = 0
  for (const word of one) if (other.has(word)) common++
  return common / Math.max(1, one.size, other.size)
}

/** How many paragraphs ahead to search for the one that was changed. */
const maxDistance = 30

/** Matches the paragraphs of the previous text with those of the new one. Returns pairs of indexes. */
function matchParagraphs(previous: string[], current: string[]): [number, number][] {
  const known = previous.map(contentOf)
  const pairs: [number, number][] = []
  current.forEach((block, at) => {
    const content = contentOf(block)
    const from = pairs.length ? pairs.at(-1)![0] + 1 : 0
    const shares = known.slice(from, from + maxDistance).map(words => similarity(words, content))
    const best = Math.max(...shares)
    if (best > 0.4) pairs.push([from + shares.indexOf(best), at])
  })
  return pairs
}

const replaceParagraphs = (previous: string[], current: string[]) =>
  markDeleted(previous.flatMap(tokensOf)) + markTokens(current.flatMap(tokensOf), 'ins')

/** Compares paragraphs that replace others: word by word, if they have enough in common. */
function compareParagraphs(previous: string[], current: string[]): string {
  const words = diffArrays(tokensOf(previous.join('')), tokensOf(current.join('')), diffOptions)
  if (words) return renderChanges(words)
  if (previous.length === 1 && current.length === 1) return replaceParagraphs(previous, current)
  let markup = ''
  let [left, reached] = [0, 0]
  for (const [before, after] of [...matchParagraphs(previous, current), [previous.length, current.length] as const]) {
    markup += replaceParagraphs(previous.slice(left, before), current.slice(reached, after))
    if (before < previous.length) markup += compareParagraphs([previous[before]!], [current[after]!])
    ;[left, reached] = [before + 1, after + 1]
  }
  return markup
}

export function compareMarkup(previous: string, current: string): string {
  const [before, after] = [blocksOf(previous), blocksOf(current)]
  const blocks = diffArrays(before, after, diffOptions)
  if (!blocks) return compareParagraphs(before, after)

  let markup = ''
  for (let at = 0; at < blocks.length; at++) {
    const { value, removed, added } = blocks[at]!
    const next = blocks[at + 1]
    if (removed && next?.added) {
      markup += compareParagraphs(value, next.value)
      at++
    } else
      markup += removed || added ? renderChanges([{ value: value.flatMap(tokensOf), removed, added }]) : value.join('')
  }
  return markup
}

const escape = (text: string) => text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!)

const comparePlain = (previous: string, current: string, pieces: (text: string) => string[], glue = '') =>
  diffArrays(pieces(previous), pieces(current))
    .flatMap(({ added, removed, value }) => {
      const text = value.map(escape).join(glue)
      return text ? (added ? `<ins>${text}</ins>` : removed ? `<del>${text}</del>` : text) : []
    })
    .join(glue)

/** Compares two versions of an article. `<ins>` and `<del>` mark the differences. */
export const compare = (previous: Content, current: Content): Content => ({
  title: comparePlain(previous.title, current.title, wordsOf),
  text: compareMarkup(previous.text, current.text),
  tags: comparePlain(previous.tags, current.tags, tags => tags.split(',').filter(Boolean), ', '),
})
