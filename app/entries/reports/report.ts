import { ajax } from '@/core/requests/ajax.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { ArticleAnswer } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'
import type { ReportMeta, ReportSchedule, ReportTypeInfo } from '@api/entries/reports.ts'
import { readTrees } from './filterFields.ts'
import { reportApi } from './reportApi.ts'
import type { ChosenArticle, Offered } from './scheduleForm.ts'

/** What shall come by itself, or the number of what already does. */
export interface ReportRequest {
  reportName?: string
  reportType?: string
  /** The running hotel without it. */
  quorlID?: Id
  timezone?: string
  /** All that a request for the same file holds. */
  meta?: ReportMeta
  reportID?: Id
}

/** All that the dialog has to know. */
export interface OpenedSchedule {
  request: ReportRequest
  types: Record<string, ReportTypeInfo>
  offered: Offered
  former?: ReportSchedule
  article?: ChosenArticle
}

async function articleOf({ outputObjectID: ID }: ReportSchedule): Promise<ChosenArticle | undefined> {
  if (!ID) return undefined
  // One that she can't read any more can still be replaced.
  const answer = await ajax(`article.json/${ID}`)
    .get<ArticleAnswer>()
    .catch(() => undefined)
  return { ID, name: answer?.article.curentVersion.title ?? String(ID) }
}

async function readOffered({ reportType, quorlID, meta }: Partial<ReportSchedule>): Promise<Offered> {
  const offered = await reportApi.reportFiltersList(reportType!, quorlID, meta)
  await readTrees(offered.reportFilters)
  return offered
}

async function readFacts(request: ReportRequest): Promise<Omit<OpenedSchedule, 'request'>> {
  const { reportID } = request
  const types = reportApi.reportTypesList()
  const former = reportID ? (await reportApi.reportSchedulerDetail(reportID)).reportScheduler : undefined
  const [{ reportTypesList }, offered, article] = await Promise.all([
    types,
    readOffered(former ?? request),
    former && articleOf(former),
  ])
  return { types: reportTypesList, offered, former, article }
}

/** Reports that come by themselves. */
export const report = {
  /** Says when a report is made, and for whom. The handle's result is what was saved. */
  open({ reportType = 'assetExport', ...others }: ReportRequest) {
    const request = { reportType, ...others }
    const opened: OpenedSchedule = { request, types: {}, offered: { reportFilters: {} } }
    return openDialog(
      async () => {
        try {
          Object.assign(opened, await readFacts(request))
        } catch (failure) {
          // Without them, saving would take away what was chosen before.
          void errorHandler.errorMessage(failure)
          throw failure
        }
        return import('./ManageReportingCtrl.vue')
      },
      { opened },
    )
  },
}
