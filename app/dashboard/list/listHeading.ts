import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterParams } from '@/ui/list/filterFields.ts'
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

/**
 * Returns the default heading of a module, in the user's language. It depends on the kind of list for which the module
 * was created, such as "newest".
 */
export function listHeading({ type, titleType }: DashboardListConfig): string {
  const heading = headings[`${type}/${titleType}`]
  if (heading) return heading()
  const tool = toolOf(type)
  const placeholders = { '%type': tool?.titleListing ?? tool?.name ?? '' }
  if (tool && titleType === 'newest') return lang.t('Newest %type', 'dashboard', placeholders)
  if (tool && titleType === 'recent') return lang.t('Recently completed %type', 'dashboard', placeholders)
  return boardList(type)?.title ?? ''
}

type TitleType = NonNullable<DashboardListConfig['titleType']>

/** Options of a list, by type of its heading. If one of them changes, the heading is no longer true. */
const relevantOptions: Record<TitleType, string[]> = {
  newest: ['sort'],
  recent: ['sort', 'state'],
  todays: ['range'],
  overdue: ['range', 'rangeTo', 'state'],
}

/** Whether a heading is still true after the options were changed. */
export const isStillTrue = (titleType: TitleType, initialTexts: FilterParams, texts: FilterParams): boolean =>
  relevantOptions[titleType].every(name => texts[name] === initialTexts[name])
