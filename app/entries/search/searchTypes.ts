import type { ModuleKey } from '@/core/environment.ts'
import { currentGlobals } from '@/core/quorlGlobals.ts'
import { quorls } from '@/core/quorls.ts'
import { ucfirst } from '@/core/text.ts'
import { user } from '@/core/user.ts'
import { lang } from '@/i18n/lang.ts'

export interface SearchType {
  searchType: string
  title: string
}

const types: { module: ModuleKey; searchType: string; title: () => string }[] = [
  {
    module: 'handovers',
    searchType: '1',
    title: () => currentGlobals.value?.wording?.handovers || lang.t('Handovers', 'search'),
  },
  { module: 'news', searchType: '3', title: () => lang.t('News', 'search') },
  { module: 'ideas', searchType: '2', title: () => lang.t('Ideas', 'search') },
  {
    module: 'handbook',
    searchType: '4',
    title: () => currentGlobals.value?.wording?.handbook || lang.t('Handbook', 'search'),
  },
  { module: 'tasks2', searchType: '9', title: () => lang.t('Tasks', 'search') },
  { module: 'calendar2', searchType: '11', title: () => lang.t('Calendar', 'search') },
  { module: 'repairTool', searchType: '10', title: () => lang.t('Repair', 'search') },
  { module: 'guestRequest', searchType: '12', title: () => lang.t('Guest requests', 'search') },
]

/** What the search can be narrowed to: the person's modules, the tools of her quorl, and always the people. */
export function searchTypes(): SearchType[] {
  const modules = user.getModules()
  const tools = Object.values(quorls.getTmTools(currentGlobals.value?.ID) ?? {})
  return [
    ...types
      .filter(({ module }) => modules.includes(module))
      .map(({ searchType, title }) => ({
        searchType,
        title: ucfirst(title()),
      })),
    ...tools.map(tool => ({
      searchType: tool.v2_tasks_type === 'TOOL1' ? '14' : String(tool.searchType ?? tool.v2_tasks_type),
      title: tool.name,
    })),
    { searchType: '5', title: ucfirst(currentGlobals.value?.wording?.members || lang.t('Members', 'search')) },
  ]
}
