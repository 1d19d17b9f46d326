import { memorized } from '@/core/notifications/memorized.ts'
import { lang } from '@/i18n/lang.ts'
import { getIcon } from '@/ui/icons.ts'
import { selectFilterField } from '@/ui/list/filterFields.ts'
import type { WatchListType } from '@api/entries/activities.ts'
import type { ConfigOf, SettingsOf } from '@api/dashboard/records.ts'
import type { ModuleKind, ModuleOptions } from '../moduleKind.ts'

export const listTypeOf = ({ type }: ConfigOf<'memorized'>): WatchListType =>
  type === 'favored' ? 'favList' : 'watchList'

/** Filters by tag. The selected tag stays an option even if no entry has it any more. */
function options({ config }: SettingsOf<'memorized'>): ModuleOptions<'memorized'> {
  const { filter = '' } = config
  const tags = [...new Set([...memorized.getTagArray(), filter])].filter(Boolean)
  return {
    fields: [
      selectFilterField({
        name: 'filter',
        label: lang.t('Tag', 'dashboard'),
        folded: true,
        options: [{ value: '', label: lang.t('All', 'tasks') }, ...tags.map(value => ({ value, label: value }))],
      }),
    ],
    texts: { filter },
    config: texts => ({ ...config, filter: texts.filter || undefined }),
  }
}

export const bookmarksKind: ModuleKind<'memorized'> = {
  heading: ({ type }) => (type === 'favored' ? lang.t('My bookmarks', 'dashboard') : lang.t('Memorized', 'dashboard')),
  icon: ({ type }) => getIcon(type),
  options,
}
