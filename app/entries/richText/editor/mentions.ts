import { safeColor, readableTextColor } from '@/core/colors.ts'
import { TextSelection, type Command, type EditorState } from 'prosemirror-state'
import type { Mentionable } from './field.ts'
import { schema } from './schema.ts'

const longestName = 40

export interface MentionText {
  /** What stands behind the "@". */
  text: string
  from: number
}

/**
 * A blank doesn't end a name; a comma, a colon or the blank that follows a finished mention does. Within a word, "@" belongs
 * to an e-mail address.
 */
export function mentionText({ selection }: EditorState): MentionText | undefined {
  if (!(selection instanceof TextSelection) || !selection.$cursor) return undefined
  const { parent, parentOffset, pos } = selection.$cursor
  const before = parent.textBetween(Math.max(0, parentOffset - longestName), parentOffset, undefined, '\n')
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

/** Puts a mention in the place of what was typed for it. */
export const insertMention =
  (who: Mentionable): Command =>
  (state, dispatch) => {
    const { from = state.selection.from } = mentionText(state) ?? {}
    const link = schema.marks.link!.create({ tag: 'a', attributes: linkTo(who) })
    const words = [schema.text(`@${who.name}`, [link]), schema.text('\u00a0')]
    dispatch?.(state.tr.replaceWith(from, state.selection.to, words).scrollIntoView())
    return true
  }
