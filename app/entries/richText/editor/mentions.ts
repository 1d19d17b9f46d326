import { safeColor, readableTextColor } from '@/core/colors.ts'
import { TextSelection, type Command, type EditorState } from 'prosemirror-state'
import type { Mentionable } from './field.ts'
import { schema } from './schema.ts'

const maxNameLength = 40

export interface MentionText {
  /** The text after "@". */
  text: string
  from: number
}

/**
 * Returns the mention that is being typed at the cursor. It may contain spaces, and ends with a comma, a colon, or the
 * non-breaking space after a completed mention. An "@" within a word belongs to an e-mail address.
 */
export function mentionText({ selection }: EditorState): MentionText | undefined {
  if (!(selection instanceof TextSelection) || !selection.$cursor) return undefined
  const { parent, parentOffset, pos } = selection.$cursor
  const before = parent.textBetween(Math.max(0, parentOffset - maxNameLength), parentOffset, undefined, '\n')
  const [, found, text] = /(?:^|\W)(@([^@,:\n\u00a0]*))$/.exec(before) ?? []
  if (found === undefined) return undefined
  const isFinished = parent.nodeAt(parentOffset - found.length)?.marks.some(({ type }) => type === schema.marks.link)
  return isFinished ? undefined : { text: text!.trim(), from: pos - found.length }
}

function linkTo({ ID, meta }: Mentionable): Record<string, string> {
  if (!meta) return { href: `/user/show/${ID}` }
  const color = safeColor(meta.color)
  const style = color && `background-color: ${color}; color: ${readableTextColor(color)}`
  return { href: `#!/user?groupID=${ID}`, class: 'group', ...(style && { style }) }
}

/** Returns an editor command that replaces the typed "@…" with a mention. */
export const insertMention =
  (who: Mentionable): Command =>
  (state, dispatch) => {
    const { from = state.selection.from } = mentionText(state) ?? {}
    const link = schema.marks.link!.create({ tag: 'a', attributes: linkTo(who) })
    const inlineNodes = [schema.text(`@${who.name}`, [link]), schema.text('\u00a0')]
    dispatch?.(state.tr.replaceWith(from, state.selection.to, inlineNodes).scrollIntoView())
    return true
  }
