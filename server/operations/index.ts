import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { everyMinute } from '../core/everyMinute.ts'
import { assets } from './assets/index.ts'
import { workActions } from './actions.ts'
import { workChecklists } from './checklistHost.ts'
import { details } from './details.ts'
import { minibarCharging } from './minibar/charging.ts'
import { minibarConfiguration } from './minibar/configuration.ts'
import { minibarReports } from './minibar/reports.ts'
import { dayList } from './paper/dayList.ts'
import { dayReport } from './paper/dayReport.ts'
import { workExport } from './paper/workExport.ts'
import { labelRoutes } from './labelRoutes.ts'
import { planToday } from './planning/planDay.ts'
import { pmsFieldRoutes } from './pms/fieldRoutes.ts'
import { outside } from './pms/outside.ts'
import { setup } from './setup.ts'
import { tags } from './tags/index.ts'
import { statusChanges } from './statusChanges.ts'
import { workLists } from './workLists.ts'
import { workTimes } from './workTimes.ts'

/** Rooms that are cleaned and inspected, and machines that are maintained. */
export function operations(app: FastifyInstance) {
  setup(app)
  workLists(app)
  statusChanges(app)
  details(app)
  workActions(app)
  workTimes(app)
  tags(app)
  minibarCharging(app)
  minibarConfiguration(app)
  minibarReports(app)
  dayList(app)
  dayReport(app)
  workExport(app)
  labelRoutes(app)
  pmsFieldRoutes(app)
  assets(app)
  checklistRoutes(app, workChecklists)
  everyMinute(app, 'Looking after the rooms', () => {
    for (const system of outside.systems) system.bringNews(app.db)
    planToday(app.db)
  })
}
