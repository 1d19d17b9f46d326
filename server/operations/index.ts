import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../checklists/routes.ts'
import { inSteps, nextStep } from '../core/aside/inSteps.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { workActions } from './steps/actions.ts'
import { assets } from './assets/index.ts'
import { workChecklists } from './steps/checklistHost.ts'
import { details } from './steps/details.ts'
import { endForgotten } from './times/forgottenTimes.ts'
import { history } from './history.ts'
import { labelRoutes } from './labels/labelRoutes.ts'
import { minibars } from './minibar/index.ts'
import { workPapers } from './paper/index.ts'
import { passOn } from './steps/passOn.ts'
import { planToday } from './planning/planDay.ts'
import { pmsFieldRoutes } from './pms/fieldRoutes.ts'
import { forgetGuests } from './pms/guests.ts'
import { outside } from './pms/outside.ts'
import { followStayLists } from './pms/stayLists.ts'
import { setup } from './setup.ts'
import { statusChanges } from './steps/statusChanges.ts'
import { tags } from './tags/index.ts'
import { workLists } from './workLists.ts'
import { workTimes } from './times/workTimes.ts'

/** Rooms that are cleaned and inspected, and machines that are maintained. */
export function operations(app: FastifyInstance) {
  setup(app)
  workLists(app)
  statusChanges(app)
  details(app)
  workActions(app)
  passOn(app)
  history(app)
  workTimes(app)
  workPapers(app)
  labelRoutes(app)
  pmsFieldRoutes(app)
  minibars(app)
  assets(app)
  tags(app)
  checklistRoutes(app, workChecklists)
  followStayLists(app)
  const goOn = inSteps(app, 'Moving guests and planning the day', () =>
    nextStep([...outside.systems.map(({ bringNews }) => bringNews), planToday], step => step(app.db)),
  )
  everyMinute(app, 'Looking after the rooms', () => {
    // At its turn, which comes whatever fails here.
    void goOn()
    endForgotten(app.db)
    forgetGuests(app.db)
  })
}
