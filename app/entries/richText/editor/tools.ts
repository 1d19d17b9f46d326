/*
 * Builds the editor's toolbar buttons as plain data, pairing an icon and a translated label with a
 * ProseMirror command. The two lists are functions, so labels are looked up on each call and a
 * list that is kept holds on to the language it was built in. `applicableTools` narrows a list for
 * one editor state by calling the commands without a dispatch function. The result goes stale with
 * the next change of document or selection, so it has to be computed again for the new state.
 */
import { lang } from '@/i18n/lang.ts'
import {
  mdiFormatBold,
  mdiFormatHeader1,
  mdiFormatHeader2,
  mdiFormatIndentDecrease,
  mdiFormatIndentIncrease,
  mdiFormatItalic,
  mdiFormatListBulleted,
  mdiFormatListNumbered,
  mdiFormatQuoteClose,
  mdiFormatUnderline,
  mdiRedo,
  mdiTable,
  mdiTableColumnPlusAfter,
  mdiTableColumnRemove,
  mdiTableRemove,
  mdiTableRowPlusAfter,
  mdiTableRowRemove,
  mdiUndo,
} from '@mdi/js'
import { redo, undo } from 'prosemirror-history'
import type { Command, EditorState } from 'prosemirror-state'
import { addColumnAfter, addRowAfter, deleteColumn, deleteRow, deleteTable } from 'prosemirror-tables'
import {
  hasMark,
  indent,
  insertTable,
  isIn,
  outdent,
  toggle,
  toggleHeading,
  toggleList,
  toggleQuote,
} from './commands.ts'
import { schema } from './schema.ts'

/**
 * The `!` after the names taken from these two only quiets the type checker. A mark or node
 * renamed in the schema still compiles here and arrives as undefined at runtime.
 */
const { nodes, marks } = schema

export interface Tool {
  icon: string
  label: string
  /**
   * Must change nothing when called without `dispatch`, and only return whether it could run.
   * `applicableTools` calls it that way for each button, so a command with side effects would fire
   * while the toolbar is being worked out.
   */
  command: Command
  /** Whether the tool is active at the cursor. Only set for tools that toggle something, such as bold text. */
  isActive?: (state: EditorState) => boolean
}

/** The buttons that are always visible. */
export const firstTools = (): Tool[] => [
  {
    icon: mdiFormatBold,
    label: lang.t('Bold', 'editor'),
    command: toggle(marks.strong!),
    // Bold is a mark on the text itself, while lists, headings and quotes are nodes around it,
    // hence `hasMark` here and `isIn` for those.
    isActive: state => hasMark(state, marks.strong!),
  },
  {
    icon: mdiFormatListBulleted,
    label: lang.t('List', 'editor'),
    command: toggleList(nodes.bullet_list!),
    isActive: state => isIn(state, nodes.bullet_list!),
  },
]

/** The buttons behind "More tools". */
export const otherTools = (): Tool[] => [
  {
    icon: mdiFormatListNumbered,
    label: lang.t('Numbered list', 'editor'),
    command: toggleList(nodes.ordered_list!),
    isActive: state => isIn(state, nodes.ordered_list!),
  },
  { icon: mdiFormatIndentIncrease, label: lang.t('Indent', 'editor'), command: indent },
  { icon: mdiFormatIndentDecrease, label: lang.t('Outdent', 'editor'), command: outdent },
  {
    icon: mdiFormatHeader1,
    label: lang.t('Heading', 'editor'),
    command: toggleHeading('h2'),
    // Both heading buttons share one node type, so the `tag` attribute has to tell h2 from h3.
    isActive: state => isIn(state, nodes.heading!, { tag: 'h2' }),
  },
  {
    icon: mdiFormatHeader2,
    label: lang.t('Subheading', 'editor'),
    command: toggleHeading('h3'),
    isActive: state => isIn(state, nodes.heading!, { tag: 'h3' }),
  },
  {
    icon: mdiFormatItalic,
    label: lang.t('Italic', 'editor'),
    command: toggle(marks.em!),
    isActive: state => hasMark(state, marks.em!),
  },
  {
    icon: mdiFormatUnderline,
    label: lang.t('Underline', 'editor'),
    command: toggle(marks.underline!),
    isActive: state => hasMark(state, marks.underline!),
  },
  {
    icon: mdiFormatQuoteClose,
    label: lang.t('Quote', 'editor'),
    command: toggleQuote,
    isActive: state => isIn(state, nodes.quote!),
  },
  { icon: mdiTable, label: lang.t('Table', 'editor'), command: insertTable },
  { icon: mdiTableRowPlusAfter, label: lang.t('Add row', 'editor'), command: addRowAfter },
  { icon: mdiTableColumnPlusAfter, label: lang.t('Add column', 'editor'), command: addColumnAfter },
  { icon: mdiTableRowRemove, label: lang.t('Delete row', 'editor'), command: deleteRow },
  { icon: mdiTableColumnRemove, label: lang.t('Delete column', 'editor'), command: deleteColumn },
  { icon: mdiTableRemove, label: lang.t('Delete table', 'editor'), command: deleteTable },
  { icon: mdiUndo, label: lang.t('Undo', 'editor'), command: undo },
  { icon: mdiRedo, label: lang.t('Redo', 'editor'), command: redo },
]

/** The tools that can be applied at the cursor. */
export const applicableTools = (tools: Tool[], state: EditorState) => tools.filter(tool => tool.command(state))
