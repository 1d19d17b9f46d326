/*
 * Registers three routes: one writes the answers of checklists into a csv or xlsx table, the other
 * two count how completely checklists were answered and return that as JSON or as a PDF. Each
 * finds its days through findChecklistDays and takes them piece by piece, so the answers of one
 * piece are read at a time. Table rows are passed on while the reading continues, whereas the
 * statistic collects all its days before it groups them. Both statistic routes go through
 * statisticOf, so for the same wishes the JSON and the PDF carry the same figures.
 */
import type {
  ChecklistExportRequest,
  CompletionPdfRequest,
  CompletionStatisticAnswer,
  CompletionStatisticRequest,
} from '../../../api/checklistStatistic.ts'
import { groupings } from '../../../api/checklistStatistic.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { readChecklist, readQuests, type StoredChecklist } from '../../checklists/checklists.ts'
import { problemsIn, responsesOfAll } from '../../checklists/responses.ts'
import { sessionOf } from '../../core/access.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import { localTime } from '../../core/localTime.ts'
import { namesOf } from '../../core/names.ts'
import { timezoneOf } from '../../core/people.ts'
import { Refusal } from '../../core/refusal.ts'
import { record, text } from '../../core/schemas.ts'
import type { Cell } from '../../core/spreadsheet.ts'
import { textsFor } from '../../core/texts.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../../entries/pdfPage.ts'
import { loadProgress } from '../reading/loadAll.ts'
import { checklistMeta } from '../reading/record.ts'
import { placeOfDay, recipientsOf, workOf, type DayRow } from '../reading/rows.ts'
import { answerHeads, answerTable } from './answerTable.ts'
import { askedDays, askedDaysInOne, findChecklistDays } from './checklistDays.ts'
import { completionRows, groupingOf, type AnsweredDay } from './completion.ts'
import { completionPdf } from './completionPdf.ts'
import { questTitle } from './quests.ts'

const boolean = { type: 'boolean' }
const groupBy = { enum: ['auto', ...groupings] }
/** More than this no program opens with pleasure. */
const mostRows = 200_000
/**
 * The longest list summaryOf returns; rarer problems beyond it are dropped.
 */
const mostProblems = 20

