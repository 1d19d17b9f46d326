import { lang } from '@/i18n/lang.ts'
import type { Mark, Tone } from '@/ui/marks.ts'
import { ideaColors, type IdeaColor } from '@api/posts.ts'

const tones: Record<IdeaColor, Tone> = { yellow: 'soon', blue: 'progress', orange: 'open', red: 'late', green: 'done' }

const texts: Record<IdeaColor, () => string> = {
  yellow: () => lang.t('In progress', 'ideas'),
  blue: () => lang.t('Implementation', 'ideas'),
  orange: () => lang.t('For later', 'ideas'),
  red: () => lang.t('Discarded', 'ideas'),
  green: () => lang.t('Accomplished', 'ideas'),
}

export const ideaMark = (color: IdeaColor = 'yellow'): Mark => ({ text: texts[color](), tone: tones[color] })

export const ideaStates = () => ideaColors.map(value => ({ value, label: texts[value]() }))
