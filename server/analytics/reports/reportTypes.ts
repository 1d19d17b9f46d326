import type { ReportMeta, ReportTypesAnswer } from '../../../api/reports.ts'
import type { FastifyInstance } from 'fastify'
import { hasRight } from '../../core/house/rights.ts'
import { sessionOf, type Asker } from '../../core/requests/access.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { textsFor } from '../../core/texts.ts'
import type { Report } from '../../entries/reports/report.ts'
import { askedOn } from './asked.ts'

/** Only files that know their days come by themselves. */
export function reportOf({ reports }: FastifyInstance, type: string): Report {
  const report = reports.get(type)
  if (!report?.onDays) throw new Refusal(400, 'There is no such report')
  return report
}

/** Whether somebody may have reports of this type made in a hotel. */
export function mayReport(asker: Asker, type: string, quorlID: number): boolean {
  const { accessedType = '', accessedBy = 'report' } = asker.server.reports.get(type) ?? {}
  return hasRight(asker.server.db, sessionOf(asker).userID, quorlID, accessedType, accessedBy)
}

/** What a report is made from. */
interface Made {
  createrID: number
  reportType: string
  /** As JSON. */
  meta: string
}

/**
 * Whoever has it made, and those who may have such reports made themselves in all hotels of which it tells. One that is
 * about a single entry is open only to whoever may read that.
 */
export function mayOpenReport(asker: Asker, { createrID, reportType, meta }: Made, quorlIDs: number[]): boolean {
  if (createrID === sessionOf(asker).userID) return true
  if (!quorlIDs.every(ID => mayReport(asker, reportType, ID))) return false
  const report = reportOf(asker.server, reportType)
  return report.isReadable?.(asker, askedOn(report, JSON.parse(meta) as ReportMeta, 0) as never) ?? true
}

/** Lists name the types of an area by one word. */
export function typesOfWord({ reports }: FastifyInstance, word: string): string[] {
  const area = word === 'guestRequests' ? 'guestRequest' : word
  return reports.has(word) ? [word] : [`${area}Export`, `${area}PDF`]
}

export function reportTypes(app: FastifyInstance) {
  app.post('/report/reportTypesList', (request): ReportTypesAnswer => {
    const texts = textsFor(app.db, sessionOf(request).userID)
    const types = [...app.reports.values()].filter(({ onDays }) => onDays)
    return {
      success: true,
      reportTypesList: Object.fromEntries(
        types.map(({ type, caption, group, accessedType, covers = 'some' }) => [
          type,
          { caption: caption(texts), moduleGroup: group, accessedType, covers },
        ]),
      ),
    }
  })
}
