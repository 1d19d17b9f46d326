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

/** Returns the attributes of the link to a mentioned user or group. Groups are shown in their colour. */
function linkTo({ ID, meta }: Mentionable): Record<string, string> {
  const isGroup = meta !== undefined
  if (!isGroup) return { href: `/user/show/${ID}` }
  const groupLink = { href: `#!/user?groupID=${ID}`, class: 'group' }
  const color = safeColor(meta.color)
  if (!color) return groupLink
  return { ...groupLink, style: `background-color: ${color}; color: ${readableTextColor(color)}` }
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
