import type {
  CompletionPdfRequest,
  CompletionStatisticAnswer,
  CompletionStatisticRequest,
} from '../../../api/tasks/checklistStatistic.ts'
import { groupings } from '../../../api/tasks/checklistStatistic.ts'
import type { FastifyInstance } from 'fastify'
import { readChecklist, readQuests } from '../../checklists/checklists.ts'
import { problemsIn } from '../../checklists/responses.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import type { RequestContext } from '../../core/org/access.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { localTime } from '../../core/time/localTime.ts'
import type { PdfReport } from '../../entries/reports/report.ts'
import { loadProgress } from '../reading/loadAll.ts'
import { checklistMeta } from '../reading/record.ts'
import { taskRef, recipientsOf, taskProgress, type OccurrenceRow } from '../rows.ts'
import { occurrencesSchema, flatOccurrenceFields, findChecklistDays, mayReadSubject } from './checklistDays.ts'
import { completionRows, groupingOf, type AnsweredDay } from './completion.ts'
import { completionParts } from './completionParts.ts'
import { questTitles } from '../reading/quests.ts'

const boolean = { type: 'boolean' }
const groupBy = { enum: ['auto', ...groupings] }
const maxProblems = 20

/** Counts the answers in the checklist of each occurrence. */
function countAnswers(db: Database, occurrences: OccurrenceRow[], timezone: string): AnsweredDay[] {
  const loaded = loadProgress(db, occurrences)
  const eventIDs = occurrences.map(occurrence => occurrence.eventID)
  const recipientsByEvent = Map.groupBy(recipientsOf(db, eventIDs), recipient => recipient.eventID)
  return occurrences.map(occurrence => {
    const progress = taskProgress(occurrence, recipientsByEvent.get(occurrence.eventID) ?? [])
    const { questCount, recipients, done, skipped, problem, process } = checklistMeta(loaded, occurrence, progress)
    const checklistCount = progress.finishType === 'all' ? recipients : 1
    return {
      taskID: occurrence.taskID,
      dayID: occurrence.dayID,
      date: localTime(occurrence.deadline || occurrence.createTime, timezone).day,
      questCount: questCount * checklistCount,
      states: { done, skipped, problem, process },
    }
  })
}

/**
 * Returns the items with the most problems. Items with the same title count as one, since an edited checklist has new
 * items.
 */
function summaryOf(db: Database, problemCounts: Map<number, number>): CompletionStatisticAnswer['errorSummary'] {
  const quests = readQuests(db, [...problemCounts.keys()])
  const checklistIDs = new Set(quests.map(quest => Number(quest.checklistID)))
  const countsByTitle = new Map<string, number>()
  for (const checklistID of checklistIDs) {
    for (const [{ ID }, title] of questTitles(readChecklist(db, checklistID)!.quests)) {
      const count = problemCounts.get(ID)
      if (count) countsByTitle.set(title, (countsByTitle.get(title) ?? 0) + count)
    }
  }
  return [...countsByTitle]
    .map(([quest, count]) => ({ quest, count }))
    .sort((a, b) => b.count - a.count)
    .slice(0, maxProblems)
}

async function loadStatistic(context: RequestContext, request: CompletionStatisticRequest) {
  const { db } = context.server
  const { occurrence, timezone, batches } = findChecklistDays(context, request, 'series')
  const answered: AnsweredDay[] = []
  const problems = new Map<number, number>()
  for await (const occurrences of batches()) {
    answered.push(...countAnswers(db, occurrences, timezone))
    for (const { questID, count } of problemsIn(db, 'task', occurrences.map(taskRef))) {
      problems.set(questID, (problems.get(questID) ?? 0) + count)
    }
  }
  const repeatType = request.groupBy === 'auto' ? groupingOf(occurrence.repeatType) : request.groupBy
  const statistics = completionRows(answered, repeatType)
  const answer: CompletionStatisticAnswer = {
    success: true,
    statistics,
    errorSummary: summaryOf(db, problems),
    repeatType,
  }
  return { occurrence, answer }
}

/** Exports as a PDF how completely the checklists of a series were answered. */
export const completionPdf: PdfReport<Pick<CompletionPdfRequest, 'filters'>> = {
  type: 'checklistCompletionStatisticsPDF',
  caption: ({ t }) => t('How complete the checklists were', 'tasks'),
  group: 'task',
  rightModule: 'tasks',
  parameterSchema: objectSchema({
    filters: objectSchema(
      { groupBy },
      {
        ...flatOccurrenceFields,
        countSkippedAsDone: boolean,
        countProblemAsDone: boolean,
        errorSummary: boolean,
        itemTitle: stringSchema(1000),
      },
    ),
  }),
  scheduledParameters: ({ filters }, { fromDate, toDate }) => ({
    filters: { ...filters, minDate: fromDate, maxDate: toDate },
  }),
  coveredPeriod: 'any',
  isReadable: (request, { filters }) => mayReadSubject(request, filters),
  async content(reader, { filters }) {
    const { occurrence, answer } = await loadStatistic(reader, { ...filters, subject: filters })
    const title = filters.itemTitle || occurrence.title
    return { title, parts: inBatches(completionParts(title, answer, filters, reader.texts), 1) }
  },
}

/** Route that returns the completion of checklists to the app, with the same data as the PDF. */
export function completionStatisticRoutes(app: FastifyInstance) {
  app.post(
    '/tmExport/checklistCompletionStatistic',
    {
      schema: {
        body: objectSchema<CompletionStatisticRequest>(
          { subject: occurrencesSchema.subject, groupBy },
          occurrencesSchema,
        ),
      },
    },
    async request => (await loadStatistic(request, request.body)).answer,
  )
}
