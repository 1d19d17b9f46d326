import type { FastifyInstance } from 'fastify'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { paperRoute } from '../../entries/reports/reportRoutes.ts'
import { calendar2 } from './calendar2.ts'
import { calendars } from './calendars.ts'
import { editAppointments } from './edit.ts'
import { appointmentPdf } from './pdf.ts'
import { remindOfAppointments } from './reminders.ts'
import { growAllSeries } from './series.ts'

/** Calendars, and the appointments in them. */
export function calendar(app: FastifyInstance) {
  calendars(app)
  calendar2(app)
  editAppointments(app)
  paperRoute(app, '/calendar2/showCalendarEventPDFVersion', appointmentPdf)
  everyMinute(app, 'Looking after the appointments', () => {
    growAllSeries(app.db)
    remindOfAppointments(app.db)
  })
}
