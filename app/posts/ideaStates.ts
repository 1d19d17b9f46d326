import { lang } from '@/i18n/lang.ts'
import type { Mark, Tone } from '@/ui/marks.ts'
import { type IdeaColor, ideaColors, ideaStateText } from '@api/posts/ideas.ts'

const tones: Record<IdeaColor, Tone> = { yellow: 'soon', blue: 'progress', orange: 'open', red: 'late', green: 'done' }

export const ideaMark = (color: IdeaColor = 'yellow'): Mark => ({
  text: ideaStateText(color, lang),
  tone: tones[color],
})

export const ideaStates = () => ideaColors.map(value => ({ value, label: ideaStateText(value, lang) }))
