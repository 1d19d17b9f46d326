import type { AnnouncementBackground } from '../../../api/entries/announcements.ts'
import type { Texts } from '../../core/texts.ts'

const categories = {
  team: ['team', 'together'],
  hotel: ['evening', 'sea'],
  party: ['party', 'lights'],
  training: ['safety', 'learning'],
}
type Category = keyof typeof categories

export const backgroundUrl = (key: string) => `img/backgrounds/${key}.svg`

export const isBackground = (key: string) => Object.values(categories).flat().includes(key)

const nameOf = (category: Category, { t }: Texts): string => {
  const names: Record<Category, () => string> = {
    team: () => t('Team', 'home'),
    hotel: () => t('Hotel', 'home'),
    party: () => t('Celebration', 'home'),
    training: () => t('Safety and training', 'home'),
  }
  return names[category]()
}

/** Returns the background pictures for announcements that come with the app. */
export const backgrounds = (texts: Texts): AnnouncementBackground[] =>
  (Object.entries(categories) as [Category, string[]][]).flatMap(([category, keys]) =>
    keys.map(key => ({ key, url: backgroundUrl(key), category, category_translation: nameOf(category, texts) })),
  )
