import { collapseKey } from '../../../api/tasks/taskSections.ts'
import type { SearchRequest } from '../../../api/tasks/search.ts'
import type { TaskEvent, TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { TaskPdfOptions, TaskPdfRequest } from '../../../api/tasks/taskPdf.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { plainAnswer } from '../../checklists/answers.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswers } from '../../checklists/responses.ts'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import type { PdfPart } from '../../core/documents/pdf.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { printedFiles } from '../../entries/files/printedFiles.ts'
import { hotelLabels } from '../../entries/reports/filters.ts'
import type { PdfReport, ReportContext } from '../../entries/reports/report.ts'
import { searchList, searchRequest } from '../../search/search.ts'
import { taskDetail, updatesOf } from '../reading/detail.ts'
import { createFollowUpLoader } from '../reading/linkedEntries.ts'
import { listOfType, tasksList, type TaskList } from '../taskLists.ts'
import { findTasks } from '../lists/findTasks.ts'
import { listRequest } from '../lists/listFilters.ts'
import { listReaderOf } from '../lists/listSources.ts'
import { mayReadResults } from './checklistDays.ts'
import { namesFor } from './names.ts'
import {
  checklistOf,
  factsOf,
  historyOf,
  joined,
  listHead,
  listRows,
  sectionRow,
  titleOf,
  type Words,
} from './pdfContent.ts'
import { taskEvents } from '../reading/record.ts'
import { readableAnswers } from '../rights.ts'
import { taskRef, readOccurrences, type OccurrenceRow } from '../rows.ts'
import { sectionsOf } from './sections.ts'
import { openTask } from '../openTask.ts'

const wordsFor = ({ server, texts, timezone }: ReportContext, events: TaskEvent[]): Words => ({
  texts,
  names: namesFor(server.db, events, texts, timezone),
})

const filesOf = (
  { server }: ReportContext,
  event: TaskEvent,
  { table, picturesPerRow }: TaskPdfOptions,
): Promise<Content[]> | Content[] => {
  if (table?.attachements === false) return []
  const files = [event, ...event.history, ...(event.clResponses ?? [])]
  return printedFiles(
    server.settings.dataDir,
    files.flatMap(({ attachements = [] }) => attachements),
    picturesPerRow,
  )
}

/** Adds edits to the history, since users may have confirmed another text than the one that is printed. */
function withChanges(db: Database, event: TaskEvent, occurrence: OccurrenceRow): TaskEvent {
  const changes = updatesOf(db, occurrence).map(({ userID, createTime }) => ({
    userID: null,
    createrID: userID,
    createTime,
    action: 'edit',
  }))
  return { ...event, history: [...event.history, ...changes].sort((a, b) => a.createTime - b.createTime) }
}

export const taskPdf: PdfReport<Required<Pick<TaskPdfRequest, 'taskID'>> & Omit<TaskPdfRequest, 'taskID'>> = {
  type: 'taskPDF',
  caption: ({ t }) => t('Task', 'tasks'),
  group: 'task',
  accessedType: 'tasks',
  asked: objectSchema({ taskID: idSchema }, { dayID: optionalIdSchema }),
  // The report shows the current state of the task, not a period.
  scheduledParameters: request => request,
  covers: 'none',
  isReadable: mayReadResults,
  async content(reader, { taskID, dayID, pdfOption }) {
    const occurrence = openTask(reader, { taskID, dayID })
    const { db } = reader.server
    const event = withChanges(db, taskDetail(db, reader.session.userID, occurrence), occurrence)
    const words = wordsFor(reader, [event])
    const parts: PdfPart[] = [
      { text: event.title, style: 'title' },
      factsOf(event, words),
      ...(pdfOption.description === false ? [] : [{ html: event.text }]),
      ...checklistOf(event, words, pdfOption),
      ...(await filesOf(reader, event, pdfOption)),
      ...historyOf(event, occurrence, words),
    ]
    return { title: event.title, parts: [parts] }
  },
}

const maxEntries = 1000
const batchSize = 50

