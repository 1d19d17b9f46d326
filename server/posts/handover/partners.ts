import type { Id } from '../../../api/common.ts'
import type { DoActionAnswer, DoActionRequest, RunJobAnswer } from '../../../api/posts/handovers.ts'
import type { FastifyInstance } from 'fastify'
import { setTimeout } from 'node:timers/promises'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { requireEntry } from '../../entries/requireEntry.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { postRow } from '../rows.ts'
import { findJob, createJob, partnerOf, type JobRow } from './jobs.ts'
import { withTimeout, FinalRejection, externalSystems } from './partnerConnectors.ts'

/** How long a request waits for a partner, in milliseconds. Then the app asks again. */
const maxWaitMs = 20_000

/**
 * Sends a job to the partner, and stores the results. If the partner can't be reached, the job stays pending, and is
 * sent again later.
 */
async function execute(db: Database, job: JobRow) {
  const { apiType = '', reference = '' } = partnerOf(postRow(db, job.postID)!) ?? {}
  const partner = externalSystems.partners.get(apiType)
  if (!partner) return failIfExpired(db, job)
  try {
    const { ID, action, fields } = job
    const response = partner.run({ ID, reference, action, fields: JSON.parse(fields) })
    // Results that arrive after the timeout are stored, too.
    await withTimeout(response.then(results => endJob(db, job, 'done', results)))
  } catch (error) {
    if (error instanceof FinalRejection) endJob(db, job, 'failed', [error.message])
    else failIfExpired(db, job)
  }
}

/**
 * Ends a job that has been pending for an hour. Until then, nobody can start another one, since the partner may have
 * carried out the action.
 */
function failIfExpired(db: Database, job: JobRow) {
  if (job.createTime < unixNow() - secondsPerHour) endJob(db, job, 'failed', [])
}

function endJob(db: Database, { ID }: JobRow, status: 'done' | 'failed', results: string[]) {
  // Don't overwrite "done": an earlier attempt may have succeeded late.
  db.run(
    "UPDATE partnerJobs SET status = ?, results = ? WHERE ID = ? AND status != 'done'",
    status,
    JSON.stringify(results.map(cleanHtml)),
    ID,
  )
}

/** Routes for the actions that external partners carry out for a handover. */
export function partnerRoutes(app: FastifyInstance) {
  const { db } = app
  const requireHandover = (request: Parameters<typeof sessionOf>[0], ID: Id = 0) =>
    requireEntry(request, { kind: 'handover', ID: Number(ID), dayID: 0 })

  app.get('/api/partner', () => ({ success: true, partners: [] }))

  app.post(
    '/api/doAction',
    {
      schema: {
        body: objectSchema<DoActionRequest>(
          {
            itemType: { const: 'handover' },
            itemID: idSchema,
            actionType: stringSchema(100, 1),
            fields: { anyOf: [{ type: 'object' }, { type: 'array', maxItems: 0 }] },
          },
          { lastJobID: idSchema },
        ),
      },
    },
    (request): DoActionAnswer => {
      const { ID } = requireHandover(request, request.body.itemID)
      const { userID } = sessionOf(request)
      const jobID = db.transaction(() => createJob(db, ID, userID, request.body))
      return { success: true, jobID }
    },
  )

  app.post(
    '/api/runJob',
    { schema: { body: objectSchema<{ jobID: Id }>({ jobID: idSchema }) } },
    async (request): Promise<RunJobAnswer> => {
      const job = findJob(db, Number(request.body.jobID))
      // Throws if there is no such job, too.
      requireHandover(request, job?.postID)
      const { ID, status } = job!
      if (status === 'pending') await Promise.race([run(job!), setTimeout(maxWaitMs, undefined, { ref: false })])
      const jobAfterRun = findJob(db, ID)
      return { success: true, status: jobAfterRun?.status ?? 'failed' }
    },
  )

  const runningJobs = new Map<number, Promise<void>>()
  /** Runs a partner job. Simultaneous calls for the same job share one run. */
  function run(job: JobRow): Promise<void> {
    const currentRun = runningJobs.get(job.ID)
    if (currentRun) return currentRun
    const newRun = execute(db, job)
      .catch(err => app.log.error({ err }, 'The result of a partner job could not be stored'))
      .finally(() => runningJobs.delete(job.ID))
    runningJobs.set(job.ID, newRun)
    return newRun
  }

  // The app runs a job right after creating it. This continues jobs that were left over when a phone or the server
  // stopped.
  everyMinute(app, 'Running partner jobs', () => {
    const interrupted = db.all<JobRow>(
      "SELECT * FROM partnerJobs WHERE status = 'pending' AND createTime < ?",
      unixNow() - secondsPerMinute,
    )
    for (const job of interrupted) void run(job)
  })
}
