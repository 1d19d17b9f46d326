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

/** Splits a text into its top-level blocks, and the inline content between them. */
function splitBlocks(page: ParentNode): HTMLElement[] {
  const found: HTMLElement[] = []
  let inlineContent: HTMLElement | undefined
  for (const node of [...page.childNodes]) {
    const isBlock = node instanceof Element && node.matches(blocks)
    if (isBlock || !inlineContent) found.push((inlineContent = document.createElement('div')))
    inlineContent.append(node)
    if (isBlock) inlineContent = undefined
  }
  return found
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

function toStoredForm(piece: HTMLElement) {
  for (const picture of piece.querySelectorAll('[data-pending]')) picture.remove()
  const bare = [...piece.querySelectorAll('[data-bare]')]
  for (const words of bare.filter(one => one.parentElement !== piece)) {
    // Keep an element around text beside other bare text: without elements, the two texts would run into each other.
    const isAlone = ![words.previousElementSibling, words.nextElementSibling].some(one => one && bare.includes(one))
    if (isAlone) words.replaceWith(...words.childNodes)
  }
  for (const words of bare) words.removeAttribute('data-bare')
  for (const block of piece.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6):empty'))
    block.append(inertDocument.createElement('br'))
  for (const table of piece.querySelectorAll('table')) {
    const sections: HTMLElement[] = []
    for (const row of table.querySelectorAll<HTMLElement>(':scope > tr')) {
      const { section = 'tbody' } = row.dataset
      delete row.dataset.section
      if (sections.at(-1)?.localName !== section) sections.push(piece.ownerDocument.createElement(section))
      sections.at(-1)!.append(row)
    }
    table.innerHTML = table.dataset.head ?? ''
    delete table.dataset.head
    table.append(...sections)
  }
}

export function readText(markup: string): TextNode {
  const page = sanitize(markup)
  for (const name of ['src', 'href']) {
    for (const element of page.querySelectorAll(`[${name}]`)) {
      element.setAttribute(name, storedAddress(element.getAttribute(name)!))
    }
  }
  const found: TextNode[] = []
  for (const piece of splitBlocks(page)) {
    const source = piece.innerHTML
    toEditorForm(piece)
    const read = piece.hasChildNodes() && source.trim() ? reader.parse(piece).children : []
    const [only] = read
    if (only && read.length === 1) markupOf.set(only, source)
    // Whitespace between two blocks belongs to the first one.
    else if (!only && found.length) markupOf.set(found.at(-1)!, (markupOf.get(found.at(-1)!) ?? '') + source)
    found.push(...read)
  }
  return schema.node('doc', null, found.length ? found : schema.node('paragraph'))
}

const inertDocument = document.implementation.createHTMLDocument()

function writeBlock(block: TextNode): string {
  const piece = inertDocument.createElement('div')
  piece.append(writer.serializeNode(block, { document: inertDocument }))
  toStoredForm(piece)
  return piece.innerHTML
}

function markup(block: TextNode): string {
  const known = markupOf.get(block) ?? writeBlock(block)
  markupOf.set(block, known)
  return known
}

/** Whether a block contains text, a picture or a horizontal line. If no block does, an empty text is stored. */
const hasContent = (block: TextNode) => block.textContent.trim() !== '' || /<(img|hr)\b/.test(markup(block))

export const writeText = (text: TextNode): string =>
  text.children.some(hasContent) ? withoutEdgeLines(text.children).map(markup).join('') : ''
