import type { AppointmentEditAnswer, AppointmentEditRequest } from '../../../api/tasks/calendar.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { hasRight, requireArea } from '../../core/house/rights.ts'
import { requireQuorl, sessionOf } from '../../core/house/access.ts'
import { Refusal, refuseForm } from '../../core/refusal.ts'
import { idOrNothing, single, textOrNull } from '../../core/requests/schemas.ts'
import { editVersion, noteEdit } from '../../entries/editing/edits.ts'
import { endDraft } from '../../entries/templates/sent.ts'
import { rememberUse, templateOf } from '../../entries/templates/uses.ts'
import { formBody, time } from '../changing/formSchema.ts'
import { hasPeople, newCreater, peopleIn } from '../people.ts'
import { openAppointment } from './openAppointment.ts'
import { calendarEvent } from './record.ts'
import { calendarFor, calendarRights, mayCreate, mayRead, rightsOn } from './rights.ts'
import { optionsOf, placeOfDay, type AppointmentDay } from './rows.ts'
import { readWish, type Wish } from './saving.ts'
import { appointmentSeries } from './series.ts'
import { changeAppointment, createAppointment } from './store.ts'
import { tellOfSave } from './tell.ts'

const date = textOrNull(10)
/** A date, or "@" and unix seconds. */
const lastDay = { type: 'string', pattern: `${time.pattern}|^[0-9]{1,2}[.][0-9]{1,2}[.][0-9]{4}$`, nullable: true }

const body = formBody({
  editOptions: { type: { enum: ['CALENDAR', 'CALENDAR_TEMPLATE', null] } },
  basicData: { calendarID: idOrNothing },
  stateOptions: { finishType: textOrNull(20), recipientEdit: single, participation: single },
  timeOptions: { end: time, startDate: date, endDate: date, repeatEndDate: lastDay },
})

type Request = FastifyRequest<{ Body: AppointmentEditRequest }>

/** A calendar takes new appointments from those who may add to it. What stands there already may stay. */
function requireCalendar(db: Database, userID: number, quorlID: number, wish: Wish, former?: AppointmentDay) {
  if (wish.calendarID === (former?.calendarID ?? null) && (former || wish.isTemplate)) return
  const calendar = wish.calendarID ? calendarFor(db, userID, wish.calendarID) : undefined
  const rights = calendar && calendarRights(calendar, mayCreate(db, userID, quorlID))
  if (calendar?.quorlID === quorlID && (rights?.edit || rights?.editSelf)) return
  // A template or draft keeps only what would go through.
  if (wish.isTemplate) wish.calendarID = null
  else if (!wish.calendarID) throw new Refusal(400, 'Please choose a calendar')
  else throw new Refusal(403, 'You may not add appointments to this calendar')
}

/** Whoever invites others must reach one of them. */
function requirePeople(db: Database, quorlID: number, { options, isTemplate }: Wish) {
  if (isTemplate || options.recipients.all || !hasPeople(options.recipients)) return
  if (!peopleIn(db, quorlID, options.recipients, 'noCalendar').length) throw refuseForm('NO_VALID_USER_LEFT')
}

/** The form of an appointment, and what templates and drafts hold of one. */
export function editAppointments(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: AppointmentEditRequest }>(
    '/calendar2/edit',
    { schema: { body }, bodyLimit: 5_000_000 },
    (request): AppointmentEditAnswer => {
      const { editOptions, basicData } = request.body
      const { userID } = sessionOf(request)
      const quorlID = requireQuorl(request, basicData.quorlID)
      const timezone = timezoneOfQuorl(db, quorlID)
      const former = Number(editOptions.taskID) ? openAppointment(request, editOptions) : undefined
      const wish = readWish(db, request.body, timezone)
      const day = db.transaction(() => {
        const saved = former ? change(request, former, wish) : create(request, quorlID, wish)
        endDraft(request, !former)
        return saved
      })
      const version = editVersion(db, placeOfDay(day))
      const isLost = !mayRead(db, day, userID)
      return { success: true, event: calendarEvent(db, userID, day), editVersion: version, isLost }
    },
  )

  const requireTemplates = (userID: number, quorlID: number) => {
    if (!hasRight(db, userID, quorlID, 'calendarTemplate', 'write')) {
      throw new Refusal(403, 'You are not allowed to do this.')
    }
  }

  function create(request: Request, quorlID: number, wish: Wish): AppointmentDay {
    const { editOptions, basicData, silent } = request.body
    const { userID } = sessionOf(request)
    // Whoever may change an appointment keeps what she has half done, and drafts are nobody else's business.
    if (wish.isDraft) requireArea(request, quorlID, 'noCalendar')
    else if (!mayCreate(db, userID, quorlID)) throw new Refusal(403, 'You are not allowed to do this.')
    if (wish.isTemplate && !wish.isDraft) requireTemplates(userID, quorlID)
    requireCalendar(db, userID, quorlID, wish)
    wish.options.templateID = templateOf(db, userID, 'calendar', wish.options.templateID)
    requirePeople(db, quorlID, wish)
    const day = createAppointment(db, quorlID, wish, { userID, ticket: basicData.ticket })
    if (wish.isTemplate) return day
    rememberUse(db, userID, wish.options.templateID ?? 0)
    if (!silent && editOptions.sendCreateNotification !== false) tellOfSave(db, day, userID)
    return day
  }

  function change(request: Request, day: AppointmentDay, wish: Wish): AppointmentDay {
    const { editOptions, basicData, silent } = request.body
    const { userID } = sessionOf(request)
    const rights = rightsOn(db, day, userID)
    if (!rights.edit) throw new Refusal(403, 'You are not allowed to do this.')
    noteEdit(request, placeOfDay(day))
    if (Number(basicData.quorlID) !== day.quorlID) throw new Refusal(400, 'This can’t move to another hotel.')
    wish.isTemplate = !!day.isTemplate
    // Whoever doesn't speak of observers, as the app's form, leaves them.
    if (!request.body.observers) wish.options.observers = optionsOf(day).observers
    // A draft is closed to all but its creator, so nobody else makes one of it.
    if (!day.isTemplate || day.createrID !== userID) wish.isDraft = !!day.isDraft
    if (day.isDraft && !wish.isDraft) requireTemplates(userID, day.quorlID)
    requireCalendar(db, userID, day.quorlID, wish, day)
    wish.options.templateID = templateOf(db, userID, 'calendar', wish.options.templateID, optionsOf(day).templateID)
    requirePeople(db, day.quorlID, wish)
    const mode = editOptions.editMode === 'future' ? 'future' : 'onlyMe'
    appointmentSeries.requireFreeDay(db, day, wish, mode)
    const createrID = rights.manage ? newCreater(db, day, editOptions, userID, 'noCalendar') : day.createrID
    const isWanted = !silent && editOptions.sendCreateNotification !== false
    return changeAppointment(db, day, wish, { userID, ticket: basicData.ticket }, mode, createrID, isWanted)
  }
}
