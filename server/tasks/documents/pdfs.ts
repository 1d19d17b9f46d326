/*
 * Builds the content of two PDF reports, one for a single task and one for a list of tasks. The
 * single report opens an occurrence, adds its edits to the history and then lays out title, facts,
 * text, checklist, files and history in that order. The list report pulls tasks batch by batch
 * from a generator, divides each batch into sections and collects the table rows per section
 * across batches. Both get their names through `wordsFor()`, which has to run after edits or
 * checklist answers were added, as it gathers people from the finished events.
 */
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
import type { Texts } from '../../core/texts.ts'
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
import { createFormatterForEvents } from './taskFormatter.ts'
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

/**
 * The formatter is given the users and groups named in exactly these events, including history
 * steps and checklist answers, so pass the events in the state in which they will be printed.
 */
const wordsFor = ({ server, texts, timezone }: ReportContext, events: TaskEvent[]): Words => ({
  texts,
  formatter: createFormatterForEvents(server.db, events, texts, timezone),
})

/** Returns the files of a task, of its results and of the answers in its checklist. */
async function filesOf(
  { server }: ReportContext,
  event: TaskEvent,
  { table, picturesPerRow }: TaskPdfOptions,
): Promise<Content[]> {
  // Files are left out on an explicit `false`; a missing `table` or a missing option still prints
  // them.
  if (table?.attachements === false) return []
  const parts = [event, ...event.history, ...(event.clResponses ?? [])]
  const files = parts.flatMap(({ attachements = [] }) => attachements)
  return printedFiles(server.settings.dataDir, files, picturesPerRow)
}

/** Adds edits to the history, since users may have confirmed another text than the one that is printed. */
function withEdits(db: Database, event: TaskEvent, occurrence: OccurrenceRow): TaskEvent {
  // An edit takes the shape of a history step. The editor goes into `createrID`, which is where
  // the formatter collects names from, and the null `userID` becomes 0 there.
  const edits = updatesOf(db, occurrence).map(({ userID, createTime }) => ({
    userID: null,
    createrID: userID,
    createTime,
    action: 'edit',
  }))
  // The sort is stable and the edits come second, so steps at 100 and 200 with edits at 100 and
  // 150 give step 100, edit 100, edit 150, step 200.
  const history = [...event.history, ...edits].sort((a, b) => a.createTime - b.createTime)
  return { ...event, history }
}

export const taskPdf: PdfReport<Required<Pick<TaskPdfRequest, 'taskID'>> & Omit<TaskPdfRequest, 'taskID'>> = {
  type: 'taskPDF',
  caption: ({ t }) => t('Task', 'tasks'),
  group: 'task',
  rightModule: 'tasks',
  parameterSchema: objectSchema({ taskID: idSchema }, { dayID: optionalIdSchema }),
  // The report shows the current state of the task, not a period.
  scheduledParameters: request => request,
  coveredPeriod: 'none',
  isReadable: mayReadResults,
  async content(reader, { taskID, dayID, pdfOption }) {
    const occurrence = openTask(reader, { taskID, dayID })
    const { db } = reader.server
    // The edits must be in the history before `wordsFor()` runs, or the editors would be missing
    // from the users that the formatter is given.
    const event = withEdits(db, taskDetail(db, reader.session.userID, occurrence), occurrence)
    const words = wordsFor(reader, [event])
    const parts: PdfPart[] = [{ text: event.title, style: 'title' }, factsOf(event, words)]
    if (pdfOption.description !== false) parts.push({ html: event.text })
    parts.push(...checklistOf(event, words, pdfOption))
    parts.push(...(await filesOf(reader, event, pdfOption)))
    parts.push(...historyOf(event, occurrence, words))
    return { title: event.title, parts: [parts] }
  },
}

const maxEntries = 1000
/**
 * With full batches, the limit of 1000 is reached after 20 rounds.
 */
const batchSize = 50

/** Loads all tasks of a list in batches. The app may have loaded only the first ones. */
async function* eventsOf(
  { server: { db }, session }: ReportContext,
  list: TaskList,
  filters: TaskListRequest | (SearchRequest & { q: string }),
) {
  // A search passes the limit on to `searchList()` and returns here, so the advice below to choose
  // a shorter period concerns lists, which are the requests that have one.
  if ('q' in filters) {
    yield* searchList(db, session, filters, maxEntries, list.list) as AsyncGenerator<TaskEvent[]>
    return
  }
  const listReader = listReaderOf(db, session, list)
  let next: string | undefined
  let hasMore = true
  let count = 0
  while (hasMore && count < maxEntries) {
    // `first` comes after the spread, so the first round replaces a position sent by the app with
    // undefined and starts at the beginning. Later rounds continue from `chunk.next`.
    const chunk = findTasks(db, list, listReader, { ...filters, first: next }, batchSize)
    yield taskEvents(db, session.userID, readOccurrences(db, chunk.eventIDs))
    count += chunk.eventIDs.length
    next = chunk.next
    hasMore = chunk.showMore
    // Gives other requests a turn between batches, as a long list would otherwise occupy the event
    // loop.
    await yieldToEventLoop()
  }
  // An incomplete list would look as if there was nothing more.
  if (hasMore) throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')
}

