import type { TaskEvent, TaskPdfOptions, TaskPdfRequest } from '../../../api/tasks.ts'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Content } from 'pdfmake/interfaces.js'
import { basename, join } from 'node:path'
import { sessionOf } from '../../core/access.ts'
import { openPicture } from '../../core/pictures.ts'
import { timezoneOf } from '../../core/people.ts'
import { id, idOrNothing, record, text, textOrNull } from '../../core/schemas.ts'
import type { Session } from '../../core/sessions.ts'
import { textsFor } from '../../core/texts.ts'
import { unixNow } from '../../core/time.ts'
import { filesDir } from '../../entries/files/storedFile.ts'
import { searchList, searchRequest } from '../../search/search.ts'
import { savedAs } from '../../entries/files/download.ts'
import { taskDetail } from '../reading/detail.ts'
import { listOfType, tasksList, type TaskList } from '../kinds.ts'
import { listRequest, readerOf } from '../lists/listRoutes.ts'
import { findTasks } from '../lists/findTasks.ts'
import { namesFor } from './names.ts'
import { checklistOf, factsOf, historyOf, listTable, titleOf, type Words } from './pdfContent.ts'
import { taskEvents } from '../reading/record.ts'
import { readDays } from '../reading/rows.ts'
import { sectionsOf } from '../lists/sections.ts'
import { openTask } from '../tasks2.ts'

const number = { type: 'number' }
const options = record(
  {},
  { fontSize: record({}, { point: number }), format: text(20), picturesPerRow: number, table: { type: 'object' } },
)
const words = textOrNull(1000)
const line = record({}, { left: words, center: words, right: words })
const page = { header: line, footer: line }
const mostEntries = 1000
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

  async function send(reply: FastifyReply, title: string, content: Content[], { names }: Words, wish: TaskPdfRequest) {
    // Few people print, and the library is large.
    const { makePdf } = await import('../../core/pdf.ts')
    const { pdfOption, header, footer } = wish
    const file = await makePdf(content, {
      title,
      header,
      footer,
      format: pdfOption.format,
      fontSize: pdfOption.fontSize?.point,
      date: names.time(unixNow()),
    })
    return reply
      .type('application/pdf')
      .header('content-disposition', savedAs(`${title}.pdf`))
      .send(file)
  }

  app.post<{ Body: TaskPdfRequest }>(
    '/tasks2/showPDFVersion',
    { schema: { body: record({ taskID: id, pdfOption: options }, { dayID: idOrNothing, ...page }) } },
    async (request, reply) => {
      const { taskID, dayID, pdfOption } = request.body
      const event = taskDetail(db, sessionOf(request).userID, openTask(request, { taskID: taskID!, dayID }))
      const words = wordsFor(request, [event])
      const { richContent } = await import('../../core/pdf.ts')
      const content = [
        { text: event.title, style: 'title' },
        factsOf(event, words),
        ...(pdfOption.description === false ? [] : richContent(event.text)),
        ...(pdfOption.checklist === false ? [] : checklistOf(event, words, pdfOption)),
        ...(await filesOf(event, pdfOption)),
        ...historyOf(event, words),
      ]
      return send(reply, event.title, content, words, request.body)
    },
  )

  /** Pictures of the entry, its results and its checklist's answers; of other files the names. */
  async function filesOf(event: TaskEvent, { table, picturesPerRow = 2 }: TaskPdfOptions): Promise<Content[]> {
    if (table?.attachements === false) return []
    const files = [event, ...event.history, ...(event.clResponses ?? [])]
      .flatMap(({ attachements = [] }) => attachements)
      .filter(({ role }) => ['image', 'attachement', 'video'].includes(role))
    const pictures = await Promise.all(
      files
        .filter(({ role }) => role === 'image')
        .map(file => printable(join(filesDir(settings.dataDir), basename(file.fileName)))),
    )
    const perRow = Math.min(6, Math.max(1, Math.round(picturesPerRow)))
    const shown = pictures.filter(picture => picture !== undefined)
    const rows = Array.from({ length: Math.ceil(shown.length / perRow) }, (_, at) =>
      shown.slice(at * perRow, (at + 1) * perRow),
    )
    const names = files.flatMap(({ role, title }) => (role === 'image' ? [] : [title]))
    return [
      ...rows.map((row): Content => ({
        columns: Array.from({ length: perRow }, (_, at) =>
          row[at] ? { image: row[at], fit: [510 / perRow, 300] } : '',
        ),
        columnGap: 8,
        margin: [0, 10, 0, 0],
      })),
      ...(names.length ? [{ ul: names, margin: [0, 10, 0, 0] } satisfies Content] : []),
    ]
  }

  /** The whole list, not what the screen had loaded of it. */
  function eventsOf(session: Session, list: TaskList, filters: NonNullable<TaskPdfRequest['filters']>): TaskEvent[] {
    if ('q' in filters) return searchList(db, session, filters, mostEntries) as TaskEvent[]
    const wish = { ...filters, first: undefined }
    const { eventIDs } = findTasks(db, list, readerOf(db, session, list), wish, mostEntries)
    return taskEvents(db, session.userID, readDays(db, eventIDs))
  }

  app.post<{ Body: TaskPdfRequest }>(
    '/tasks2/showListPDFVersion',
    {
      schema: {
        body: record({ pdfOption: options, filters: asked }, { type: text(60), sections: { type: 'object' }, ...page }),
      },
    },
    async (request, reply) => {
      const session = sessionOf(request)
      const { filters = {}, type = 'TASK', pdfOption, sections } = request.body
      const list = type === 'TASK' ? tasksList : listOfType(db, type, session.homequorlID)
      const events = eventsOf(session, list, filters)
      const words = wordsFor(request, events)
      const title = titleOf(type, words.texts, list.tool?.titleListing)
      const timezone = timezoneOf(db, session.userID)
      const sort = list.byDeadline ? 'deadline' : (!('q' in filters) && filters.sort) || 'priority'
      const shown = sectionsOf(events, { sort, now: unixNow(), timezone }).filter(
        ({ name }) => !sections || sections[name],
      )
      const content = [{ text: title, style: 'title' }, listTable(shown, words, pdfOption)]
      return send(reply, title, content, words, request.body)
    },
  )
}

/** One that is damaged or gone is left out. */
const printable = (path: string) =>
  openPicture(path)
    .autoOrient()
    .resize({ width: 1000, height: 1000, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: '#fff' })
    .jpeg({ quality: 80 })
    .toBuffer()
    .then(
      picture => `data:image/jpeg;base64,${picture.toString('base64')}`,
      () => undefined,
    )
