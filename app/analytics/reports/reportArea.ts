import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { membership } from '@/core/house/membership.ts'
import { mayReport } from '@/entries/reports/reportOffer.ts'
import { hasReports } from '@/entries/reports/reportsMenu.ts'
import { moduleName } from '@/ui/frame/sideMenu.ts'

/** Repairs, guest requests or a tool, as reports know them. */
export interface ReportArea {
  name: string
  /** The type of a new one. */
  reportType: string
  /** By which lists name all of its types. */
  listed: string
  /** By which a hotel has it. */
  product: string
  /** Whose right "report" opens them. */
  module: string
}

const areas: Record<string, () => ReportArea> = {
  repair: () => ({
    name: moduleName('repairTool'),
    reportType: 'repairToolExport',
    listed: 'repairTool',
    product: 'repairTool',
    module: 'repair',
  }),
  guest: () => ({
    name: moduleName('guestRequest'),
    reportType: 'guestRequestExport',
    listed: 'guestRequests',
    product: 'guestRequest',
    module: 'guest',
  }),
}

function toolArea(key: string): ReportArea | undefined {
  const tool = quorls.getTmToolByKey(key, currentGlobals.value?.ID)
  if (!tool) return undefined
  const { name, productName: product, accessedType: module = '' } = tool
  return { name, reportType: `${key}Export`, listed: key, product, module }
}

/** Nothing where the running hotel lacks it or has no reports, or she may not have them made. */
export function reportArea(type: string): ReportArea | undefined {
  const area = areas[type]?.() ?? toolArea(type)
  const isOffered = area && membership.hasProduct(area.product, currentGlobals.value?.ID) && hasReports()
  return isOffered && mayReport(area.module) ? area : undefined
}
