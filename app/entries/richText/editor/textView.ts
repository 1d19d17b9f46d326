import { baseKeymap } from 'prosemirror-commands'
import { history, redo, undo } from 'prosemirror-history'
import { keymap } from 'prosemirror-keymap'
import { Fragment, Slice, type Node as TextNode } from 'prosemirror-model'
import { splitListItem } from 'prosemirror-schema-list'
import { EditorState, Selection, type Command, type Transaction } from 'prosemirror-state'
import { goToNextCell, tableEditing } from 'prosemirror-tables'
import { EditorView, type DirectEditorProps } from 'prosemirror-view'
import 'prosemirror-view/style/prosemirror.css'
import { breakLine, toggle } from './commands.ts'
import { edgeLines, withEdgeLines } from './edgeLines.ts'
import { schema } from './schema.ts'
import { readText, writeText } from './storedText.ts'

const { nodes, marks } = schema

const keys: Record<string, Command> = {
  'Mod-b': toggle(marks.strong!),
  'Mod-i': toggle(marks.em!),
  'Mod-u': toggle(marks.underline!),
  'Mod-z': undo,
  'Mod-y': redo,
  'Shift-Mod-z': redo,
  Enter: splitListItem(nodes.list_item!),
  'Shift-Enter': breakLine,
  // Behind the last cell it goes on to the next field, as everywhere else.
  Tab: goToNextCell(1),
  'Shift-Tab': goToNextCell(-1),
}

/** Text without markup: an empty line ends a paragraph, others only break it. */
function readPlainText(text: string): TextNode[] {
  return text.split(/(?:\r?\n){2,}/).map(paragraph => {
    const lines = paragraph.split(/\r?\n/).map(line => (line ? [schema.text(line)] : []))
    const words = lines.flatMap((line, at) => (at ? [nodes.hard_break!.create(), ...line] : line))
    return nodes.paragraph!.create(null, words)
  })
}

export interface TextHooks {
  /** The markup after a change. */
  written(markup: string): void
  /** The longest markup that may be written; 0 for no limit. */
  limit(): number
  /** A change was turned down because of it. */
  refused(): void
  /** After every change, of the text or of the selection. */
  changed(state: EditorState): void
}

const plugins = [history(), keymap(keys), keymap(baseKeymap), tableEditing(), edgeLines()]

/** What stays free above and below the line that somebody writes in: the top bar, and the tools. */
export const edges = (bottom = 64) => {
  const free = { top: 72, right: 0, bottom, left: 0 }
  return { scrollMargin: free, scrollThreshold: free }
}

/** An editable text on the page. What stands in it comes back as it was, except for what is changed. */
export function createTextView(
  place: HTMLElement,
  markup: string,
  hooks: TextHooks,
  props: Partial<DirectEditorProps>,
) {
  let original = { markup, doc: withEdgeLines(readText(markup)) }
  let current = markup

  function dispatch(this: EditorView, change: Transaction) {
    const next = this.state.apply(change)
    if (change.docChanged) {
      const written = next.doc.eq(original.doc) ? original.markup : writeText(next.doc)
      const limit = hooks.limit()
      if (limit && written.length > limit && written.length > current.length) return hooks.refused()
      current = written
    }
    this.updateState(next)
    hooks.changed(next)
    if (change.docChanged) hooks.written(current)
  }

  const stateOf = (doc: TextNode) => EditorState.create({ doc, plugins, selection: Selection.atEnd(doc) })

  const view = new EditorView(place, {
    state: stateOf(original.doc),
    dispatchTransaction: dispatch,
    clipboardTextParser: text => new Slice(Fragment.from(readPlainText(text)), 1, 1),
    ...edges(),
    ...props,
  })
  hooks.changed(view.state)

  return {
    view,
    run(command: Command) {
      command(view.state, view.dispatch, view)
      view.focus()
    },
    /** Another text takes the place of this one. */
    replace(markup: string) {
      if (markup === current) return
      original = { markup, doc: withEdgeLines(readText(markup)) }
      current = markup
      view.updateState(stateOf(original.doc))
      hooks.changed(view.state)
    },
    insert(markup: string) {
      const { content } = readText(markup)
      // Words go on in the same line, blocks stand by themselves.
      const isLine = content.childCount === 1 && content.firstChild!.type === nodes.paragraph
      view.dispatch(view.state.tr.replaceSelection(new Slice(content, isLine ? 1 : 0, isLine ? 1 : 0)).scrollIntoView())
      view.focus()
    },
  }
}

export type TextView = ReturnType<typeof createTextView>
