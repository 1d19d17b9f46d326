import { quorls } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { canScheduleReports } from '@/entries/reports/reportOffer.ts'
import { moduleName } from '@/ui/layout/sideMenu.ts'
import type { Id } from '@api/common.ts'

/** A module or custom tool whose reports can be scheduled. */
export interface ReportArea {
  name: string
  /** The type of new reports. */
  reportType: string
  /** Value of the filter that lists all scheduled reports of this area. */
  listed: string
  /** The product that a hotel needs for these reports. */
  product: string
  /** The module in which the user needs the permission "report". */
  module: string
}

export interface OpenReportArea extends ReportArea {
  /** The hotels in which the user may schedule such reports. */
  quorlIDs: Id[]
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
  const tool = quorls.getTmToolByKey(key)
  if (!tool) return undefined
  const { name, productName: product, accessedType: module = '' } = tool
  return { name, reportType: `${key}Export`, listed: key, product, module }
}

/** Returns the area, with the hotels in which the user may schedule its reports. Undefined if there are none. */
export function reportArea(type: string): OpenReportArea | undefined {
  const area = areas[type]?.() ?? toolArea(type)
  if (!area) return undefined
  const { product, module } = area
  const hasReports = (ID: Id) => membership.hasProduct(product, ID) && membership.hasProduct('reports', ID)
  const quorlIDs = membership
    .getSortedQuorls()
    .map(({ ID }) => ID)
    .filter(ID => hasReports(ID) && canScheduleReports(module, ID))
  return quorlIDs.length ? { ...area, quorlIDs } : undefined
}
