import type { AppointmentEditAnswer, AppointmentEditRequest } from '../../../api/tasks/calendar.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { requireArea } from '../../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError, formError } from '../../core/httpError.ts'
import { optionalIdSchema, scalarSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { editVersion, recordEdit } from '../../entries/editing/edits.ts'
import { endDraft } from '../../entries/templates/sentDrafts.ts'
import { recordTemplateUse } from '../../entries/templates/recentTemplates.ts'
import { formBody, time } from '../changing/form/formSchema.ts'
import { hasPeople, newCreater, usersIn } from '../people.ts'
import { requireFreeDay } from '../series/requireFreeDay.ts'
import { mayCreate } from './calendarRights.ts'
import { openAppointment } from './openAppointment.ts'
import { permittedChange, permittedInput } from './permittedInput.ts'
import { calendarEvent } from './record.ts'
import { mayRead, rightsOn } from './rights.ts'
import { appointmentRef, type AppointmentOccurrence } from './rows.ts'
import { parseAppointmentInput, type AppointmentInput } from './formInput.ts'
import { appointmentSeriesKind } from './series.ts'
import { changeAppointment, createAppointment } from './store.ts'
import { notifyOfSave } from './notify.ts'

const date = nullableStringSchema(10)
/** A date such as "24.12.2026", or "@" and unix seconds. */
const lastDay = { type: 'string', pattern: `${time.pattern}|^[0-9]{1,2}[.][0-9]{1,2}[.][0-9]{4}$`, nullable: true }

const body = formBody({
  editOptions: { type: { enum: ['CALENDAR', 'CALENDAR_TEMPLATE', null] } },
  basicData: { calendarID: optionalIdSchema },
  stateOptions: { finishType: nullableStringSchema(20), recipientEdit: scalarSchema, participation: scalarSchema },
  timeOptions: { end: time, startDate: date, endDate: date, repeatEndDate: lastDay },
})

type EditRequest = FastifyRequest<{ Body: AppointmentEditRequest }>

/** Throws if users were invited, but none of them has access to the calendars of this hotel. */
function requireRecipients(db: Database, quorlID: number, { options, isTemplate }: AppointmentInput) {
  if (isTemplate || options.recipients.all || !hasPeople(options.recipients)) return
  if (!usersIn(db, quorlID, options.recipients, 'noCalendar').length) throw formError('NO_VALID_USER_LEFT')
}

/** Route that creates and edits appointments, including the content of templates and drafts. */
export function appointmentEditRoutes(app: FastifyInstance) {
  app.post<{ Body: AppointmentEditRequest }>(
    '/calendar2/edit',
    { schema: { body }, bodyLimit: 5_000_000 },
    saveAppointment,
  )
}

function saveAppointment(request: EditRequest): AppointmentEditAnswer {
  const { db } = request.server
  const { editOptions, basicData } = request.body
  const { userID } = sessionOf(request)
  const quorlID = requireQuorl(request, basicData.quorlID)
  const timezone = timezoneOfQuorl(db, quorlID)
  const previous = Number(editOptions.taskID) ? openAppointment(request, editOptions) : undefined
  const input = parseAppointmentInput(db, request.body, timezone)
  const occurrence = db.transaction(() => {
    const saved = previous ? changeByForm(request, previous, input) : createByForm(request, quorlID, input)
    endDraft(request, !previous)
    return saved
  })
  const version = editVersion(db, appointmentRef(occurrence))
  const isLost = !mayRead(db, occurrence, userID)
  return { success: true, event: calendarEvent(db, userID, occurrence), editVersion: version, isLost }
}

/** Creates an appointment from the input of the form, if the user may do that, and notifies users. */
function createByForm(request: EditRequest, quorlID: number, formInput: AppointmentInput): AppointmentOccurrence {
  const { db } = request.server
  const { editOptions, basicData, silent } = request.body
  const { userID } = sessionOf(request)
  // Drafts don't need the permission to create appointments: users who may edit appointments need them, too, and
  // nobody else can see them.
  if (formInput.isDraft) requireArea(request, quorlID, 'noCalendar')
  else if (!mayCreate(db, userID, quorlID)) throw new HttpError(403, 'You don’t have permission to do this.')
  const input = permittedInput(db, userID, quorlID, formInput)
  requireRecipients(db, quorlID, input)

  const occurrence = createAppointment(db, quorlID, input, { userID, ticket: basicData.ticket })
  if (input.isTemplate) return occurrence
  recordTemplateUse(db, userID, input.options.templateID ?? 0)
  if (!silent && editOptions.sendCreateNotification !== false) notifyOfSave(db, occurrence, userID)
  return occurrence
}

/** Applies the input of the form to an appointment, if the user may do that, and notifies users. */
function changeByForm(
  request: EditRequest,
  occurrence: AppointmentOccurrence,
  formInput: AppointmentInput,
): AppointmentOccurrence {
  const { db } = request.server
  const { editOptions, basicData, silent } = request.body
  const { userID } = sessionOf(request)
  const { quorlID } = occurrence
  const rights = rightsOn(db, occurrence, userID)
  if (!rights.edit) throw new HttpError(403, 'You don’t have permission to do this.')
  recordEdit(request, appointmentRef(occurrence))
  if (Number(basicData.quorlID) !== quorlID) throw new HttpError(400, 'This can’t be moved to another hotel.')
  const input = permittedChange(db, userID, occurrence, formInput)
  requireRecipients(db, quorlID, input)
  const mode = editOptions.editMode === 'future' ? 'future' : 'onlyMe'
  requireFreeDay(db, appointmentSeriesKind, occurrence, input, mode)

  const createrID = rights.manage ? newCreater(db, occurrence, editOptions, userID, 'noCalendar') : occurrence.createrID
  const isWanted = !silent && editOptions.sendCreateNotification !== false
  return changeAppointment(db, occurrence, input, { userID, ticket: basicData.ticket }, mode, createrID, isWanted)
}
