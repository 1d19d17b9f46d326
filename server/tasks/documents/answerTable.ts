import type { ChecklistExportRequest } from '../../../api/tasks/checklistStatistic.ts'
import { readChecklist, type StoredChecklist, type StoredQuest } from '../../checklists/checklists.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswersOfAll, type ResponseRow, type ShowFollowUp } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { createFormatter, type Formatter } from '../../core/org/formatter.ts'
import { HttpError } from '../../core/httpError.ts'
import { objectSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { hotelLabels } from '../../entries/reports/filters.ts'
import { tableOf, type Column, type ReportContext, type TableReport } from '../../entries/reports/report.ts'
import { readableAnswers } from '../rights.ts'
import { optionsOf, taskRef, type OccurrenceRow } from '../rows.ts'
import {
  occurrencesSchema,
  findChecklistDays,
  mayReadResults,
  quorlsOfTemplate,
  type OccurrenceScope,
} from './checklistDays.ts'
import { followUpOf, joined } from './pdfContent.ts'
import { createFollowUpLoader } from '../reading/linkedEntries.ts'
import { questTitle, responseValue } from '../reading/quests.ts'

/** A row of the table: an answer, or an item without one. */
interface Row {
  occurrence: OccurrenceRow
  hotel: string
  /** Location of the checkpoint above the item, or of the task. */
  place: string
  /** The subheading above the item. */
  section: string
  title: string
  quest: StoredQuest
  answer?: ResponseRow
  formatter: Formatter
}

const isAnswered = (answer?: ResponseRow): answer is ResponseRow => !!answer && answer.state !== 'unset'

const columns = ({ t }: Texts): Column<Row>[] => [
  {
    label: t('Date', 'tasks'),
    width: 18,
    cell: ({ occurrence, formatter }) => formatter.toLocalDate(occurrence.deadline || occurrence.createTime),
  },
  { label: t('Title', 'tasks'), width: 30, cell: ({ occurrence }) => occurrence.title },
  { label: t('Location', 'tasks'), cell: ({ hotel, place }) => joined(hotel, place) },
  { label: t('Section', 'checklist'), width: 20, cell: ({ section }) => section },
  { label: t('Item', 'checklist'), width: 50, cell: ({ title }) => title },
  { label: t('State', 'tasks'), cell: ({ answer }) => t(`checklist_state_${answer?.state ?? 'unset'}`, 'checklist') },
  {
    label: t('Answer', 'checklist'),
    width: 20,
    cell: ({ quest, answer }) => responseValue(quest, answer?.response),
  },
  { label: t('Unit', 'checklist'), width: 9, cell: ({ quest }) => quest.asset?.unit ?? '' },
  { label: t('Note', 'checklist'), width: 40, cell: ({ answer }) => answer?.comment ?? '' },
  {
    // Only filled if every recipient answers the checklist separately.
    label: t('Recipient', 'tasks'),
    width: 22,
    cell: ({ occurrence, answer, formatter }) =>
      answer && optionsOf(occurrence).finishType === 'all' ? formatter.person(answer.userID) : '',
  },
  {
    label: t('Answered by', 'checklist'),
    width: 22,
    cell: ({ answer, formatter }) => (isAnswered(answer) ? formatter.person(answer.activeUserID) : ''),
  },
  {
    label: t('Answered on', 'checklist'),
    width: 18,
    cell: ({ answer, formatter }) => (isAnswered(answer) ? formatter.toLocalDate(answer.createTime) : null),
  },
]

const followUpColumn = (texts: Texts, showFollowUp: ShowFollowUp): Column<Row> => ({
  label: texts.t('Follow-up', 'checklist'),
  width: 40,
  cell: ({ answer, formatter }) =>
    answer?.meta ? followUpOf({ item: showFollowUp(JSON.parse(answer.meta)) }, { texts, formatter }) : '',
})

/** What all rows of a checklist have in common. */
type CommonCells = Pick<Row, 'occurrence' | 'hotel' | 'place' | 'formatter'>

/**
 * Returns a function that creates the rows of a checklist. It caches the titles of items, which have to be parsed from
 * HTML.
 */
function createRowBuilder() {
  const titles = new Map<string, string>()
  const titleOf = (quest: StoredQuest) => {
    const key = `${quest.ID} ${quest.asset?.ID}`
    if (!titles.has(key)) titles.set(key, questTitle(quest))
    return titles.get(key)!
  }

  return ({ quests }: StoredChecklist, answers: ResponseRow[], common: CommonCells): Row[] => {
    const answersByItem = Map.groupBy(answers, ({ questID }) => questID)
    const rows: Row[] = []
    let { place } = common
    let section = ''
    for (const quest of quests) {
      const title = titleOf(quest)
      if (quest.questType === 'headline') {
        section = title
        continue
      }
      if (quest.questType === 'checkpoint') place = title
      const row = { ...common, place, section, title, quest }
      const itemAnswers = answersByItem.get(quest.ID)
      if (itemAnswers) rows.push(...itemAnswers.map(answer => ({ ...row, answer })))
      else rows.push(row)
    }
    return rows
  }
}

/** Returns the names of the locations of these tasks. */
function placeNames(db: Database, occurrences: OccurrenceRow[]): Map<number, string> {
  const rows = db.all<{ ID: number; name: string }>(
    'SELECT ID, name FROM treeNodes WHERE parentID IS NOT NULL AND ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(occurrences.map(occurrence => occurrence.locationID ?? 0)),
  )
  return new Map(rows.map(({ ID, name }) => [ID, name]))
}

/** Maximum number of rows. Spreadsheet programs become slow with more. */
const maxRows = 200_000
const boolean = { type: 'boolean' }

/** Returns a function that returns the checklist of an occurrence, and caches it: a series usually has only one. */
function createChecklistReader(db: Database) {
  const checklists = new Map<number, StoredChecklist>()
  return ({ checklistID }: OccurrenceRow): StoredChecklist => {
    if (!checklists.has(checklistID!)) checklists.set(checklistID!, readChecklist(db, checklistID!)!)
    return checklists.get(checklistID!)!
  }
}

/** Loads the rows of the table, with the answers that the user may read. */
async function* loadRows(
  { server, session, texts }: ReportContext,
  { timezone, batches }: ReturnType<typeof findChecklistDays>,
  hotelOf: ReturnType<typeof hotelLabels>,
): AsyncGenerator<Row[]> {
  const { db } = server
  const createRows = createRowBuilder()
  const checklistOf = createChecklistReader(db)
  let count = 0
  for await (const occurrences of batches()) {
    const allAnswers = loadAnswersOfAll(db, 'task', occurrences.map(taskRef))
    const answersByOccurrence = new Map<OccurrenceRow, ResponseRow[]>()
    for (const occurrence of occurrences) {
      const answers = allAnswers.get(`${occurrence.taskID} ${occurrence.dayID}`) ?? []
      const readable = readableAnswers(db, occurrence, session.userID, answers)
      if (readable) answersByOccurrence.set(occurrence, readable)
    }
    const people = [...answersByOccurrence.values()].flat().flatMap(answer => [answer.userID, answer.activeUserID])
    const formatter = createFormatter(db, { people }, texts, timezone)
    const places = placeNames(db, occurrences)
    const rows = [...answersByOccurrence].flatMap(([occurrence, answers]) => {
      const place = joined(places.get(occurrence.locationID ?? 0), occurrence.locExtra)
      const common = { occurrence, hotel: hotelOf(occurrence.quorlID), place, formatter }
      return createRows(withReplacedMachines(db, checklistOf(occurrence), answers), answers, common)
    })
    count += rows.length
    if (count > maxRows) throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')
    yield rows
  }
}

/** Returns which occurrences the table contains. */
function scopeOf({ allFromTemplate, withRepeats }: Omit<ChecklistExportRequest, 'format'>): OccurrenceScope {
  if (allFromTemplate) return 'template'
  return withRepeats ? 'series' : 'day'
}

/** Exports the answers in checklists as a table. */
export const answersExport: TableReport<Omit<ChecklistExportRequest, 'format'>> = {
  type: 'taskExport',
  caption: ({ t }) => t('Checklist', 'checklist'),
  group: 'task',
  rightModule: 'tasks',
  parameterSchema: objectSchema(
    { subject: occurrencesSchema.subject },
    { ...occurrencesSchema, withRepeats: boolean, allFromTemplate: boolean },
  ),
  scheduledParameters: (request, { fromDate, toDate }) => ({ ...request, minDate: fromDate, maxDate: toDate }),
  coveredPeriod: 'any',
  quorls: (reader, { subject, allFromTemplate }) =>
    allFromTemplate ? quorlsOfTemplate(reader, subject) : [reader.quorlID],
  isReadable: (request, { subject }) => mayReadResults(request, subject),
  table(reader, request) {
    const { server, session, texts } = reader
    const { db } = server
    const days = findChecklistDays(reader, request, scopeOf(request))
    const quorlIDs = request.allFromTemplate ? quorlsOfTemplate(reader, request.subject) : []
    const showFollowUp = createFollowUpLoader(db, session.userID)
    return tableOf(
      [...columns(texts), followUpColumn(texts, showFollowUp)],
      loadRows(reader, days, hotelLabels(db, quorlIDs)),
    )
  },
}
