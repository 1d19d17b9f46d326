import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { areaInfo, areas, searchNumberOf, type SearchArea } from '@api/org/entryTypes.ts'

/** The labels of the types, in the order of the filter. */
const names: Record<SearchArea, () => string> = {
  handover: () => currentGlobals.value?.wording?.handovers || lang.t('Handovers', 'search'),
  news: () => lang.t('News', 'search'),
  idea: () => lang.t('Ideas', 'search'),
  article: () => currentGlobals.value?.wording?.handbook || lang.t('Handbook', 'search'),
  task: () => lang.t('Tasks', 'search'),
  calendar: () => lang.t('Calendar', 'search'),
  repair: () => lang.t('Repair', 'search'),
  guest: () => lang.t('Guest requests', 'search'),
  user: () => currentGlobals.value?.wording?.members || lang.t('Members', 'search'),
}
const optionOf = (area: SearchArea) => ({ value: String(areas[area].search), label: ucfirst(names[area]()) })

/** Options of the type filter: the user's modules, the custom tools of their hotels, and colleagues. */
export function searchTypes() {
  const modules: (string | undefined)[] = membership.getModules()
  const readableAreas = (Object.keys(names) as SearchArea[]).filter(area => modules.includes(areaInfo(area).module))
  const tools = Object.values(quorls.getTmTools() ?? {})
  const usableTools = tools.filter(tool => membership.hasProduct(tool.productName))

  const options = readableAreas.map(optionOf)
  for (const tool of usableTools) options.push({ value: searchNumberOf(tool), label: tool.name })
  const seesColleagues = !membership.isLockedOut(areas.user.lock)
  if (seesColleagues) options.push(optionOf('user'))
  return options
}
