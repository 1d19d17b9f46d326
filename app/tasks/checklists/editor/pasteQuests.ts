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

/** Returns the HTML as a single line, with nothing but bold and other emphasized text, and links. */
function oneLine(markup: string): string {
  const body = readMarkup(sanitizeHtml(markup))
  // Keep the words apart that were in different lines.
  for (const block of body.querySelectorAll(blockElements)) {
    block.before(' ')
    block.after(' ')
  }
  for (const element of body.querySelectorAll('*')) {
    if (!element.matches(keptElements)) element.replaceWith(...element.childNodes)
    for (const { name } of [...element.attributes]) {
      if (name !== 'href') element.removeAttribute(name)
    }
  }
  return body.innerHTML.replace(/(\s|&nbsp;)+/g, ' ').trim()
}

const responses: QuestResponseKind[] = ['none', 'optional', 'required', 'number', 'select']

/**
 * Returns the kind of answer of an item that was copied from a displayed checklist. If its element doesn't say, the
 * field in its table row does.
 */
function responseOf(text: HTMLElement): QuestResponseKind | undefined {
  const responseOfElement = responses.find(response => response === text.dataset.response)
  if (responseOfElement) return responseOfElement
  const row = text.closest('tr')
  if (!row) return undefined
  const field = row.querySelector('.response-input')
  if (!field) return 'none'
  return field.hasAttribute('required') ? 'required' : 'optional'
}

/** Returns the content of a list item without nested lists, whose items are read separately. */
function withoutNestedLists(item: Element): string {
  const copy = item.cloneNode(true) as Element
  for (const inner of copy.querySelectorAll('ul, ol')) inner.remove()
  return copy.innerHTML
}

/** Returns the items in copied HTML: those of a checklist, table or list. Any other content is a single item. */
function parseMarkup(markup: string): PastedQuest[] {
  const checklistTexts = [...readMarkup(markup).querySelectorAll<HTMLElement>('.quest-text')]
  if (checklistTexts.length) return checklistTexts.map(text => ({ text: text.innerHTML, response: responseOf(text) }))

  const body = cleanPaste(markup)
  const tableRows = [...body.querySelectorAll('tr')]
  if (tableRows.length) return tableRows.map(row => ({ text: row.cells[0]?.innerHTML ?? '' }))

  const listItems = [...body.querySelectorAll('li')]
  if (listItems.length) return listItems.map(item => ({ text: withoutNestedLists(item) }))
  return [{ text: body.innerHTML }]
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
  const beginsInEmptyItem = isBlank(into)

  /** Returns the empty item that a pasted one fills. Otherwise it is inserted as a new one. */
  function findEmptyItem(index: number, previous: Quest): Quest | undefined {
    if (!beginsInEmptyItem) return undefined
    if (index === 0) return into
    // New checklists begin with a few empty items, so the second pasted item fills the next one, too.
    const next = quests[quests.indexOf(previous) + 1]
    const canFillNext = index === 1 && next && !isFilled(next) && !isCheckpoint(next)
    return canFillNext ? next : undefined
  }

  let last = into
  for (const [index, { text, response }] of pasted.entries()) {
    const quest = `<p>${text}</p>`
    const emptyItem = findEmptyItem(index, last)
    if (emptyItem) {
      last = { ...emptyItem, quest, response: response ?? emptyItem.response }
      last.meta = initQuestMeta(checklist, last)
      quests.splice(quests.indexOf(emptyItem), 1, last)
    } else {
      const fields = { quest, questType: into.questType, response: response ?? into.response }
      last = addQuest({ ...checklist, quests }, fields, last)
    }
  }
  return { quests, last }
}
