import type { CalendarEvent, ParticipationState } from '../../../api/calendar.ts'
import type { Id } from '../../../api/common.ts'
import type { TaskPdfOptions } from '../../../api/tasks.ts'
import type { FastifyInstance } from 'fastify'
import { join } from 'node:path'
import { sessionOf } from '../../core/access.ts'
import { publicAddress } from '../../core/address.ts'
import { makeAside } from '../../core/aside.ts'
import type { PdfPart, PdfPicture } from '../../core/pdf.ts'
import { timezoneOf } from '../../core/people.ts'
import { openPicture } from '../../core/pictures.ts'
import { id, idOrNothing, record } from '../../core/schemas.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { printedFiles } from '../../entries/files/printedFiles.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../../entries/pdfPage.ts'
import { allPathNames } from '../categories.ts'
import { taskNames } from '../paper/names.ts'
import { factTable, joined, type Words } from '../paper/pdfContent.ts'
import { openAppointment } from './calendar2.ts'
import { calendarEvent } from './record.ts'
import { calendarFor } from './rights.ts'

/** What stands at the edges comes by its place, or as the choices from left to right. */
type Edge = Record<string, unknown> | (string | null)[]

interface PdfRequest {
  taskID: Id
  dayID?: Id
  pdfOption: TaskPdfOptions & { text?: boolean; comments?: boolean; attachements?: boolean }
  header?: Edge
  footer?: Edge
}

/** "Thu, 24 Dec 2026, 14:00 – 15:30", and only the dates of what lasts all day. */
export function periodText(
  { startTime, endTime, isAllDay }: Pick<CalendarEvent, 'startTime' | 'endTime' | 'isAllDay'>,
  { t, locale }: Texts,
  timeZone: string,
): string {
  const date = { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' } as const
  const format = isAllDay
    ? new Intl.DateTimeFormat(locale, { ...date, timeZone: 'UTC' })
    : new Intl.DateTimeFormat(locale, { ...date, hour: '2-digit', minute: '2-digit', timeZone })
  const period = format.formatRange(startTime * 1000, endTime * 1000)
  return isAllDay ? `${period}, ${t('all-day', 'calendar')}` : period
}

const states: [state: ParticipationState, text: string][] = [
  ['accepted', 'acceptedCalendarState'],
  ['maybe', 'maybeCalendarState'],
  ['denied', 'deniedCalendarState'],
  ['pending', 'pendingCalendarState'],
]

const commentsOf = ({ commentPool }: CalendarEvent) =>
  (commentPool?.threads ?? []).flatMap(({ comments }) => Object.values(comments ?? {}))

function commentParts(event: CalendarEvent, { texts: { t }, names }: Words): PdfPart[] {
  const comments = commentsOf(event)
  if (!comments.length) return []
  return [
    { text: t('Comments', 'comments'), style: 'heading' },
    ...comments.flatMap(({ createrID, createTime, text, contentType }): PdfPart[] => [
      { text: joined(names.person(createrID || 0), names.time(createTime)), style: 'quiet', margin: [0, 6, 0, 0] },
      contentType === 'text/html' ? { html: text } : { text },
    ]),
  ]
}

/** An appointment on paper. */
export function appointmentPdf(app: FastifyInstance) {
  const { db, settings } = app

  async function logoOf(quorlID: number): Promise<PdfPicture | string> {
    const { name, logo } = db.get<{ name: string; logo: string | null }>(
      'SELECT name, logo FROM quorls WHERE ID = ?',
      quorlID,
    )!
    if (!logo) return name
    return openPicture(join(settings.dataDir, logo.replace(/\?.*/, '')))
      .resize({ height: 120 })
      .png()
      .toBuffer()
      .then(
        picture => ({ image: `data:image/png;base64,${picture.toString('base64')}` }),
        () => name,
      )
  }

  async function edgeOf(slots: Edge | undefined, event: CalendarEvent) {
    if (!Array.isArray(slots)) return slots
    const words: Record<string, () => Promise<PdfPicture | string> | string> = {
      logo: () => logoOf(Number(event.quorlID)),
      title: () => event.title,
      date: () => '%date',
      page: () => '%page / %pages',
      url: () => `${publicAddress(app)}#!/calendar/detail/${event.taskID}/${event.dayID}`,
    }
    const [left, center, right] = await Promise.all(
      slots.map(slot => (slot && Object.hasOwn(words, slot) ? words[slot]!() : '')),
    )
    return { left, center, right }
  }

  const keys = record({ taskID: id, pdfOption }, { dayID: idOrNothing, ...edges })
  app.post<{ Body: PdfRequest }>(
    '/calendar2/showCalendarEventPDFVersion',
    { schema: { body: keys } },
    async (request, reply) => {
      const { pdfOption, header, footer } = request.body
      const { userID } = sessionOf(request)
      const event = calendarEvent(db, userID, openAppointment(request, request.body))
      const { realRecipients } = event
      const people = [
        event.createrID,
        ...(realRecipients.user ?? []),
        ...event.userStates.map(one => one.recipientID),
        ...commentsOf(event).map(one => one.createrID || 0),
      ]
      const texts = textsFor(db, userID)
      const timezone = timezoneOf(db, userID)
      const names = taskNames(db, { people, groups: realRecipients.group }, texts, timezone)
      const { t } = texts
      const place = allPathNames(db, [Number(event.locationID ?? 0)]).get(Number(event.locationID ?? 0)) ?? []
      const withState = (wanted: string) =>
        event.userStates.flatMap(one => (one.stateString === wanted ? names.person(one.recipientID) : []))

      const parts: PdfPart[] = [
        { text: event.title, style: 'title' },
        factTable([
          [t('Time', 'calendar'), periodText(event, texts, timezone)],
          [t('Calendar', 'calendar'), calendarFor(db, userID, Number(event.calendarID))?.name ?? ''],
          [t('Location', 'tasks'), joined(place.join(' > '), event.locExtra)],
          [t('Creator', 'tasks'), joined(names.person(event.createrID), names.time(event.createTime))],
          [t('Recipients', 'tasks'), names.chosen(realRecipients)],
          ...states.map(([state, text]): [string, string] => [t(text, 'calendar'), joined(...withState(state))]),
        ]),
        ...(pdfOption.text === false || pdfOption.description === false ? [] : [{ html: event.text }]),
        ...(pdfOption.attachements === false ? [] : await printedFiles(settings.dataDir, event.attachements)),
        ...(pdfOption.comments === false ? [] : commentParts(event, { texts, names })),
      ]
      const page = {
        ...pageOf({ pdfOption }, event.title, names),
        header: await edgeOf(header, event),
        footer: await edgeOf(footer, event),
      }
      return sendPdf(reply, event.title, await makeAside('makePdf', page, [parts]))
    },
  )
}
