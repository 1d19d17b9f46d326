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
  // In the last cell, Tab moves the focus to the next field, as usual.
  Tab: goToNextCell(1),
  'Shift-Tab': goToNextCell(-1),
}

/** Parses plain text: empty lines separate paragraphs, other line breaks stay. */
function readPlainText(text: string): TextNode[] {
  const paragraphs = text.split(/(?:\r?\n){2,}/)
  return paragraphs.map(paragraph => {
    const inlineNodes: TextNode[] = []
    for (const [index, line] of paragraph.split(/\r?\n/).entries()) {
      if (index > 0) inlineNodes.push(nodes.hard_break!.create())
      if (line) inlineNodes.push(schema.text(line))
    }
    return nodes.paragraph!.create(null, inlineNodes)
  })
}

export interface TextHooks {
  /** Called with the new HTML after a change. `isByUser` is false if a picture has only finished uploading. */
  textChanged(markup: string, isByUser: boolean): void
  /** Maximum length of the HTML. 0 for no limit. */
  maxLength(): number
  /** Called when a change was rejected because the text would exceed `maxLength()`. */
  tooLong(): void
  /** Called after every change of the text or the selection. */
  changed(state: EditorState): void
}

const plugins = [history(), keymap(keys), keymap(baseKeymap), tableEditing(), edgeLines()]

/** Space in pixels to keep free around the cursor, for the top bar and the toolbar. */
export const scrollMargins = (bottom = 64) => {
  const free = { top: 72, right: 0, bottom, left: 0 }
  return { scrollMargin: free, scrollThreshold: free }
}

/** Creates the rich text editor. Parts of the text that the user doesn't change keep exactly the same HTML. */
export function createTextView(
  place: HTMLElement,
  markup: string,
  hooks: TextHooks,
  props: Partial<DirectEditorProps>,
) {
  let original = { markup, doc: withEdgeLines(readText(markup)) }
  let current = markup

  function dispatch(this: EditorView, change: Transaction) {
    const newState = this.state.apply(change)
    if (change.docChanged) {
      const newMarkup = newState.doc.eq(original.doc) ? original.markup : writeText(newState.doc)
      const maxLength = hooks.maxLength() || Infinity
      // A text that is too long already may still be shortened.
      const isTooLong = newMarkup.length > maxLength && newMarkup.length > current.length
      if (isTooLong) return hooks.tooLong()
      current = newMarkup
    }
    this.updateState(newState)
    hooks.changed(newState)
    if (change.docChanged) hooks.textChanged(current, change.getMeta('addToHistory') !== false)
  }

  const stateOf = (doc: TextNode) => EditorState.create({ doc, plugins, selection: Selection.atEnd(doc) })

  const view = new EditorView(place, {
    state: stateOf(original.doc),
    dispatchTransaction: dispatch,
    clipboardTextParser: text => new Slice(Fragment.from(readPlainText(text)), 1, 1),
    ...scrollMargins(),
    ...props,
  })
  hooks.changed(view.state)

  return {
    view,
    run(command: Command) {
      command(view.state, view.dispatch, view)
      view.focus()
    },
    /** Replaces the whole text. */
    replace(markup: string) {
      if (markup === current) return
      original = { markup, doc: withEdgeLines(readText(markup)) }
      current = markup
      view.updateState(stateOf(original.doc))
      hooks.changed(view.state)
    },
    insert(markup: string) {
      const { content } = readText(markup)
      // A single paragraph is inserted into the current line.
      const isLine = content.childCount === 1 && content.firstChild!.type === nodes.paragraph
      const slice = isLine ? new Slice(content, 1, 1) : new Slice(content, 0, 0)
      view.dispatch(view.state.tr.replaceSelection(slice).scrollIntoView())
      view.focus()
    },
  }
}

export type TextView = ReturnType<typeof createTextView>
