import { lang } from '@/i18n/lang.ts'
import type { Badge, Tone } from '@/ui/badges.ts'
import { type IdeaColor, ideaColors, ideaStateText } from '@api/posts/ideas.ts'

const tones: Record<IdeaColor, Tone> = { yellow: 'soon', blue: 'progress', orange: 'open', red: 'late', green: 'done' }

export const ideaBadge = (color: IdeaColor = 'yellow'): Badge => ({
  text: ideaStateText(color, lang),
  tone: tones[color],
})

export const ideaStates = () => ideaColors.map(value => ({ value, label: ideaStateText(value, lang) }))
