import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { uploadRoutes } from '../entries/files/uploads.ts'
import { createBackgroundLoop } from '../core/concurrency/backgroundLoop.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { pdfRoute, tableRoute } from '../entries/reports/reportRoutes.ts'
import { calendar } from './calendar/index.ts'
import { sendDeadlineReminders } from './changing/notifications/alarms.ts'
import { taskChecklists } from './changing/checklistHost.ts'
import { updateAfterGroupChanges } from './changing/groupChanges.ts'
import { customField } from './customFields.ts'
import { dataTypes } from './dataTypes.ts'
import { taskDeleteRoutes } from './deleteRoutes.ts'
import { answersExport } from './documents/answerTable.ts'
import { completionPdf, completionStatisticRoutes } from './documents/completionStatistic.ts'
import { taskListRoutes } from './lists/listRoutes.ts'
import { taskListPdf, taskPdf } from './documents/pdfs.ts'
import { taskTable } from './documents/taskTable.ts'
import { taskSeriesKind } from './changing/series.ts'
import { addDueOccurrences } from './series/addOccurrences.ts'
import { singleTaskRoutes } from './taskRoutes.ts'
import { taskTypeRoutes } from './typeTrees.ts'
import { usedTagRoutes } from './usedTags.ts'

/** Routes and scheduled jobs for tasks, to-dos, walks, inspections, repairs, guest requests and custom tools. */
export function tasks(app: FastifyInstance) {
  singleTaskRoutes(app)
  taskDeleteRoutes(app)
  taskListRoutes(app)
  for (const path of ['task2Export', 'tm2Export', 'tmToolExport']) tableRoute(app, `/tmExport/${path}`, taskTable)
  tableRoute(app, '/tmExport/checklist', answersExport)
  pdfRoute(app, '/tmExport/checklistCompletionStatistic/pdf', completionPdf)
  pdfRoute(app, '/tasks2/showPDFVersion', taskPdf)
  pdfRoute(app, '/tasks2/showListPDFVersion', taskListPdf)
  completionStatisticRoutes(app)
  customField(app)
  dataTypes(app)
  taskTypeRoutes(app)
  usedTagRoutes(app)
  calendar(app)
  checklistRoutes(app, taskChecklists)
  uploadRoutes(app, 'checklist/attachement')
  const updateRecipients = createBackgroundLoop(app, 'Updating recipients after changes of groups', () =>
    updateAfterGroupChanges(app.db),
  )
  const addOccurrences = createBackgroundLoop(app, 'Adding the next occurrences of tasks', () =>
    addDueOccurrences(app.db, taskSeriesKind),
  )
  everyMinute(app, 'Task job', () => {
    // Add occurrences first: if a user was the only recipient of many series and has left, others are then notified
    // once, not for each series.
    void addOccurrences().then(updateRecipients)
    sendDeadlineReminders(app.db)
  })
}
