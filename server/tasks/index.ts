import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { uploadRoutes } from '../entries/files/uploads.ts'
import { everyMinute } from '../core/everyMinute.ts'
import { calendar } from './calendar/index.ts'
import { ringAlarms } from './changing/alarms.ts'
import { taskChecklists } from './changing/checklistHost.ts'
import { customField } from './customFields.ts'
import { dataTypes } from './dataTypes.ts'
import { checklistExports } from './paper/checklistExports.ts'
import { taskExports } from './paper/exports.ts'
import { taskLists } from './lists/listRoutes.ts'
import { taskPdfs } from './paper/pdfs.ts'
import { growAllSeries } from './changing/series.ts'
import { tasks2 } from './tasks2.ts'
import { typeTrees } from './typeTrees.ts'

/** Tasks, to-dos, walks, inspections, repairs, guest requests and the tools that quorls define. */
export function tasks(app: FastifyInstance) {
  tasks2(app)
  taskLists(app)
  taskExports(app)
  checklistExports(app)
  taskPdfs(app)
  customField(app)
  dataTypes(app)
  typeTrees(app)
  calendar(app)
  checklistRoutes(app, taskChecklists)
  uploadRoutes(app, 'checklist/attachement')
  everyMinute(app, 'Looking after the tasks', () => {
    growAllSeries(app.db)
    ringAlarms(app.db)
  })
}
