import { lang } from '@/i18n/lang.ts'
import { moduleName } from '@/ui/layout/sideMenu.ts'
import type { AnalyticsTool } from '@api/analytics/statistics.ts'
import { analyticsAccess } from '../analyticsAccess.ts'

/** A module or custom tool that has metrics. */
export interface MetricsTool {
  key: AnalyticsTool
  /** The type of the tool's entries, used in URLs. */
  type: string
  name: string
}

const typeOfModule = {
  tasks2: 'tasks',
  repairTool: 'repair',
  guestRequest: 'guest',
  housekeeping: 'housekeeping',
} as const
const isModule = (key: string): key is keyof typeof typeOfModule => Object.hasOwn(typeOfModule, key)

export function metricsTool(key: AnalyticsTool): MetricsTool {
  if (isModule(key)) return { key, type: typeOfModule[key], name: moduleName(key) }
  if (key === 'member') return { key, type: key, name: lang.t('Users', 'statistics') }
  const tool = analyticsAccess.ownTool(key)
  return { key, type: tool?.v2_tasks_type ?? key, name: tool?.name ?? key }
}

/** Whether the metrics can be filtered by period. Users and devices are only counted as they are now. */
export const hasPeriod = ({ key }: MetricsTool) => key !== 'member'