/** What people answered in checklists, as a table and as a statistic. */
export function checklistExports(app: FastifyInstance) {
  const { db } = app

  // One query names the places of a whole piece: the ids travel as a single JSON parameter,
  // however many there are. Days without a location ask for 0, and nodes without a parent are left
  // out, so callers must expect missing names.
  function placeNames(days: DayRow[]): Map<number, string> {
    const rows = db.all<{ ID: number; name: string }>(
      'SELECT ID, name FROM treeNodes WHERE parentID IS NOT NULL AND ID IN (SELECT value FROM json_each(?))',
      JSON.stringify(days.map(day => day.locationID ?? 0)),
    )
    return new Map(rows.map(({ ID, name }) => [ID, name]))
  }

  const exported = record(
    { subject: askedDays.subject },
    { ...askedDays, withRepeats: boolean, allFromTemplate: boolean, format: { enum: ['csv', 'xlsx'] } },
  )
  app.post<{ Body: ChecklistExportRequest }>(
    '/tmExport/checklist',
    { schema: { body: exported } },
    async (request, reply) => {
      const { withRepeats, allFromTemplate, format = 'xlsx' } = request.body
      // The widest wish wins: allFromTemplate beats withRepeats if both are set, and with neither
      // the reach is 'day'.
      const reach = allFromTemplate ? 'template' : withRepeats ? 'series' : 'day'
      const { timezone, pieces } = findChecklistDays(request, request.body, reach)
      const texts = textsFor(db, sessionOf(request).userID)
      const rowsOf = answerTable(texts)
      const checklists = new Map<number, StoredChecklist>()
      // Many days can share a checklist, so each is read once for the request and then taken from
      // the map.
      const checklistOf = ({ checklistID }: DayRow) => {
        if (!checklists.has(checklistID!)) checklists.set(checklistID!, readChecklist(db, checklistID!)!)
        return checklists.get(checklistID!)!
      }

      async function* rows() {
        let count = 0
        for await (const days of pieces()) {
          const answers = responsesOfAll(db, 'task', days.map(placeOfDay))
          const people = [...answers.values()].flat().flatMap(({ userID, activeUserID }) => [userID, activeUserID])
          const names = namesOf(db, { people }, texts, timezone)
          const places = placeNames(days)
          const piece = days.flatMap((day): Cell[][] => {
            // A name "Kitchen" and the extra words "left sink" give "Kitchen, left sink"; a
            // missing part leaves no stray comma.
            const place = [places.get(day.locationID ?? 0), day.locExtra].filter(Boolean).join(', ')
            // Answers are found by task and day id with a space between, such as "12 3". A day
            // without answers is still passed on, with an empty list.
            return rowsOf(checklistOf(day), answers.get(`${day.taskID} ${day.dayID}`) ?? [], { day, place, names })
          })
          count += piece.length
          // The count already includes this piece, so the limit is tested before its rows are
          // passed on: 200,000 are accepted, 200,001 refused. The client has received nothing by
          // then, as the reply waits for makeAside.
          if (count > mostRows) throw new Refusal(400, 'This is too much at once. Please choose a shorter time.')
          yield piece
        }
      }
      const form = { format, locale: texts.locale, columns: answerHeads(texts), asAnswer: true }
      const answer = await makeAside('makeSheet', form, rows())
      return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(answer)
    },
  )

  function countAnswers(days: DayRow[], timezone: string): AnsweredDay[] {
    // Progress and recipients are loaded for the whole piece first, then the recipients are
    // grouped by event, because workOf takes those of a single day's event.
    const loaded = loadProgress(db, days)
    const recipients = Map.groupBy(
      recipientsOf(
        db,
        days.map(day => day.eventID),
      ),
      one => one.eventID,
    )
    return days.map(day => {
      const work = workOf(day, recipients.get(day.eventID) ?? [])
      const {
        questCount,
        done,
        skipped,
        problem,
        process = 0,
        recipients: answering,
      } = checklistMeta(loaded, day, work)
      // With the finish type "all", each recipient has to answer every item: 5 items and 3
      // recipients make 15. Otherwise the items count once. The date is the local day of the
      // deadline, or of the creation if there is no deadline.
      return {
        taskID: day.taskID,
        dayID: day.dayID,
        date: localTime(day.deadline || day.createTime, timezone).day,
        questCount: questCount * (work.finishType === 'all' ? answering : 1),
        states: { done, skipped, problem, process },
      }
    })
  }

  /** The items that were a problem most often. A changed checklist has new items: those of the same words are one. */
  function summaryOf(problems: Map<number, number>): CompletionStatisticAnswer['errorSummary'] {
    const counts = new Map<string, number>()
    for (const quest of readQuests(db, [...problems.keys()])) {
      const title = questTitle(quest)
      // Two items with the title "Fridge clean" and 3 and 2 problems become one entry with 5.
      counts.set(title, (counts.get(title) ?? 0) + problems.get(quest.ID)!)
    }
    // Sorting must come before the cut, or frequent problems could be lost.
    return [...counts]
      .map(([quest, count]) => ({ quest, count }))
      .sort((a, b) => b.count - a.count)
      .slice(0, mostProblems)
  }

  // Also returns the day that was asked for, since the PDF falls back to its title.
  async function statisticOf(request: FastifyRequest, asked: CompletionStatisticRequest) {
    const { day, timezone, pieces } = findChecklistDays(request, asked, 'series')
    const answered: AnsweredDay[] = []
    const problems = new Map<number, number>()
    for await (const days of pieces()) {
      answered.push(...countAnswers(days, timezone))
      for (const { questID, count } of problemsIn(db, 'task', days.map(placeOfDay))) {
        // The same item can turn up in several pieces, so counts are added and not overwritten.
        problems.set(questID, (problems.get(questID) ?? 0) + count)
      }
    }
    // "auto" takes the grouping from the way the entry repeats. The answer names the grouping that
    // was used, as completionPdf needs it to label the rows.
    const repeatType = asked.groupBy === 'auto' ? groupingOf(day.repeatType) : asked.groupBy
    // Runs after the last piece, because days of one group may lie in different pieces.
    const statistics = completionRows(answered, repeatType)
    const answer: CompletionStatisticAnswer = {
      success: true,
      statistics,
      errorSummary: summaryOf(problems),
      repeatType,
    }
    return { day, answer }
  }

  app.post<{ Body: CompletionStatisticRequest }>(
    '/tmExport/checklistCompletionStatistic',
    { schema: { body: record({ subject: askedDays.subject, groupBy }, askedDays) } },
    async request => (await statisticOf(request, request.body)).answer,
  )

  const filters = record(
    { groupBy },
    {
      ...askedDaysInOne,
      countSkippedAsDone: boolean,
      countProblemAsDone: boolean,
      errorSummary: boolean,
      itemTitle: text(1000),
    },
  )
  app.post<{ Body: CompletionPdfRequest }>(
    '/tmExport/checklistCompletionStatistic/pdf',
    { schema: { body: record({ pdfOption, filters }, edges) } },
    async (request, reply) => {
      const { filters } = request.body
      // In this request the fields that name the entry lie flat among the filters, so the same
      // object also serves as the subject.
      const { day, answer } = await statisticOf(request, { ...filters, subject: filters })
      const { userID } = sessionOf(request)
      const texts = textsFor(db, userID)
      const title = filters.itemTitle || day.title
      // These names use the timezone of the person asking, while the days were counted in the one
      // findChecklistDays returned.
      const page = pageOf(request.body, title, namesOf(db, {}, texts, timezoneOf(db, userID)))
      return sendPdf(
        reply,
        title,
        await makeAside('makePdf', page, inPieces(completionPdf(title, answer, filters, texts), 1)),
      )
    },
  )
}
