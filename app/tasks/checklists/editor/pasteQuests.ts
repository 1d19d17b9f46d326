import { cleanPaste } from '@/entries/richText/editor/cleanPaste.ts'
import { readMarkup, sanitizeHtml } from '@/entries/richText/sanitize.ts'
import type { Checklist, Quest, QuestResponseKind } from '@api/tasks/checklists.ts'
import { isBlank, isCheckpoint, isFilled } from '@api/tasks/quests.ts'
import { addQuest, initQuestMeta } from '../editing.ts'

export interface PastedQuest {
  /** Words in one line, with nothing but simple markup. */
  text: string
  /** Known only from another checklist. */
  response?: QuestResponseKind
}

const kept = 'b, strong, i, em, u, a[href]'
const breaks = 'br, p, div, li, tr, td, th, h1, h2, h3, h4, h5, h6'

function oneLine(markup: string): string {
  const body = readMarkup(sanitizeHtml(markup))
  for (const block of body.querySelectorAll(breaks)) {
    block.before(' ')
    block.after(' ')
  }
  for (const element of body.querySelectorAll('*')) {
    if (!element.matches(kept)) element.replaceWith(...element.childNodes)
    for (const { name } of [...element.attributes]) if (name !== 'href') element.removeAttribute(name)
  }
  return body.innerHTML.replace(/(\s|&nbsp;)+/g, ' ').trim()
}

const responses: QuestResponseKind[] = ['none', 'optional', 'required', 'number', 'select']

/** What an item of a shown checklist takes. Where it doesn't say so itself, the field in its row of a table does. */
function responseOf(text: HTMLElement): QuestResponseKind | undefined {
  const row = text.closest('tr')
  const field = row?.querySelector('.response-input')
  const ofRow = field ? (field.hasAttribute('required') ? 'required' : 'optional') : 'none'
  return responses.find(response => response === text.dataset.response) ?? (row ? ofRow : undefined)
}

/** An item of a list without the lists in it, whose items come by themselves. */
function ownWords(item: Element): string {
  const copy = item.cloneNode(true) as Element
  for (const inner of copy.querySelectorAll('ul, ol')) inner.remove()
  return copy.innerHTML
}

function partsOf(markup: string): PastedQuest[] {
  const own = [...readMarkup(markup).querySelectorAll<HTMLElement>('.quest-text')]
  if (own.length) return own.map(text => ({ text: text.innerHTML, response: responseOf(text) }))
  const body = cleanPaste(markup)
  const rows = [...body.querySelectorAll('tr')]
  if (rows.length) return rows.map(row => ({ text: row.cells[0]?.innerHTML ?? '' }))
  const items = [...body.querySelectorAll('li')]
  return items.length ? items.map(item => ({ text: ownWords(item) })) : [{ text: body.innerHTML }]
}

function plainLine(line: string): PastedQuest {
  const words = document.createElement('p')
  words.textContent = line
  return { text: words.innerHTML }
}

/**
 * The items in a clipboard: those of another checklist, the first cells of a table, the points of a list, the lines of a
 * plain text. Whatever it brings comes out harmless.
 */
export function readPasted(markup: string, text: string): PastedQuest[] {
  const parts = markup ? partsOf(markup) : text.split(/[\n\r|]/).map(plainLine)
  return parts.map(part => ({ ...part, text: oneLine(part.text) })).filter(part => part.text)
}

/** Puts them where somebody pasted them, each behind the other. Gives the items, and the last one of the new. */
export function placePasted(checklist: Checklist, into: Quest, pasted: PastedQuest[]) {
  const quests = [...checklist.quests]
  const isFree = isBlank(into)
  let last = into
  for (const [at, { text, response }] of pasted.entries()) {
    const quest = `<p>${text}</p>`
    const next = quests[quests.indexOf(last) + 1]
    // A list begins with a few empty items. The first of them that follows is used, too.
    const empty = isFree && [into, next && !isFilled(next) && !isCheckpoint(next) ? next : undefined][at]
    if (empty) {
      last = { ...empty, quest, response: response ?? empty.response }
      last.meta = initQuestMeta(checklist, last)
      quests.splice(quests.indexOf(empty), 1, last)
    } else {
      const { questType, response: usual } = into
      last = addQuest({ ...checklist, quests }, { quest, questType, response: response ?? usual }, last)
    }
  }
  return { quests, last }
}
