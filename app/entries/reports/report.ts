import { ajax } from '@/core/requests/ajax.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { ArticleAnswer } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'
import type { ReportMeta, ReportSchedule, ReportTypeInfo } from '@api/entries/reports.ts'
import { readTrees } from './filterFields.ts'
import { reportApi } from './reportApi.ts'
import type { ChosenArticle, ReportOptions } from './scheduleForm.ts'

/** A report to be scheduled, or the ID of an existing schedule. */
export interface ReportRequest {
  reportName?: string
  reportType?: string
  /** Default: the current hotel. */
  quorlID?: Id
  timezone?: string
  /** The options of the report, as in a request for its file. */
  meta?: ReportMeta
  reportID?: Id
}

/** The data with which the dialog for scheduling a report opens. */
export interface OpenedSchedule {
  request: ReportRequest
  types: Record<string, ReportTypeInfo>
  offered: ReportOptions
  existing?: ReportSchedule
  article?: ChosenArticle
}

async function articleOf({ outputObjectID: ID }: ReportSchedule): Promise<ChosenArticle | undefined> {
  if (!ID) return undefined
  // If the user can no longer read the article, use its ID as the name, so that it can still be replaced.
  const answer = await ajax(`article.json/${ID}`)
    .get<ArticleAnswer>()
    .catch(() => undefined)
  return { ID, name: answer?.article.curentVersion.title ?? String(ID) }
}

async function loadOffered({ reportType, quorlID, meta }: Partial<ReportSchedule>): Promise<ReportOptions> {
  const offered = await reportApi.reportFiltersList(reportType!, quorlID, meta)
  await readTrees(offered.reportFilters)
  return offered
}

async function loadSchedule(request: ReportRequest): Promise<Omit<OpenedSchedule, 'request'>> {
  const { reportID } = request
  const types = reportApi.reportTypesList()
  const existing = reportID ? (await reportApi.reportSchedulerDetail(reportID)).reportScheduler : undefined
  const [{ reportTypesList }, offered, article] = await Promise.all([
    types,
    loadOffered(existing ?? request),
    existing && articleOf(existing),
  ])
  return { types: reportTypesList, offered, existing, article }
}

export const report = {
  /** Opens the dialog that schedules a report. Its `result` is the saved schedule. */
  open({ reportType = 'assetExport', ...others }: ReportRequest) {
    const request = { reportType, ...others }
    const opened: OpenedSchedule = { request, types: {}, offered: { reportFilters: {} } }
    return openDialog(
      async () => {
        try {
          Object.assign(opened, await loadSchedule(request))
        } catch (failure) {
          // Without these options, saving would drop previously selected ones. So don't open the dialog.
          void errorHandler.errorMessage(failure)
          throw failure
        }
        return import('./ManageReportingCtrl.vue')
      },
      { opened },
    )
  },
}
