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
export const withEdgeLines = (text: TextNode): TextNode =>
  text.copy(
    Fragment.from([
      ...(blocksCursor(text.firstChild, 'firstChild') ? [emptyLine()] : []),
      ...text.children,
      ...(blocksCursor(text.lastChild, 'lastChild') ? [emptyLine()] : []),
    ]),
  )

/** Removes the lines that `withEdgeLines()` has added, if they are still empty. */
export function withoutEdgeLines(blocks: readonly TextNode[]): readonly TextNode[] {
  const isEmpty = (block: TextNode | undefined) => Boolean(block?.eq(emptyLine()))
  const start = isEmpty(blocks[0]) && blocksCursor(blocks[1], 'firstChild') ? 1 : 0
  const end = isEmpty(blocks.at(-1)) && blocksCursor(blocks.at(-2), 'lastChild') ? -1 : undefined
  return blocks.slice(start, end)
}

export const edgeLines = () =>
  new Plugin({
    appendTransaction(_changes, _former, { doc, tr }) {
      if (blocksCursor(doc.lastChild, 'lastChild')) tr.insert(doc.content.size, emptyLine())
      if (blocksCursor(doc.firstChild, 'firstChild')) tr.insert(0, emptyLine())
      return tr.docChanged ? tr : null
    },
  })
