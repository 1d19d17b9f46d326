import { lang } from '@/i18n/lang.ts'
import { moduleName } from '@/ui/frame/sideMenu.ts'
import type { AnalyticsTool } from '@api/analytics/statistics.ts'
import { figures } from '../openFigures.ts'

/** Something whose figures can be seen. */
export interface FigureTool {
  key: AnalyticsTool
  /** What stands for it in an address: the type of its entries. */
  type: string
  name: string
}

const modules = { tasks2: 'tasks', repairTool: 'repair', guestRequest: 'guest', housekeeping: 'housekeeping' } as const
const isModule = (key: string): key is keyof typeof modules => Object.hasOwn(modules, key)

export function figureTool(key: AnalyticsTool): FigureTool {
  if (isModule(key)) return { key, type: modules[key], name: moduleName(key) }
  if (key === 'member') return { key, type: key, name: lang.t('Users', 'statistics') }
  const tool = figures.ownTool(key)
  return { key, type: tool?.v2_tasks_type ?? key, name: tool?.name ?? key }
}

/** Who works here is told as of now. */
export const hasDays = ({ key }: FigureTool) => key !== 'member'
