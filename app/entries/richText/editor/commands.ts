import { chainCommands, exitCode, setBlockType, toggleMark, wrapIn } from 'prosemirror-commands'
import type { Attrs, MarkType, NodeType } from 'prosemirror-model'
import { liftListItem, sinkListItem, wrapInList } from 'prosemirror-schema-list'
import { TextSelection, type Command, type EditorState } from 'prosemirror-state'
import { isInTable } from 'prosemirror-tables'
import { schema } from './schema.ts'

const { nodes, marks } = schema

export function hasMark({ selection, storedMarks, doc }: EditorState, type: MarkType): boolean {
  const { from, to, empty, $from } = selection
  return empty ? Boolean(type.isInSet(storedMarks ?? $from.marks())) : doc.rangeHasMark(from, to, type)
}

/** Returns the closest block of one of these types around the cursor, with its position. */
function closestBlock({ selection: { $from } }: EditorState, ...types: NodeType[]) {
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (types.includes(node.type)) return { node, position: $from.before(depth) }
  }
  return undefined
}

export const isIn = (state: EditorState, type: NodeType, attrs: Attrs = {}) => {
  const found = closestBlock(state, type)
  return Boolean(found && Object.entries(attrs).every(([key, value]) => found.node.attrs[key] === value))
}

/** Creates a list, changes its type, or removes it. */
export const toggleList =
  (type: NodeType): Command =>
  (state, dispatch, view) => {
    const list = closestBlock(state, nodes.bullet_list!, nodes.ordered_list!)
    if (!list) return wrapInList(type)(state, dispatch, view)
    if (list.node.type === type) return liftListItem(nodes.list_item!)(state, dispatch, view)
    dispatch?.(state.tr.setNodeMarkup(list.position, type, { tag: type === nodes.bullet_list ? 'ul' : 'ol' }))
    return true
  }

export const toggleHeading =
  (tag: string): Command =>
  (state, dispatch, view) => {
    const isHeading = isIn(state, nodes.heading!, { tag })
    const setType = setBlockType(isHeading ? nodes.paragraph! : nodes.heading!, { tag })
    return setType(state, dispatch, view)
  }

export const toggleQuote: Command = (state, dispatch, view) => {
  const quote = closestBlock(state, nodes.quote!)
  if (!quote) return wrapIn(nodes.quote!)(state, dispatch, view)
  dispatch?.(state.tr.replaceWith(quote.position, quote.position + quote.node.nodeSize, quote.node.content))
  return true
}

export const indent = sinkListItem(nodes.list_item!)
export const outdent = liftListItem(nodes.list_item!)

/** Creates an empty table with a header and two rows of three cells each. */
function createTable() {
  const createRow = (cellType: NodeType) => {
    const cells = [1, 2, 3].map(() => cellType.createAndFill()!)
    return nodes.table_row!.create(null, cells)
  }
  const rows = [createRow(nodes.table_header!), createRow(nodes.table_cell!), createRow(nodes.table_cell!)]
  return nodes.table!.create({ tag: 'table', attributes: { class: 'frames' } }, rows)
}

/** Inserts a table, and moves the cursor into its first cell. */
export const insertTable: Command = (state, dispatch) => {
  if (isInTable(state)) return false
  const { from } = state.selection
  const change = state.tr.replaceSelectionWith(createTable())

  // In the middle of a line, the table is inserted after the text before the cursor. So search for it from there on.
  let tableStart: number | undefined
  change.doc.nodesBetween(Math.max(0, from - 1), change.doc.content.size, (node, position) => {
    if (node.type === nodes.table && position >= from - 1) tableStart ??= position + 1
  })
  const firstCell = TextSelection.near(change.doc.resolve(tableStart ?? from), 1)
  dispatch?.(change.setSelection(firstCell).scrollIntoView())
  return true
}

export const breakLine: Command = chainCommands(exitCode, (state, dispatch) => {
  dispatch?.(state.tr.replaceSelectionWith(nodes.hard_break!.create()).scrollIntoView())
  return true
})

/** Returns the URL of the link at the cursor or in the selection. */
export function currentLink({ selection: { $from, from, to }, doc }: EditorState): string {
  let link = marks.link!.isInSet($from.marks())
  doc.nodesBetween(from, to, node => {
    link ??= marks.link!.isInSet(node.marks)
  })
  return link?.attrs.attributes.href ?? ''
}

/** Adds the missing protocol to an address that the user has typed. */
function completeAddress(typed: string): string {
  const text = typed.trim()
  const isComplete = /^(https?:|mailto:|tel:|\/|#)/i.test(text)
  if (!text || isComplete) return text
  const isEmail = /^[^\s/@]+@[^\s/@]+$/.test(text)
  if (isEmail) return `mailto:${text}`
  // "example.com:8080" has a port, not a protocol.
  const hasOtherProtocol = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(text)
  return hasOtherProtocol ? '' : `https://${text}`
}

/** Returns the selection, or the whole link around the cursor if nothing is selected. */
function linkedRange({ selection: { $from, from, to, empty } }: EditorState) {
  let range = { from, to }
  if (!empty) return range
  // A link consists of several neighbouring nodes if a part of it is bold, for example.
  let linkStart: number | undefined
  $from.parent.forEach((node, offset) => {
    const nodeStart = $from.start() + offset
    const nodeEnd = nodeStart + node.nodeSize
    const isLinked = Boolean(marks.link!.isInSet(node.marks))
    linkStart = isLinked ? (linkStart ?? nodeStart) : undefined
    const isAroundCursor = linkStart !== undefined && linkStart <= from && nodeEnd >= from
    if (isAroundCursor) range = { from: linkStart!, to: nodeEnd }
  })
  return range
}

/**
 * Sets the link at the cursor or selection. An empty URL removes the link. Without any text to link, the URL itself is
 * inserted.
 */
export const setLink =
  (typed: string): Command =>
  (state, dispatch) => {
    const href = completeAddress(typed)
    const { from, to } = linkedRange(state)
    const change = state.tr.removeMark(from, to, marks.link)
    const link = marks.link!.create({ tag: 'a', attributes: { href } })
    if (href && from === to) change.insert(from, schema.text(typed.trim(), [link]))
    else if (href) change.addMark(from, to, link)
    dispatch?.(change)
    return true
  }

export const toggle = toggleMark
