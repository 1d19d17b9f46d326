import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { lang } from '@/i18n/lang.ts'
import type { Texts } from '@/ui/list/filterFields.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'
import { boardList, toolOf } from './boardLists.ts'

const headings: Record<string, () => string> = {
  'handover/newest': () =>
    lang.t('Newest %handovers', 'dashboard', {
      '%handovers': currentGlobals.value?.wording?.handovers || lang.t('handovers', 'dashboard'),
    }),
  'news/newest': () => lang.t('Newest news', 'dashboard'),
  'idea/newest': () => lang.t('Newest ideas', 'dashboard'),
  'tasks/todays': () => lang.t('Todays tasks', 'dashboard'),
  'tasks/overdue': () => lang.t('Overdue tasks', 'dashboard'),
  'guest/newest': () => lang.t('Newest guest requests', 'dashboard'),
  'guest/recent': () => lang.t('Recently completed guest requests', 'dashboard'),
  'repair/newest': () => lang.t('Newest repair orders', 'dashboard'),
  'repair/recent': () => lang.t('Recently completed repairs', 'dashboard'),
}

/** A heading by what the module was made for. It follows the language. */
export function listHeading({ type, titleType }: DashboardListConfig): string {
  const known = headings[`${type}/${titleType}`]
  if (known) return known()
  const tool = toolOf(type)
  const words = { '%type': tool?.titleListing ?? tool?.name ?? '' }
  if (tool && titleType === 'newest') return lang.t('Newest %type', 'dashboard', words)
  if (tool && titleType === 'recent') return lang.t('Recently completed %type', 'dashboard', words)
  return boardList(type)?.title ?? ''
}

type TitleType = NonNullable<DashboardListConfig['titleType']>

/** The options on whose former choice each heading rests. */
const grounds: Record<TitleType, string[]> = {
  newest: ['sort'],
  recent: ['sort', 'state'],
  todays: ['range'],
  overdue: ['range', 'rangeTo', 'state'],
}

/** Whether a heading is still true of other options. */
export const stillHolds = (titleType: TitleType, former: Texts, texts: Texts): boolean =>
  grounds[titleType].every(name => texts[name] === former[name])
