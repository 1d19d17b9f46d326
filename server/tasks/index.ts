import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { minute } from '../core/time.ts'
import { ringAlarms } from './alarms.ts'
import { taskChecklists } from './checklistHost.ts'
import { customField } from './customFields.ts'
import { taskExports } from './exports.ts'
import { taskLists } from './listRoutes.ts'
import { taskPdfs } from './pdfs.ts'
import { growAllSeries } from './series.ts'
import { tasks2 } from './tasks2.ts'

/** Tasks, to-dos, walks, inspections, repairs, guest requests and the tools that quorls define. */
export function tasks(app: FastifyInstance) {
  tasks2(app)
  taskLists(app)
  taskExports(app)
  taskPdfs(app)
  customField(app)
  checklistRoutes(app, taskChecklists)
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
