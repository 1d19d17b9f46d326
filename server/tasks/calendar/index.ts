import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop } from '../../core/concurrency/backgroundLoop.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { pdfRoute } from '../../entries/reports/reportRoutes.ts'
import { calendar2 } from './appointmentRoutes.ts'
import { calendars } from './calendars.ts'
import { editAppointments } from './edit.ts'
import { appointmentPdf } from './pdf.ts'
import { remindOfAppointments } from './reminders.ts'
import { addDueOccurrences } from './series.ts'

/** Routes and scheduled jobs for calendars and appointments. */
export function calendar(app: FastifyInstance) {
  calendars(app)
  calendar2(app)
  editAppointments(app)
  pdfRoute(app, '/calendar2/showCalendarEventPDFVersion', appointmentPdf)
  const grow = createBackgroundLoop(app, 'Adding the next occurrences of appointments', () => addDueOccurrences(app.db))
  everyMinute(app, 'Appointment job', () => {
    void grow()
    remindOfAppointments(app.db)
  })
}
