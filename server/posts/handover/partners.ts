import type { Id } from '../../../api/common.ts'
import type { DoActionAnswer, DoActionRequest, RunJobAnswer } from '../../../api/posts/handovers.ts'
import type { FastifyInstance } from 'fastify'
import { setTimeout } from 'node:timers/promises'
import { sessionOf } from '../../core/house/access.ts'
import { id, record, text } from '../../core/requests/schemas.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { hour, minute, unixNow } from '../../core/time/time.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { postRow } from '../rows.ts'
import { findJob, orderJob, partnerOf, type JobRow } from './jobs.ts'
import { inTime, NotDone, outside } from './outside.ts'

/** So long an app waits for a partner, in milliseconds; then it asks again. */
const patience = 20_000

/** What partners do with handovers. */
export function partners(app: FastifyInstance) {
  const { db } = app
  const open = (request: Parameters<typeof sessionOf>[0], ID: Id = 0) =>
    openEntry(request, { kind: 'handover', ID: Number(ID), dayID: 0 })

  app.get('/api/partner', () => ({ success: true, partners: [] }))

  app.post(
    '/api/doAction',
    {
      schema: {
        body: record<DoActionRequest>(
          {
            itemType: { const: 'handover' },
            itemID: id,
            actionType: text(100, 1),
            fields: { anyOf: [{ type: 'object' }, { type: 'array', maxItems: 0 }] },
          },
          { lastJobID: id },
        ),
      },
    },
    (request): DoActionAnswer => {
      const { itemID } = request.body
      const { ID } = open(request, itemID)
      const { userID } = sessionOf(request)
      return { success: true, jobID: db.transaction(() => orderJob(db, ID, userID, request.body)) }
    },
  )

  app.post(
    '/api/runJob',
    { schema: { body: record<{ jobID: Id }>({ jobID: id }) } },
    async (request): Promise<RunJobAnswer> => {
      const job = findJob(db, Number(request.body.jobID))
      open(request, job?.postID)
      if (job!.status === 'pending') await Promise.race([run(job!), setTimeout(patience, undefined, { ref: false })])
      return { success: true, status: findJob(db, job!.ID)?.status ?? 'failed' }
    },
  )

  const running = new Map<number, Promise<void>>()
  /** However often it is asked for. */
  function run(job: JobRow): Promise<void> {
    const work =
      running.get(job.ID) ??
      carryOut(job)
        .catch(err => app.log.error({ err }, 'What a partner did could not be kept'))
        .finally(() => running.delete(job.ID))
    running.set(job.ID, work)
    return work
  }

  async function carryOut({ ID, postID, action, fields, createTime }: JobRow) {
    const { apiType = '', reference = '' } = partnerOf(postRow(db, postID)!) ?? {}
    // Of several attempts, one that was late may have done it.
    const end = (status: 'done' | 'failed', results: string[]) =>
      db.run(
        "UPDATE partnerJobs SET status = ?, results = ? WHERE ID = ? AND status != 'done'",
        status,
        JSON.stringify(results.map(cleanHtml)),
        ID,
      )
    try {
      const partner = outside.partners.get(apiType)
      if (!partner) throw new Error('The partner is not connected')
      const results = partner.run({ ID, reference, action, fields: JSON.parse(fields) })
      await inTime(results.then(given => end('done', given)))
    } catch (error) {
      if (error instanceof NotDone) end('failed', [error.message])
      // It may have arrived or not, so nobody starts another one meanwhile.
      else if (createTime < unixNow() - hour) end('failed', [])
    }
  }

  // The app runs a job right after it was ordered. What is left over was given up by a phone, or by a server that ended.
  everyMinute(app, 'Running jobs of partners', () => {
    const left = db.all<JobRow>(
      "SELECT * FROM partnerJobs WHERE status = 'pending' AND createTime < ?",
      unixNow() - minute,
    )
    for (const job of left) void run(job)
  })
}
