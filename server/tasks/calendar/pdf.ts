import type { CalendarEvent, ParticipationState } from '../../../api/tasks/calendar.ts'
import { writtenAt } from '../../../api/entries/comments.ts'
import type { Id } from '../../../api/common.ts'
import type { PdfEdge } from '../../../api/entries/pdf.ts'
import { join } from 'node:path'
import type { PdfPart, PdfPicture } from '../../core/documents/pdf.ts'
import { processImage } from '../../core/pictures.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { idSchema, optionalIdSchema, objectSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { printedFiles } from '../../entries/files/printedFiles.ts'
import type { PdfReport, ReportContext } from '../../entries/reports/report.ts'
import { allPathNames } from '../categories.ts'
import { createTaskFormatter } from '../documents/taskFormatter.ts'
import { factTable, joined, type Words } from '../documents/pdfContent.ts'
import { openAppointment } from './openAppointment.ts'
import { calendarEvent } from './record.ts'
import { calendarFor } from './calendarRights.ts'

/** Returns a period such as "Thu, 24 Dec 2026, 14:00 – 15:30". All-day appointments have only dates. */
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

function commentParts(event: CalendarEvent, { texts: { t }, formatter }: Words): PdfPart[] {
  const comments = commentsOf(event)
  if (!comments.length) return []
  const parts: PdfPart[] = [{ text: t('Comments', 'comments'), style: 'heading' }]
  for (const comment of comments) {
    const authorAndTime = joined(formatter.person(comment.createrID || 0), formatter.time(writtenAt(comment)))
    parts.push({ text: authorAndTime, style: 'quiet', margin: [0, 6, 0, 0] })
    parts.push(comment.contentType === 'text/html' ? { html: comment.text } : { text: comment.text })
  }
  return parts
}

/** Returns the logo of a hotel, or its name if it has no valid logo. */
async function logoOf({ server }: ReportContext, quorlID: number): Promise<PdfPicture | string> {
  const { db, settings } = server
  const { name, logo } = db.get<{ name: string; logo: string | null }>(
    'SELECT name, logo FROM quorls WHERE ID = ?',
    quorlID,
  )!
  if (!logo) return name
  const file = join(settings.dataDir, logo.replace(/\?.*/, ''))
  try {
    const picture = await processImage(file, image => image.resize({ height: 120 }).png().toBuffer())
    return { image: `data:image/png;base64,${picture.toString('base64')}` }
  } catch {
    return name
  }
}

/**
 * Returns the header or footer of the PDF. Each of its three slots contains the name of a value such as "logo", or a
 * text.
 */
async function edgeOf(reader: ReportContext, slots: PdfEdge | undefined, event: CalendarEvent) {
  if (!Array.isArray(slots)) return slots
  const values: Record<string, () => Promise<PdfPicture | string> | string> = {
    '...': () => '',
    logo: () => logoOf(reader, Number(event.quorlID)),
    title: () => event.title,
    date: () => '%date',
    page: () => '%page / %pages',
    url: () => `${publicBaseUrl(reader.server)}#!/calendar/detail/${event.taskID}/${event.dayID}`,
  }
  const contentOf = (slot: string | null) => {
    if (slot && Object.hasOwn(values, slot)) return values[slot]!()
    return slot ?? ''
  }
  const [left, center, right] = await Promise.all((slots as (string | null)[]).map(contentOf))
  return { left, center, right }
}

export const appointmentPdf: PdfReport<{ taskID: Id; dayID?: Id }> = {
  type: 'appointmentPDF',
  caption: ({ t }) => t('Appointment', 'calendar'),
  group: 'calendar',
  rightModule: 'calendar',
  parameterSchema: objectSchema({ taskID: idSchema }, { dayID: optionalIdSchema }),
  async content(reader, { pdfOption, header, footer, ...address }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const event = calendarEvent(db, session.userID, openAppointment(reader, address))
    const people = [
      event.createrID,
      ...(event.realRecipients.user ?? []),
      ...event.userStates.map(invitation => invitation.recipientID),
      ...commentsOf(event).map(comment => comment.createrID || 0),
    ]
    const formatter = createTaskFormatter(db, { people, groups: event.realRecipients.group }, texts, timezone)
    const words = { texts, formatter }

    const parts: PdfPart[] = [{ text: event.title, style: 'title' }, factsOf(reader, event, words)]
    if (pdfOption.text !== false && pdfOption.description !== false) parts.push({ html: event.text })
    if (pdfOption.attachements !== false) parts.push(...(await printedFiles(settings.dataDir, event.attachements)))
    if (pdfOption.comments !== false) parts.push(...commentParts(event, words))
    const page = { header: await edgeOf(reader, header, event), footer: await edgeOf(reader, footer, event) }
    return { title: event.title, page, parts: [parts] }
  },
}

/** Returns the table with the time, the place and the guests of an appointment. */
function factsOf(
  { server, session, timezone }: ReportContext,
  event: CalendarEvent,
  { texts, formatter }: Words,
): PdfPart {
  const { db } = server
  const { t } = texts
  const locationID = Number(event.locationID ?? 0)
  const location = allPathNames(db, [locationID]).get(locationID) ?? []
  const guestsWith = (state: ParticipationState) => {
    const invitations = event.userStates.filter(invitation => invitation.stateString === state)
    return joined(...invitations.map(invitation => formatter.person(invitation.recipientID)))
  }
  const zone = event.isAllDay ? '' : formatter.zone(event.startTime, event.quorlID)
  return factTable([
    [t('Time', 'calendar'), `${periodText(event, texts, timezone)} ${zone}`.trim()],
    [t('Calendar', 'calendar'), calendarFor(db, session.userID, Number(event.calendarID))?.name ?? ''],
    [t('Location', 'tasks'), joined(location.join(' > '), event.locExtra)],
    [t('Creator', 'tasks'), joined(formatter.person(event.createrID), formatter.time(event.createTime))],
    [t('Recipients', 'tasks'), formatter.chosen(event.realRecipients)],
    ...states.map(([state, text]): [string, string] => [t(text, 'calendar'), guestsWith(state)]),
  ])
}
