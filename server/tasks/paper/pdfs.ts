import type { TaskEvent, TaskPdfOptions, TaskPdfRequest } from '../../../api/tasks.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { AttachmentRecord } from '../../../api/attachments.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { setImmediate } from 'node:timers/promises'
import { plainAnswer } from '../../checklists/answers.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import { responsesOf } from '../../checklists/responses.ts'
import { sessionOf } from '../../core/access.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import type { PdfPart } from '../../core/pdf.ts'
import { timezoneOf } from '../../core/people.ts'
import { id, idOrNothing, record, text } from '../../core/schemas.ts'
import type { Session } from '../../core/sessions.ts'
import { textsFor } from '../../core/texts.ts'
import { unixNow } from '../../core/time.ts'
import { printedFiles } from '../../entries/files/printedFiles.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../../entries/pdfPage.ts'
import { searchList, searchRequest } from '../../search/search.ts'
import { taskDetail } from '../reading/detail.ts'
import { listOfType, tasksList, type TaskList } from '../kinds.ts'
import { listRequest, readerOf } from '../lists/listRoutes.ts'
import { findTasks } from '../lists/findTasks.ts'
import { namesFor } from './names.ts'
import { checklistOf, factsOf, historyOf, listHead, listRows, sectionRow, titleOf, type Words } from './pdfContent.ts'
import { taskEvents } from '../reading/record.ts'
import { placeOfDay, readDays } from '../reading/rows.ts'
import { sectionsOf } from '../lists/sections.ts'
import { openTask } from '../tasks2.ts'

const mostEntries = 1000
const atOnce = 50
/** What the list was asked for: by its filters, or by words. */
const asked = { if: record({ q: {} }), then: searchRequest, else: listRequest }

/** Entries and lists on paper. */
export function taskPdfs(app: FastifyInstance) {
  const { db, settings } = app
  const wordsFor = (request: FastifyRequest, events: TaskEvent[]): Words => {
    const { userID } = sessionOf(request)
    const texts = textsFor(db, userID)
    return { texts, names: namesFor(db, events, texts, timezoneOf(db, userID)) }
  }

  app.post<{ Body: TaskPdfRequest }>(
    '/tasks2/showPDFVersion',
    { schema: { body: record({ taskID: id, pdfOption }, { dayID: idOrNothing, ...edges }) } },
    async (request, reply) => {
      const { taskID, dayID, pdfOption } = request.body
      const event = taskDetail(db, sessionOf(request).userID, openTask(request, { taskID: taskID!, dayID }))
      const words = wordsFor(request, [event])
      const parts: PdfPart[] = [
        { text: event.title, style: 'title' },
        factsOf(event, words),
        ...(pdfOption.description === false ? [] : [{ html: event.text }]),
        ...checklistOf(event, words, pdfOption),
        ...(await filesOf(event, pdfOption)),
        ...historyOf(event, words),
      ]
      return sendPdf(
        reply,
        event.title,
        await makeAside('makePdf', pageOf(request.body, event.title, words.names), [parts]),
      )
    },
  )

  const filesOf = (event: TaskEvent, { table, picturesPerRow }: TaskPdfOptions): Promise<Content[]> | Content[] => {
    if (table?.attachements === false) return []
    const files = [event, ...event.history, ...(event.clResponses ?? [])]
    return printedFiles(
      settings.dataDir,
      files.flatMap(({ attachements = [] }) => attachements),
      picturesPerRow,
    )
  }

  /** The whole list, not what the screen had loaded of it, a few at a time. */
  async function* eventsOf(session: Session, list: TaskList, filters: NonNullable<TaskPdfRequest['filters']>) {
    if ('q' in filters) return yield* searchList(db, session, filters, mostEntries) as AsyncGenerator<TaskEvent[]>
    const reader = readerOf(db, session, list)
    let page: Pick<ReturnType<typeof findTasks>, 'next' | 'showMore'> = { showMore: true }
    for (let count = 0; page.showMore && count < mostEntries; await setImmediate()) {
      const { eventIDs, ...rest } = findTasks(db, list, reader, { ...filters, first: page.next }, atOnce)
      yield taskEvents(db, session.userID, readDays(db, eventIDs))
      count += eventIDs.length
      page = rest
    }
  }

  /** The entries of a list with their checklists and the answers, as each has them on its own screen. */
  function withChecklists(events: TaskEvent[]): TaskEvent[] {
    const days = readDays(
      db,
      events.filter(({ clMeta }) => clMeta).map(({ eventID }) => Number(eventID)),
    )
    const dayOf = new Map(days.map(day => [day.eventID, day]))
    return events.map(event => {
      const day = dayOf.get(Number(event.eventID))
      const checklist = day?.checklistID && readChecklist(db, day.checklistID)
      if (!checklist) return event
      const answers = responsesOf(db, placeOfDay(day))
      return {
        ...event,
        attachements: [{ role: 'checklist', item: checklist } as unknown as AttachmentRecord],
        clResponses: answers.map(row => ({ ...plainAnswer(row), questID: row.questID })),
      }
    })
  }

  app.post<{ Body: TaskPdfRequest }>(
    '/tasks2/showListPDFVersion',
    {
      schema: {
        body: record({ pdfOption, filters: asked }, { type: text(60), sections: { type: 'object' }, ...edges }),
      },
    },
    async (request, reply) => {
      const session = sessionOf(request)
      const { filters = {}, type = 'TASK', pdfOption, sections } = request.body
      const list = type === 'TASK' ? tasksList : listOfType(db, type, session.homequorlID)
      const sort = list.byDeadline ? 'deadline' : (!('q' in filters) && filters.sort) || 'priority'
      const view = { sort, now: unixNow(), timezone: timezoneOf(db, session.userID) }
      const rows = new Map<string, TableCell[][]>()
      for await (const events of eventsOf(session, list, filters)) {
        const printed = pdfOption.checklist ? withChecklists(events) : events
        const words = wordsFor(request, printed)
        for (const { name, events } of sectionsOf(printed, view)) {
          if (sections && !sections[name]) continue
          if (!rows.has(name)) rows.set(name, name === '-' ? [] : [sectionRow(name, words.texts, pdfOption)])
          rows.get(name)!.push(...events.flatMap(one => listRows(one, words, pdfOption)))
        }
      }

      const words = wordsFor(request, [])
      const title = titleOf(type, words.texts, list.tool?.titleListing)
      const page = { ...pageOf(request.body, title, words.names), ...listHead(words.texts, pdfOption) }
      return sendPdf(reply, title, await makeAside('makeListPdf', page, inPieces([...rows.values()].flat(), 200)))
    },
  )
}
