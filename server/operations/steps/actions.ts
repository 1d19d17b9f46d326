import type { Answer, Id } from '../../../api/common.ts'
import type { LabelAssignments } from '../../../api/operations/works/labels.ts'
import type { StepAnswer, StepRequest } from '../../../api/operations/works/records.ts'
import { housekeepingStatuses, type HousekeepingStatus } from '../../../api/roomStates.ts'
import { isFinished, workStatuses, workSteps } from '../../../api/operations/works/steps.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import { tapTime } from '../../core/requests/tapTime.ts'
import { setReaderFlag } from '../../entries/readers.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { timeRemaining } from './details.ts'
import { setRoomStatus } from './roomStatus.ts'
import { applyStep } from './applyStep.ts'
import { idsSchema, openAvailableWork, openWork, requireWorkAccess } from '../works/openWork.ts'
import { checkpointsOf } from '../works/records.ts'
import { findWork, workRef, readUnits, type UnitRow } from '../works/rows.ts'
import { writeLabels } from '../labels/workLabels.ts'

/** Applies a step to a work, such as "done". */
function takeStep(request: FastifyRequest<{ Body: StepRequest }>): StepAnswer {
  const { db } = request.server
  const time = tapTime(request)
  const work = openAvailableWork(request, request.body.workID, time)
  const { status: step, result, seen, questCount = Infinity } = request.body
  // Reject the "done" if checkpoints were added that this user hasn't seen yet.
  if (step === 'done' && !isFinished(work.status) && checkpointsOf(db, work) > questCount) {
    throw new HttpError(409, 'This work has changed in the meantime')
  }
  const { userID } = sessionOf(request)
  applyStep(db, work, step, userID, { result: result && cleanHtml(result), seen, time })
  const changedWork = findWork(db, work.ID)!
  return { success: true, timeRemaining: timeRemaining(db, changedWork), since: changedWork.since ?? undefined }
}

interface RoomStatusRequest {
  fromWorkID?: Id | null
  unitID: Id | Id[]
  housekeepingStatus: HousekeepingStatus
}

/** Sets the status of rooms. The overview can send several at once, and rooms that have no work. */
function changeRoomStatus(request: FastifyRequest<{ Body: RoomStatusRequest }>): Answer & { newWorkCreated?: Id } {
  const { db } = request.server
  const { unitID, housekeepingStatus } = request.body
  const unitIDs = new Set([unitID].flat().map(Number))
  const units = readUnits(db, unitIDs)
  const quorlID = requireWorkAccess(request, units[0]?.quorlID ?? 0, 'housekeeping', 'manage')
  const isRoomOfHotel = (unit: UnitRow) => unit.quorlID === quorlID && unit.type === 'location'
  if (units.length < unitIDs.size || !units.every(isRoomOfHotel)) throw new HttpError(400, 'This no longer exists.')

  const newWorks = setRoomStatus(db, units, housekeepingStatus, sessionOf(request).userID)
  const newCleaning = newWorks.find(({ routineType }) => routineType === 'housekeeping')
  return { success: true, newWorkCreated: newCleaning?.ID }
}

/** Routes for the actions of users on the works of rooms and machines. */
export function workStepRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/allocatedWork/status',
    {
      schema: {
        body: objectSchema<StepRequest>(
          { workID: idSchema, status: { enum: workSteps } },
          {
            result: stringSchema(100_000),
            seen: { enum: workStatuses },
            questCount: { type: 'integer', minimum: 0 },
            createTime: timeSchema,
          },
        ),
      },
    },
    takeStep,
  )

  app.post(
    '/housekeeping/work/observe',
    {
      schema: {
        body: objectSchema<{ workID: Id; observe: boolean }>({ workID: idSchema, observe: { type: 'boolean' } }),
      },
    },
    (request): Answer & { ownRole: string[] } => {
      const { observe } = request.body
      const work = openWork(request, request.body.workID)
      setReaderFlag(db, workRef(work), sessionOf(request).userID, 'isObserver', observe)
      return { success: true, ownRole: observe ? ['observer'] : [] }
    },
  )

  const labelIDsSchema = { type: 'array', items: idSchema, maxItems: 1000 }
  app.post(
    '/housekeeping/work/assignLabels',
    {
      schema: {
        body: objectSchema<{ workID: Id; works: LabelAssignments }>({
          workID: idSchema,
          works: {
            type: 'object',
            maxProperties: 10,
            additionalProperties: objectSchema({ workLabels: labelIDsSchema }, { before: labelIDsSchema }),
          },
        }),
      },
    },
    (request): Answer => {
      const work = openWork(request, request.body.workID)
      db.transaction(() => writeLabels(db, work, request.body.works, sessionOf(request).userID))
      return { success: true }
    },
  )

  app.post(
    '/housekeeping/workUnit/setStatus',
    {
      schema: {
        body: objectSchema<RoomStatusRequest>(
          { unitID: idsSchema, housekeepingStatus: { enum: housekeepingStatuses } },
          { fromWorkID: optionalIdSchema },
        ),
      },
    },
    changeRoomStatus,
  )
}
