import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import type { Texts } from '../../core/texts.ts'

/** What people call something that every hotel can have; tools of a hotel's own have names of their own. */
export function houseTool(tool: AnalyticsTool, { t }: Texts): string | undefined {
  const names = new Map<AnalyticsTool, string>([
    ['tasks2', t('Tasks', 'tasks')],
    ['repairTool', t('Repairs', 'repairs')],
    ['guestRequest', t('Guest requests', 'guestRequests')],
    ['housekeeping', t('Housekeeping', 'housekeeping')],
    ['member', t('Users', 'statistics')],
  ])
  return names.get(tool)
}
