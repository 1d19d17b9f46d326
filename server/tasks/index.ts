import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { uploadRoutes } from '../entries/files/uploads.ts'
import { minute } from '../core/time.ts'
import { ringAlarms } from './changing/alarms.ts'
import { taskChecklists } from './changing/checklistHost.ts'
import { customField } from './customFields.ts'
import { taskExports } from './paper/exports.ts'
import { taskLists } from './lists/listRoutes.ts'
import { taskPdfs } from './paper/pdfs.ts'
import { growAllSeries } from './changing/series.ts'
import { tasks2 } from './tasks2.ts'

/** Tasks, to-dos, walks, inspections, repairs, guest requests and the tools that quorls define. */
export function tasks(app: FastifyInstance) {
  tasks2(app)
  taskLists(app)
  taskExports(app)
  taskPdfs(app)
  customField(app)
  checklistRoutes(app, taskChecklists)
  uploadRoutes(app, 'checklist/attachement')
  keepTime(app)
}

/** Series get their days, and people hear of deadlines, whether anybody looks or not. */
function keepTime(app: FastifyInstance) {
  const tick = () => {
    try {
      growAllSeries(app.db)
      ringAlarms(app.db)
    } catch (err) {
      app.log.error({ err }, 'Looking after the tasks failed')
    }
  }
  const timer = setInterval(tick, minute * 1000)
  timer.unref()
  app.addHook('onReady', async () => tick())
  app.addHook('onClose', async () => clearInterval(timer))
}
