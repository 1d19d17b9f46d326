import { quorls } from '@/core/org/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { moduleName } from '@/ui/layout/sideMenu.ts'
import { groupBy } from '@api/groupBy.ts'
import type { ReportRun, ReportTypeInfo } from '@api/entries/reports.ts'

const names = new Map([
  // For report types of deleted tools.
  ['', () => lang.t('Reports', 'header')],
  ['engineering', () => lang.t('Engineering', 'report')],
  ['guest', () => moduleName('guestRequest')],
  ['housekeeping', () => moduleName('housekeeping')],
  ['task', () => moduleName('tasks2')],
  ['idea', () => moduleName('ideas')],
  // The module "analytics" only has reports about users. Reports on other metrics are grouped by their module.
  ['analytics', () => lang.t('Users', 'statistics')],
])

function nameOf(group: string): string {
  const tool = quorls.getTmToolByKey(group)
  return names.get(group)?.() ?? (tool ? tool.name : group)
}

export interface ReportGroup {
  name: string
  label: string
  runs: ReportRun[]
}

/** Groups report documents by topic. Engineering comes first, the other topics are sorted by name. */
export function groupByTopic(runs: ReportRun[], types: Record<string, ReportTypeInfo>): ReportGroup[] {
  const runsByTopic = groupBy(runs, ({ reportType }) => types[reportType]?.moduleGroup ?? '')
  const groups = [...runsByTopic].map(([name, runsOfTopic]) => ({ name, label: nameOf(name), runs: runsOfTopic }))
  const isEngineering = ({ name }: ReportGroup) => name === 'engineering'
  return groups.toSorted(
    (a, b) => Number(isEngineering(b)) - Number(isEngineering(a)) || lang.compare(a.label, b.label),
  )
}
