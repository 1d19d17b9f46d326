import type { Answer } from '../../api/common.ts'
import { ideaColors, type IdeaStatus, type NewIdeaStatusRequest } from '../../api/posts/ideas.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { unixNow } from '../core/time/time.ts'
import { editConflict } from '../entries/editing/edits.ts'
import { recordActivity, notify } from '../entries/notifications/notify.ts'
import { requireEntry } from '../entries/requireEntry.ts'
import { notifiedUsers } from '../entries/readers.ts'
import { beginning, cleanHtml, hasContent } from '../entries/richText.ts'
import { rightsOn } from './rights.ts'
import { optionsOf, postRow, type PostRow } from './rows.ts'

const maxReasonLength = 100_000

/** Returns the status history of an idea, newest first. */
export const stepsOf = (db: Database, { ID }: Pick<PostRow, 'ID'>) =>
  db.all<IdeaStatus & { createrID: number }>(
    'SELECT status, text AS reason, createrID, createTime FROM ideaSteps WHERE postID = ? ORDER BY ID DESC',
    ID,
  )

/** Sets the status of an idea. Call this inside a transaction. */
export function addStep(db: Database, post: PostRow, { status, reason, createrID, createTime }: IdeaStatus) {
  db.insert('ideaSteps', { postID: post.ID, status, text: reason, createrID, createTime })
  const options = JSON.stringify({ ...optionsOf(post), currentStatus: status })
  db.update('posts', post.ID, { options, lastAction: createTime })
}

export function ideaStepRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/ideas/submitNewStatus',
    {
      schema: {
        body: objectSchema<NewIdeaStatusRequest>(
          { ideaID: idSchema, newStatus: { enum: ideaColors }, reason: stringSchema(maxReasonLength) },
          { knownSteps: { type: 'integer' } },
        ),
      },
    },
    (request): Answer => {
      const { ideaID, newStatus, reason, knownSteps = Infinity } = request.body
      const { userID } = sessionOf(request)
      const entry = requireEntry(request, { kind: 'idea', ID: Number(ideaID), dayID: 0 })
      const post = postRow(db, entry.ID)!
      if (!rightsOn(db, post, userID).state) throw new HttpError(403, 'You don’t have permission to do this.')
      if (!hasContent(reason)) throw new HttpError(400, 'Please enter a reason')
      const newStep = { status: newStatus, reason: cleanHtml(reason), createrID: userID, createTime: unixNow() }
      const previousSteps = stepsOf(db, post)
      const [lastStep] = previousSteps
      // Nothing has changed, or the form was sent again after a lost response.
      if (lastStep?.status === newStatus && lastStep.reason === newStep.reason) return { success: true }
      // Somebody else has set a status that the user didn't see.
      if (previousSteps.length > knownSteps) throw editConflict()
      db.transaction(() => {
        addStep(db, post, newStep)
        const entryActivity = { entry, userID, action: 'decide' as const, text: beginning(newStep.reason) }
        recordActivity(db, entryActivity)
        const recipients = notifiedUsers(db, entry).filter(ID => entry.mayRead(ID))
        notify(db, entryActivity, recipients)
      })
      return { success: true }
    },
  )
}
