import { cleanPaste } from '@/entries/richText/editor/cleanPaste.ts'
import { readMarkup, sanitizeHtml } from '@/entries/richText/sanitize.ts'
import type { Checklist, Quest, QuestResponseKind } from '@api/tasks/checklists.ts'
import { isBlank, isCheckpoint, isFilled } from '@api/tasks/quests.ts'
import { addQuest, initQuestMeta } from '../editing.ts'

export interface PastedQuest {
  /** A single line with simple HTML. */
  text: string
  /** Known only if the item was copied from another checklist. */
  response?: QuestResponseKind
}

const keptElements = 'b, strong, i, em, u, a[href]'
const blockElements = 'br, p, div, li, tr, td, th, h1, h2, h3, h4, h5, h6'

function oneLine(markup: string): string {
  const body = readMarkup(sanitizeHtml(markup))
  for (const block of body.querySelectorAll(blockElements)) {
    block.before(' ')
    block.after(' ')
  }
  for (const element of body.querySelectorAll('*')) {
    if (!element.matches(keptElements)) element.replaceWith(...element.childNodes)
    for (const { name } of [...element.attributes]) if (name !== 'href') element.removeAttribute(name)
  }
  return body.innerHTML.replace(/(\s|&nbsp;)+/g, ' ').trim()
}

const responses: QuestResponseKind[] = ['none', 'optional', 'required', 'number', 'select']

/**
 * Returns the kind of answer of an item that was copied from a displayed checklist. If its element doesn't say, the
 * field in its table row does.
 */
function responseOf(text: HTMLElement): QuestResponseKind | undefined {
  const row = text.closest('tr')
  const field = row?.querySelector('.response-input')
  const ofRow = field ? (field.hasAttribute('required') ? 'required' : 'optional') : 'none'
  return responses.find(response => response === text.dataset.response) ?? (row ? ofRow : undefined)
}

/** Returns the content of a list item without nested lists, whose items are read separately. */
function withoutNestedLists(item: Element): string {
  const copy = item.cloneNode(true) as Element
  for (const inner of copy.querySelectorAll('ul, ol')) inner.remove()
  return copy.innerHTML
}

function parseMarkup(markup: string): PastedQuest[] {
  const checklistTexts = [...readMarkup(markup).querySelectorAll<HTMLElement>('.quest-text')]
  if (checklistTexts.length) return checklistTexts.map(text => ({ text: text.innerHTML, response: responseOf(text) }))
  const body = cleanPaste(markup)
  const rows = [...body.querySelectorAll('tr')]
  if (rows.length) return rows.map(row => ({ text: row.cells[0]?.innerHTML ?? '' }))
  const items = [...body.querySelectorAll('li')]
  return items.length ? items.map(item => ({ text: withoutNestedLists(item) })) : [{ text: body.innerHTML }]
}

function parseLine(line: string): PastedQuest {
  const words = document.createElement('p')
  words.textContent = line
  return { text: words.innerHTML }
}

/**
 * Reads checklist items from the clipboard: from another checklist, the first column of a table, a list, or lines of
 * text. The HTML is sanitized.
 */
export function readPasted(markup: string, text: string): PastedQuest[] {
  const parts = markup ? parseMarkup(markup) : text.split(/[\n\r|]/).map(parseLine)
  return parts.map(part => ({ ...part, text: oneLine(part.text) })).filter(part => part.text)
}

/** Inserts the pasted items one after the other. Returns all items, and the last of the new ones. */
export function insertPasted(checklist: Checklist, into: Quest, pasted: PastedQuest[]) {
  const quests = [...checklist.quests]
  const isFree = isBlank(into)
  let last = into
  for (const [at, { text, response }] of pasted.entries()) {
    const quest = `<p>${text}</p>`
    const next = quests[quests.indexOf(last) + 1]
    // New checklists begin with a few empty items, so the next empty one is filled, too.
    const empty = isFree && [into, next && !isFilled(next) && !isCheckpoint(next) ? next : undefined][at]
    if (empty) {
      last = { ...empty, quest, response: response ?? empty.response }
      last.meta = initQuestMeta(checklist, last)
      quests.splice(quests.indexOf(empty), 1, last)
    } else {
      const { questType, response: targetResponse } = into
      last = addQuest({ ...checklist, quests }, { quest, questType, response: response ?? targetResponse }, last)
    }
  }
  return { quests, last }
}
