import { Fragment, type Node as TextNode } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { schema } from './schema.ts'

const { nodes } = schema

/** Whether a text begins, or ends, in something where no caret can stand. */
function isShut(block: TextNode | null | undefined, side: 'firstChild' | 'lastChild'): boolean {
  if (!block || block.isTextblock) return false
  return block.type === nodes.table || block.type === nodes.horizontal_rule || isShut(block[side], side)
}

const emptyLine = () => nodes.paragraph!.create()

/** One can write above a table that begins a text, and below one that ends it. */
export const withEdgeLines = (text: TextNode): TextNode =>
  text.copy(
    Fragment.from([
      ...(isShut(text.firstChild, 'firstChild') ? [emptyLine()] : []),
      ...text.children,
      ...(isShut(text.lastChild, 'lastChild') ? [emptyLine()] : []),
    ]),
  )

/** Where nobody wrote in them, they are no part of the text. */
export function withoutEdgeLines(blocks: readonly TextNode[]): readonly TextNode[] {
  const isEmpty = (block: TextNode | undefined) => Boolean(block?.eq(emptyLine()))
  const start = isEmpty(blocks[0]) && isShut(blocks[1], 'firstChild') ? 1 : 0
  const end = isEmpty(blocks.at(-1)) && isShut(blocks.at(-2), 'lastChild') ? -1 : undefined
  return blocks.slice(start, end)
}

export const edgeLines = () =>
  new Plugin({
    appendTransaction(_changes, _former, { doc, tr }) {
      if (isShut(doc.lastChild, 'lastChild')) tr.insert(doc.content.size, emptyLine())
      if (isShut(doc.firstChild, 'firstChild')) tr.insert(0, emptyLine())
      return tr.docChanged ? tr : null
    },
  })
