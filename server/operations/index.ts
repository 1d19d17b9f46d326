import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { createBackgroundLoop, runNextStep } from '../core/concurrency/backgroundLoop.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { workStepRoutes } from './steps/actions.ts'
import { assets } from './assets/index.ts'
import { workChecklists } from './steps/checklistHost.ts'
import { workDetailRoutes } from './steps/details.ts'
import { endForgotten } from './times/forgottenTimes.ts'
import { workHistoryRoutes } from './history.ts'
import { labelRoutes } from './labels/labelRoutes.ts'
import { minibars } from './minibar/index.ts'
import { workReports } from './documents/index.ts'
import { assignmentRoutes } from './steps/assignmentRoutes.ts'
import { planToday } from './planning/planDay.ts'
import { pmsFieldRoutes } from './pms/fieldRoutes.ts'
import { deleteOldStays } from './pms/guests.ts'
import { pmsConnections } from './pms/pmsConnectors.ts'
import { pollStayLists } from './pms/stayLists.ts'
import { operationsSetupRoutes } from './setupRoutes.ts'
import { statusChanges } from './steps/statusChanges.ts'
import { tags } from './tags/index.ts'
import { workListRoutes } from './workLists.ts'
import { workTimeRoutes } from './times/workTimes.ts'

/** Routes and scheduled jobs for rooms, which are cleaned and inspected, and machines, which are maintained. */
export function operations(app: FastifyInstance) {
  operationsSetupRoutes(app)
  workListRoutes(app)
  statusChanges(app)
  workDetailRoutes(app)
  workStepRoutes(app)
  assignmentRoutes(app)
  workHistoryRoutes(app)
  workTimeRoutes(app)
  workReports(app)
  labelRoutes(app)
  pmsFieldRoutes(app)
  minibars(app)
  assets(app)
  tags(app)
  checklistRoutes(app, workChecklists)
  pollStayLists(app)
  const startBackgroundLoop = createBackgroundLoop(app, 'Moving guests and planning the day', () => {
    // Import the guests first: the plan depends on them.
    const steps = [...pmsConnections.systems.map(({ importChanges }) => importChanges), planToday]
    return runNextStep(steps, step => step(app.db))
  })
  everyMinute(app, 'The scheduled job for rooms', () => {
    // Runs in the background, even if one of the next steps throws.
    void startBackgroundLoop()
    endForgotten(app.db)
    deleteOldStays(app.db)
  })
}
