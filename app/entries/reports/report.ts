import { ajax } from '@/core/requests/ajax.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { ArticleAnswer } from '@api/articles.ts'
import type { Id } from '@api/common.ts'
import type { ReportMeta, ReportSchedule, ReportTypeInfo } from '@api/reports.ts'
import { reportApi } from './reportApi.ts'
import type { ChosenArticle } from './scheduleForm.ts'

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

async function readFacts({ reportID }: ReportRequest): Promise<Omit<OpenedSchedule, 'request'>> {
  const [{ reportTypesList: types }, answer] = await Promise.all([
    reportApi.reportTypesList(),
    reportID ? reportApi.reportSchedulerDetail(reportID) : undefined,
  ])
  const former = answer?.reportScheduler
  return { types, former, article: former && (await articleOf(former)) }
}

/** Reports that come by themselves. */
export const report = {
  /** Says when a report is made, and for whom. The handle's result is what was saved. */
  open(request: ReportRequest) {
    const opened: OpenedSchedule = { request, types: {} }
    return openDialog(
      async () => {
        Object.assign(opened, await readFacts(request))
        return import('./ManageReportingCtrl.vue')
      },
      { opened },
    )
  },
}