/** Adds the checklists and answers to the tasks of a list, as the detail page shows them. */
function withChecklists(db: Database, userID: number, events: TaskEvent[]): TaskEvent[] {
  // IDs are turned into numbers here and in the lookup below, because a `Map` would not match the
  // string "7" with the number 7.
  const eventIDs = events.filter(({ clMeta }) => clMeta).map(({ eventID }) => Number(eventID))
  const occurrences = new Map(readOccurrences(db, eventIDs).map(occurrence => [occurrence.eventID, occurrence]))
  return events.map(event => {
    const occurrence = occurrences.get(Number(event.eventID))
    return occurrence ? withChecklist(db, userID, event, occurrence) : event
  })
}

/**
 * Returns the task unchanged if it has no checklist. Otherwise a copy is returned whose
 * attachments are replaced by the checklist alone, and `clResponses` stays undefined if
 * `readableAnswers()` returns nothing for this user.
 */
function withChecklist(db: Database, userID: number, event: TaskEvent, occurrence: OccurrenceRow): TaskEvent {
  const checklist = occurrence.checklistID ? readChecklist(db, occurrence.checklistID) : undefined
  if (!checklist) return event
  const answers = loadAnswers(db, taskRef(occurrence))
  const file = { role: 'checklist', item: withReplacedMachines(db, checklist, answers) }
  const followUpOf = createFollowUpLoader(db, userID)
  const clResponses = readableAnswers(db, occurrence, userID, answers)?.map(answer => ({
    ...plainAnswer(answer),
    questID: answer.questID,
    item: answer.meta ? followUpOf(JSON.parse(answer.meta)) : undefined,
  }))
  return { ...event, attachements: [file as unknown as AttachmentRecord], clResponses }
}

/** Returns the period of the list for the title of the PDF. */
function periodOfList(filters: NonNullable<TaskPdfRequest['filters']>): string {
  // A search has no period. A list with both days gives "21.12.2026 – 27.12.2026", one with a
  // start alone gives "21.12.2026 –", and one with neither gives an empty string.
  const days = 'q' in filters ? [] : [filters.periodStart, filters.periodEnd]
  return days.some(Boolean) ? days.join(' – ').trim() : ''
}

/** Schema: the filters of a search if there is a `q`, otherwise those of a list. */
const filters = { if: objectSchema({ q: {} }), then: searchRequest, else: listRequest }

export const taskListPdf: PdfReport<TaskPdfRequest> = {
  type: 'taskListPDF',
  caption: ({ t }) => t('Tasks', 'home'),
  group: 'task',
  rightModule: 'tasks',
  parameterSchema: objectSchema({ filters }, { type: stringSchema(60), sections: { type: 'object' } }),
  async content(reader, { filters = {}, type = 'TASK', pdfOption, sections }) {
    const { server, session, texts, timezone } = reader
    const { db } = server
    const list = type === 'TASK' ? tasksList : listOfType(db, type)
    // `now` is read once for the whole list, so that all batches are divided by the same moment
    // and a deadline can't change its section halfway through.
    const view = { sort: sortOf(list, filters), now: unixNow(), timezone }
    // If the list contains several hotels, the locations are printed with their names.
    const hotelOf = hotelLabels(db, Number(filters.quorlID) ? [] : visibleQuorls(db, session).accessibleIDs)
    // Sections are kept in the order in which they first appear. One that continues in the next
    // batch gets its further rows under the heading it already has.
    const rowsBySection = new Map<string, TableCell[][]>()
    for await (const events of eventsOf(reader, list, filters)) {
      const printedEvents = pdfOption.checklist ? withChecklists(db, session.userID, events) : events
      // Has to follow `withChecklists()`, since the people who answered are among the names to
      // look up.
      const words = wordsFor(reader, printedEvents)
      for (const section of sectionsOf(printedEvents, view)) {
        const { name } = section
        // Without `sections` everything is printed. With it, a section whose key is absent counts
        // as collapsed, just like one set to false.
        const isCollapsed = sections && !sections[collapseKey(name)]
        if (isCollapsed) continue
        const rows = rowsBySection.get(name) ?? headOfSection(name, texts, pdfOption)
        rowsBySection.set(name, rows)
        for (const event of section.events) {
          const locName = joined(hotelOf(event.quorlID), event.locName)
          rows.push(...listRows({ ...event, locName }, words, pdfOption))
        }
      }
    }
    const title = `${titleOf(type, texts, list.tool)} ${periodOfList(filters)}`.trim()
    return { title, ...listHead(texts, pdfOption, type), rows: inBatches([...rowsBySection.values()].flat(), 200) }
  },
}

/** Returns the order in which the app shows the list. */
function sortOf({ byDeadline }: TaskList, filters: NonNullable<TaskPdfRequest['filters']>): string {
  if (byDeadline) return 'deadline'
  // An empty order falls back to "priority" too, hence `||`. An order that doesn't start with
  // "priority" puts all tasks into the section "-", which is printed without a heading.
  const requestedOrder = 'q' in filters ? undefined : filters.sort
  return requestedOrder || 'priority'
}

/** Returns the heading of a section. "-" is the only section of a list without sections, and has none. */
const headOfSection = (name: string, texts: Texts, options: TaskPdfOptions): TableCell[][] =>
  name === '-' ? [] : [sectionRow(name, texts, options)]
