import { Fragment, type Node as TextNode } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { schema } from './schema.ts'

const { nodes } = schema

/**
 * Whether a text begins or ends with a table or a horizontal rule. The cursor can't be placed before or after these.
 */
function blocksCursor(block: TextNode | null | undefined, side: 'firstChild' | 'lastChild'): boolean {
  if (!block || block.isTextblock) return false
  return block.type === nodes.table || block.type === nodes.horizontal_rule || blocksCursor(block[side], side)
}

const emptyLine = () => nodes.paragraph!.create()

/** Adds an empty line before a table at the beginning, and after one at the end, so that text can be typed there. */
export function withEdgeLines(text: TextNode): TextNode {
  const blocks = [...text.children]
  if (blocksCursor(text.firstChild, 'firstChild')) blocks.unshift(emptyLine())
  if (blocksCursor(text.lastChild, 'lastChild')) blocks.push(emptyLine())
  return text.copy(Fragment.from(blocks))
}

/** Removes the lines that `withEdgeLines()` has added, if they are still empty. */
export function withoutEdgeLines(blocks: readonly TextNode[]): readonly TextNode[] {
  const isEmpty = (block: TextNode | undefined) => Boolean(block?.eq(emptyLine()))
  const hasAddedStart = isEmpty(blocks[0]) && blocksCursor(blocks[1], 'firstChild')
  const hasAddedEnd = isEmpty(blocks.at(-1)) && blocksCursor(blocks.at(-2), 'lastChild')
  return blocks.slice(hasAddedStart ? 1 : 0, hasAddedEnd ? -1 : undefined)
}

export const edgeLines = () =>
  new Plugin({
    appendTransaction(_changes, _former, { doc, tr }) {
      if (blocksCursor(doc.lastChild, 'lastChild')) tr.insert(doc.content.size, emptyLine())
      if (blocksCursor(doc.firstChild, 'firstChild')) tr.insert(0, emptyLine())
      return tr.docChanged ? tr : null
    },
  })
