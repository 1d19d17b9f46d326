import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import type { Texts } from '../../core/texts.ts'

/** Returns the name of a built-in module. Custom tools have their own names. */
export function builtInName(tool: AnalyticsTool, { t }: Texts): string | undefined {
  const names = new Map<AnalyticsTool, string>([
    ['tasks2', t('Tasks', 'tasks')],
    ['repairTool', t('Repairs', 'repairs')],
    ['guestRequest', t('Guest requests', 'guestRequests')],
    ['housekeeping', t('Housekeeping', 'housekeeping')],
    ['member', t('Users', 'statistics')],
  ])
  return names.get(tool)
}