/** Loads all tasks of a list in batches. The app may have loaded only the first ones. */
async function* eventsOf(
  { server: { db }, session }: ReportContext,
  list: TaskList,
  filters: TaskListRequest | (SearchRequest & { q: string }),
) {
  if ('q' in filters)
    return yield* searchList(db, session, filters, maxEntries, list.list) as AsyncGenerator<TaskEvent[]>
  const listReader = listReaderOf(db, session, list)
  let page: Pick<ReturnType<typeof findTasks>, 'next' | 'showMore'> = { showMore: true }
  for (let count = 0; page.showMore && count < maxEntries; await yieldToEventLoop()) {
    const { eventIDs, ...rest } = findTasks(db, list, listReader, { ...filters, first: page.next }, batchSize)
    yield taskEvents(db, session.userID, readOccurrences(db, eventIDs))
    count += eventIDs.length
    page = rest
  }
  // An incomplete list would look as if there was nothing more.
  if (page.showMore) throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')
}

/** Adds the checklists and answers to the tasks of a list, as the detail page shows them. */
function withChecklists(db: Database, userID: number, events: TaskEvent[]): TaskEvent[] {
  const followUp = createFollowUpLoader(db, userID)
  const occurrences = readOccurrences(
    db,
    events.filter(({ clMeta }) => clMeta).map(({ eventID }) => Number(eventID)),
  )
  const dayOf = new Map(occurrences.map(occurrence => [occurrence.eventID, occurrence]))
  return events.map(event => {
    const occurrence = dayOf.get(Number(event.eventID))
    const checklist = occurrence?.checklistID && readChecklist(db, occurrence.checklistID)
    if (!checklist) return event
    const answers = loadAnswers(db, taskRef(occurrence))
    return {
      ...event,
      attachements: [
        { role: 'checklist', item: withReplacedMachines(db, checklist, answers) } as unknown as AttachmentRecord,
      ],
      clResponses: readableAnswers(db, occurrence, userID, answers)?.map(row => ({
        ...plainAnswer(row),
        questID: row.questID,
        ...(row.meta && { item: followUp(JSON.parse(row.meta)) }),
      })),
    }
  })
}

/** Returns the period of the list for the title of the PDF. */
function periodOfList(filters: NonNullable<TaskPdfRequest['filters']>): string {
  const days = 'q' in filters ? [] : [filters.periodStart, filters.periodEnd]
  return days.some(Boolean) ? days.join(' – ').trim() : ''
}

/** Schema: the filters of a search if there is a `q`, otherwise those of a list. */
const filters = { if: objectSchema({ q: {} }), then: searchRequest, else: listRequest }

export const taskListPdf: PdfReport<TaskPdfRequest> = {
  type: 'taskListPDF',
  caption: ({ t }) => t('Tasks', 'home'),
  group: 'task',
  accessedType: 'tasks',
  asked: objectSchema({ filters }, { type: stringSchema(60), sections: { type: 'object' } }),
  async content(reader, { filters = {}, type = 'TASK', pdfOption, sections }) {
    const { server, session, texts, timezone } = reader
    const { db } = server
    const list = type === 'TASK' ? tasksList : listOfType(db, type)
    const sort = list.byDeadline ? 'deadline' : (!('q' in filters) && filters.sort) || 'priority'
    const view = { sort, now: unixNow(), timezone }
    const hotelOf = hotelLabels(db, Number(filters.quorlID) ? [] : visibleQuorls(db, session).open)
    const withHotel = (event: TaskEvent) => ({ ...event, locName: joined(hotelOf(event.quorlID), event.locName) })
    const rows = new Map<string, TableCell[][]>()
    for await (const events of eventsOf(reader, list, filters)) {
      const printed = pdfOption.checklist ? withChecklists(db, session.userID, events) : events
      const words = wordsFor(reader, printed)
      for (const { name, events } of sectionsOf(printed, view)) {
        if (sections && !sections[collapseKey(name)]) continue
        if (!rows.has(name)) rows.set(name, name === '-' ? [] : [sectionRow(name, texts, pdfOption)])
        rows.get(name)!.push(...events.flatMap(event => listRows(withHotel(event), words, pdfOption)))
      }
    }
    const title = `${titleOf(type, texts, list.tool)} ${periodOfList(filters)}`.trim()
    return { title, ...listHead(texts, pdfOption, type), rows: inBatches([...rows.values()].flat(), 200) }
  },
}
