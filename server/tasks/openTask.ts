import type { Id } from '../../api/common.ts'
import type { TaskDeleteRequest } from '../../api/tasks/taskEditing.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { requireQuorl, sessionOf, type Asker } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { id, idOrNothing, record } from '../core/requests/schemas.ts'
import { findDay, type DayRow } from './rows.ts'
import { mayRead, rightsOn, type TaskRights } from './rights.ts'

/** By what requests name one day of an entry. */
export interface DayAddress {
  taskID: Id
  dayID?: Id | null
}

export const address = record<DayAddress>({ taskID: id }, { dayID: idOrNothing })

/** Which day is to be deleted, and whether all later ones are. */
export const deletion = record<TaskDeleteRequest>({
  editOptions: record({ taskID: id, editMode: { enum: ['onlyMe', 'future'] } }, { dayID: idOrNothing }),
})

/** One day of an entry, if this person may read it from where she is. */
export function openDay<Day extends { quorlID: number }>(
  asker: Asker,
  day: Day | undefined,
  mayRead: (db: Database, day: Day, userID: number) => boolean,
): Day {
  // The app tells the two apart.
  if (!day) throw new Refusal(404, 'NO_EVENT_FOUND', { errors: 'NO_EVENT_FOUND' })
  if (!mayRead(asker.server.db, day, sessionOf(asker).userID)) {
    throw new Refusal(403, 'no access', { errors: 'no access' })
  }
  requireQuorl(asker, day.quorlID)
  return day
}

export const openTask = (asker: Asker, { taskID, dayID }: DayAddress, find = findDay): DayRow =>
  openDay(asker, find(asker.server.db, Number(taskID), Number(dayID ?? 0)), mayRead)

/** The entry, if this person may do this with it. */
export function openTaskFor(right: keyof TaskRights, request: FastifyRequest, address: DayAddress): DayRow {
  const day = openTask(request, address)
  if (rightsOn(request.server.db, day, sessionOf(request).userID)[right]) return day
  throw new Refusal(403, 'You are not allowed to do this.')
}
