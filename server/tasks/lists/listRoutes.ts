import { hasValue } from '../../../api/common.ts'
import type { TaskListAnswer, TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { toolsOf } from '../../core/org/tools.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { taskEditRoute } from '../changing/edit.ts'
import { guestsList, repairsList, tasksList, toolList, type TaskList } from '../taskLists.ts'
import { taskEvents } from '../reading/record.ts'
import { readOccurrencesForList } from '../rows.ts'
import { findCurrentTasks } from './findCurrentTasks.ts'
import { findTasks } from './findTasks.ts'
import { listRequest } from './listFilters.ts'
import { listReaderOf } from './listSources.ts'

/** Routes for the lists and forms of tasks, repairs, guest requests and tools. */
export function taskListRoutes(app: FastifyInstance) {
  const { db } = app

  function answer(request: FastifyRequest, list: TaskList, body: TaskListRequest): TaskListAnswer {
    const session = sessionOf(request)
    const reader = listReaderOf(db, session, list)
    const eventsOf = (eventIDs: number[]) => taskEvents(db, session.userID, readOccurrencesForList(db, eventIDs))
    if (hasValue(body.currentOnly)) {
      return { success: true, events: eventsOf(findCurrentTasks(db, list, reader, body)), showMore: false }
    }
    const { eventIDs, next, showMore } = findTasks(db, list, reader, body)
    return { success: true, events: eventsOf(eventIDs), next, showMore }
  }

  const paths = { 'tasks2.json': tasksList, 'tasks2/repairs.json': repairsList, 'guestRequest.json': guestsList }
  for (const [path, list] of Object.entries(paths)) {
    app.post(`/${path}`, { schema: { body: listRequest } }, request => answer(request, list, request.body))
  }

  // Tools are defined in the database, so their paths aren't known in advance.
  const findTool = (request: FastifyRequest) => {
    const { baseCtrl } = request.params as { baseCtrl: string }
    return toolsOf(db).find(tool => tool.baseCtrl === baseCtrl)
  }
  const preValidation = async (request: FastifyRequest) => {
    if (!findTool(request)) throw new HttpError(404, 'Not Found')
  }
  app.post('/:baseCtrl.json', { preValidation, schema: { body: listRequest } }, request =>
    answer(request, toolList(findTool(request)!), request.body),
  )
  taskEditRoute(app, '/tasks2/edit')
  taskEditRoute(app, '/:baseCtrl/edit', preValidation)
}
