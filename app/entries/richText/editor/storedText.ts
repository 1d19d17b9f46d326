import { storedAddress } from '@/core/links/files.ts'
import { DOMParser as MarkupReader, DOMSerializer, type Node as TextNode } from 'prosemirror-model'
import { sanitize } from '../sanitize.ts'
import { withoutEdgeLines } from './edgeLines.ts'
import { schema } from './schema.ts'

const reader = MarkupReader.fromSchema(schema)
const writer = DOMSerializer.fromSchema(schema)
const blocks = (reader.rules.filter(rule => 'tag' in rule) as { tag: string; node?: string }[])
  .filter(({ node }) => node && schema.nodes[node]!.isBlock)
  .map(({ tag }) => tag)
  .join()

/**
 * The stored HTML of each block in the editor. A block stays the same object until it changes. So unchanged blocks are
 * written exactly as they were read, and typing only converts one paragraph, however long the text is.
 */
const markupOf = new WeakMap<TextNode, string>()

/**
 * Splits a text into pieces: one for each top-level block, and for the inline content between two blocks. Each is in an
 * element of its own.
 */
function splitBlocks(page: ParentNode): HTMLElement[] {
  const pieces: HTMLElement[] = []
  let isAfterBlock = true
  for (const node of [...page.childNodes]) {
    const isBlock = node instanceof Element && node.matches(blocks)
    if (isBlock || isAfterBlock) pieces.push(document.createElement('div'))
    pieces.at(-1)!.append(node)
    isAfterBlock = isBlock
  }
  return pieces
}

/**
 * Moves table sections and other content that the editor's schema can't represent into data attributes.
 * `toStoredForm()` restores it.
 */
function toEditorForm(piece: HTMLElement) {
  for (const table of piece.querySelectorAll('table')) {
    const head = [...table.querySelectorAll(':scope > :is(caption, colgroup)')]
    table.dataset.head = head.map(one => one.outerHTML).join('')
    for (const one of head) one.remove()
    for (const row of table.rows) row.dataset.section = row.parentElement!.localName
  }
  // Remove a `<br>` at the end of a block: it only gives an empty block its height.
  for (const end of piece.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6, li, td, th, div) > br:last-child')) {
    if (!end.nextSibling) end.remove()
  }
}

/** Converts a block from the editor to the HTML that is stored. */
function toStoredForm(piece: HTMLElement) {
  for (const picture of piece.querySelectorAll('[data-pending]')) picture.remove()
  unwrapBareTexts(piece)
  // Without a `<br>`, an empty block would have no height.
  for (const emptyBlock of piece.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6):empty')) {
    emptyBlock.append(inertDocument.createElement('br'))
  }
  for (const table of piece.querySelectorAll('table')) restoreSections(table)
}

/** Removes the elements around texts that had none, for example in a table cell. The editor marks them as "bare". */
function unwrapBareTexts(piece: HTMLElement) {
  const bareElements = [...piece.querySelectorAll('[data-bare]')]
  for (const element of bareElements) {
    const isOnTop = element.parentElement === piece
    // Keep an element around text beside other bare text: without elements, the two texts would run into each other.
    const neighbours = [element.previousElementSibling, element.nextElementSibling]
    const isBesideBareText = neighbours.some(neighbour => neighbour && bareElements.includes(neighbour))
    if (!isOnTop && !isBesideBareText) element.replaceWith(...element.childNodes)
  }
  for (const element of bareElements) element.removeAttribute('data-bare')
}

/** Restores the parts of a table that `toEditorForm()` has moved into data attributes, such as `<thead>`. */
function restoreSections(table: HTMLTableElement) {
  const sections: HTMLElement[] = []
  for (const row of table.querySelectorAll<HTMLElement>(':scope > tr')) {
    const { section = 'tbody' } = row.dataset
    delete row.dataset.section
    if (sections.at(-1)?.localName !== section) sections.push(table.ownerDocument.createElement(section))
    sections.at(-1)!.append(row)
  }
  table.innerHTML = table.dataset.head ?? ''
  delete table.dataset.head
  table.append(...sections)
}

/** Converts stored HTML to the document that the editor shows. */
export function readText(markup: string): TextNode {
  const page = sanitize(markup)
  for (const name of ['src', 'href']) {
    for (const element of page.querySelectorAll(`[${name}]`)) {
      element.setAttribute(name, storedAddress(element.getAttribute(name)!))
    }
  }

  const textBlocks: TextNode[] = []
  for (const piece of splitBlocks(page)) {
    const source = piece.innerHTML
    toEditorForm(piece)
    const isEmpty = !piece.hasChildNodes() || !source.trim()
    const newBlocks = isEmpty ? [] : reader.parse(piece).children
    const previousBlock = textBlocks.at(-1)
    if (newBlocks.length === 1) {
      markupOf.set(newBlocks[0]!, source)
    } else if (!newBlocks.length && previousBlock) {
      // Whitespace between two blocks belongs to the first one.
      markupOf.set(previousBlock, (markupOf.get(previousBlock) ?? '') + source)
    }
    textBlocks.push(...newBlocks)
  }
  return schema.node('doc', null, textBlocks.length ? textBlocks : schema.node('paragraph'))
}

const inertDocument = document.implementation.createHTMLDocument()

function writeBlock(block: TextNode): string {
  const piece = inertDocument.createElement('div')
  piece.append(writer.serializeNode(block, { document: inertDocument }))
  toStoredForm(piece)
  return piece.innerHTML
}

/** Returns the stored HTML of a block. Converts it only if it has changed. */
function markup(block: TextNode): string {
  const blockMarkup = markupOf.get(block) ?? writeBlock(block)
  markupOf.set(block, blockMarkup)
  return blockMarkup
}

/** Whether a block contains text, a picture or a horizontal line. If no block does, an empty text is stored. */
const hasContent = (block: TextNode) => block.textContent.trim() !== '' || /<(img|hr)\b/.test(markup(block))

export function writeText(text: TextNode): string {
  const isEmpty = !text.children.some(hasContent)
  return isEmpty ? '' : withoutEdgeLines(text.children).map(markup).join('')
}
