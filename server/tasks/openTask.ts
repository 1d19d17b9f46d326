import type { Id } from '../../api/common.ts'
import type { TaskDeleteRequest } from '../../api/tasks/taskEditing.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { requireQuorl, sessionOf, type RequestContext } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema } from '../core/requests/schemas.ts'
import { findOccurrence, type OccurrenceRow } from './rows.ts'
import { mayRead, rightsOn, type TaskRights } from './rights.ts'

/** Identifies one occurrence of a task in a request. */
export interface OccurrenceKey {
  taskID: Id
  dayID?: Id | null
}

export const occurrenceKeySchema = objectSchema<OccurrenceKey>({ taskID: idSchema }, { dayID: optionalIdSchema })

/** Schema of the request to delete an occurrence, alone or with all later ones. */
export const deleteBody = objectSchema<TaskDeleteRequest>({
  editOptions: objectSchema(
    { taskID: idSchema, editMode: { enum: ['onlyMe', 'future'] } },
    { dayID: optionalIdSchema },
  ),
})

/** Returns the occurrence, or throws if it doesn't exist or if the user has no access to it. */
export function requireReadAccess<Occurrence extends { quorlID: number }>(
  request: RequestContext,
  occurrence: Occurrence | undefined,
  mayRead: (db: Database, occurrence: Occurrence, userID: number) => boolean,
): Occurrence {
  // The app shows different messages for a missing entry and for missing access.
  if (!occurrence) throw new HttpError(404, 'NO_EVENT_FOUND', { errors: 'NO_EVENT_FOUND' })
  if (!mayRead(request.server.db, occurrence, sessionOf(request).userID)) {
    throw new HttpError(403, 'no access', { errors: 'no access' })
  }
  requireQuorl(request, occurrence.quorlID)
  return occurrence
}

/** Returns the occurrence of a task, or throws if it doesn't exist or the user has no access to it. */
export function openTask(
  request: RequestContext,
  { taskID, dayID }: OccurrenceKey,
  find = findOccurrence,
): OccurrenceRow {
  const occurrence = find(request.server.db, Number(taskID), Number(dayID ?? 0))
  return requireReadAccess(request, occurrence, mayRead)
}

/** Returns the task, or throws if the user lacks this right. */
export function requireTaskRight(
  right: keyof TaskRights,
  request: FastifyRequest,
  address: OccurrenceKey,
): OccurrenceRow {
  const occurrence = openTask(request, address)
  if (rightsOn(request.server.db, occurrence, sessionOf(request).userID)[right]) return occurrence
  throw new HttpError(403, 'You don’t have permission to do this.')
}
