import { diffArrays, type ChangeObject } from 'diff'

// Runs in a thread of its own: long texts take a while.

interface Content {
  title: string
  /** Markup. */
  text: string
  /** Separated by commas. */
  tags: string
}

/** So many differences are looked for one by one. Texts that have nothing in common would take for ever. */
const most = { maxEditLength: 1000 }

const wordsOf = (text: string) => text.match(/[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu) ?? []
const tokensOf = (markup: string) => markup.match(/<[^>]*>|&#?\w+;|[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu) ?? []
/** Lists and tables stand around what they hold; all else goes up to the end of a paragraph, point or cell. */
const frame = '<\\/?(?:ul|ol|table|thead|tbody|tfoot|tr|div|blockquote)\\b[^>]*>'
const block = new RegExp(`${frame}|.+?(?:<\\/(?:p|li|h[1-6]|td|th|pre)>|<br ?\\/?>|$|(?=${frame}))`, 'gs')
const blocksOf = (markup: string) => markup.match(block) ?? []

const isTag = (token: string) => /^<[^>]+>$/.test(token)
/** Shown as if it were a word. */
const isPicture = (token: string) => token.startsWith('<img')

/** The words of each change in one piece, with the tags between them left outside. */
function marked(tokens: string[], mark: 'ins' | 'del'): string {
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

/** Whether all that it opens it closes as well: only then it can be put anywhere. */
function isWhole(tokens: string[]): boolean {
  const open: string[] = []
  for (const token of tokens) {
    const [, end, name = ''] = /^<(\/?)(\w+)/.exec(token) ?? []
    if (!name || ['br', 'hr', 'img', 'col'].includes(name)) continue
    if (!end) open.push(name)
    else if (open.pop() !== name) return false
  }
  return !open.length
}

/** What is gone leaves the frame of the new text alone. */
const gone = (tokens: string[]) =>
  marked(isWhole(tokens) ? tokens : tokens.filter(token => !isTag(token) || isPicture(token)), 'del')

type Change = Pick<ChangeObject<string[]>, 'added' | 'removed' | 'value'>

/** Single blanks that two sentences happen to share would cut what is new into words. */
function joined(changes: Change[]): Change[] {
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

const drawn = (changes: Change[]) =>
  joined(changes)
    .map(({ added, removed, value }) => (added ? marked(value, 'ins') : removed ? gone(value) : value.join('')))
    .join('')

const contentOf = (block: string) => new Set(block.replace(/<[^>]*>/g, ' ').match(/[\p{L}\p{N}]+/gu))

/** How much of the longer one both say. */
function likeness(one: Set<string>, other: Set<string>): number {
  let common = 0
  for (const word of one) if (other.has(word)) common++
  return common / Math.max(1, one.size, other.size)
}

/** A paragraph that was changed stands near its former place. */
const reach = 30

/** Which of the former paragraphs became which new one, by their places. */
function successors(former: string[], latter: string[]): [number, number][] {
  const known = former.map(contentOf)
  const pairs: [number, number][] = []
  latter.forEach((block, at) => {
    const content = contentOf(block)
    const from = pairs.length ? pairs.at(-1)![0] + 1 : 0
    const shares = known.slice(from, from + reach).map(words => likeness(words, content))
    const best = Math.max(...shares)
    if (best > 0.4) pairs.push([from + shares.indexOf(best), at])
  })
  return pairs
}

const replaced = (former: string[], latter: string[]) =>
  gone(former.flatMap(tokensOf)) + marked(latter.flatMap(tokensOf), 'ins')

/** Paragraphs in place of others: word by word, as far as they have something in common. */
function drawnOver(former: string[], latter: string[]): string {
  const words = diffArrays(tokensOf(former.join('')), tokensOf(latter.join('')), most)
  if (words) return drawn(words)
  if (former.length === 1 && latter.length === 1) return replaced(former, latter)
  let markup = ''
  let [left, reached] = [0, 0]
  for (const [before, after] of [...successors(former, latter), [former.length, latter.length] as const]) {
    markup += replaced(former.slice(left, before), latter.slice(reached, after))
    if (before < former.length) markup += drawnOver([former[before]!], [latter[after]!])
    ;[left, reached] = [before + 1, after + 1]
  }
  return markup
}

export function compareMarkup(former: string, latter: string): string {
  const [before, after] = [blocksOf(former), blocksOf(latter)]
  const blocks = diffArrays(before, after, most)
  if (!blocks) return drawnOver(before, after)

  let markup = ''
  for (let at = 0; at < blocks.length; at++) {
    const { value, removed, added } = blocks[at]!
    const next = blocks[at + 1]
    if (removed && next?.added) {
      markup += drawnOver(value, next.value)
      at++
    } else markup += removed || added ? drawn([{ value: value.flatMap(tokensOf), removed, added }]) : value.join('')
  }
  return markup
}

const escape = (text: string) => text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!)

const comparePlain = (former: string, latter: string, pieces: (text: string) => string[], glue = '') =>
  diffArrays(pieces(former), pieces(latter))
    .flatMap(({ added, removed, value }) => {
      const text = value.map(escape).join(glue)
      return text ? (added ? `<ins>${text}</ins>` : removed ? `<del>${text}</del>` : text) : []
    })
    .join(glue)

/** Markup in which "ins" and "del" stand around what differs. */
export const compare = (former: Content, latter: Content): Content => ({
  title: comparePlain(former.title, latter.title, wordsOf),
  text: compareMarkup(former.text, latter.text),
  tags: comparePlain(former.tags, latter.tags, tags => tags.split(',').filter(Boolean), ', '),
})
