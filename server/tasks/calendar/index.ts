import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop } from '../../core/concurrency/backgroundLoop.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { pdfRoute } from '../../entries/reports/reportRoutes.ts'
import { addDueOccurrences } from '../series/addOccurrences.ts'
import { singleAppointmentRoutes } from './appointmentRoutes.ts'
import { calendars } from './calendars.ts'
import { appointmentEditRoutes } from './edit.ts'
import { appointmentPdf } from './pdf.ts'
import { remindOfAppointments } from './reminders.ts'
import { appointmentSeriesKind } from './series.ts'

/** Routes and scheduled jobs for calendars and appointments. */
export function calendar(app: FastifyInstance) {
  calendars(app)
  singleAppointmentRoutes(app)
  appointmentEditRoutes(app)
  pdfRoute(app, '/calendar2/showCalendarEventPDFVersion', appointmentPdf)
  const grow = createBackgroundLoop(app, 'Adding the next occurrences of appointments', () =>
    addDueOccurrences(app.db, appointmentSeriesKind),
  )
  everyMinute(app, 'Appointment job', () => {
    void grow()
    remindOfAppointments(app.db)
  })
}
