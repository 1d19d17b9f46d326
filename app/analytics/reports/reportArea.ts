import { quorls } from '@/core/house/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { mayReport } from '@/entries/reports/reportOffer.ts'
import { moduleName } from '@/ui/frame/sideMenu.ts'
import type { Id } from '@api/common.ts'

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

export interface OpenReportArea extends ReportArea {
  /** Where she may have them made. */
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

/** Nothing for whoever may have them made in none of her hotels. */
export function reportArea(type: string): OpenReportArea | undefined {
  const area = areas[type]?.() ?? toolArea(type)
  if (!area) return undefined
  const isOffered = (ID: Id) => [area.product, 'reports'].every(product => membership.hasProduct(product, ID))
  const quorlIDs = membership
    .getSortedQuorls()
    .flatMap(({ ID }) => (isOffered(ID) && mayReport(area.module, ID) ? ID : []))
  return quorlIDs.length ? { ...area, quorlIDs } : undefined
}
