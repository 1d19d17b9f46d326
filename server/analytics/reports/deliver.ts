import type { FastifyInstance } from 'fastify'
import { readFile } from 'node:fs/promises'
import { textsFor } from '../../core/texts.ts'
import { reportFile, type RunRow } from './runs.ts'
import type { ScheduleRow } from './schedules.ts'

/** By which the outbox knows a report's mail. */
export const mailKey = ({ ID }: Pick<RunRow, 'ID'>) => `report-${ID}`

const contentTypes: Record<string, string> = {
  pdf: 'application/pdf',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

async function sendMail(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const { t } = textsFor(app.db, schedule.createrID)
  const filename = run.fileTitle!
  const content = (await readFile(reportFile(app, run))).toString('base64')
  const contentType = contentTypes[filename.split('.').at(-1)!]!
  const mail = {
    to: schedule.recipientEmails.split(';').join(', '),
    subject: schedule.reportName,
    text: t('You find the report "%name" in the attachment.', 'report', { '%name': schedule.reportName }),
    attachments: [{ filename, contentType, content, encoding: 'base64' as const }],
  }
  await app.sendMail(mail, mailKey(run))
}

/** Takes a file to where it is wanted. Among the documents it lies in any case. */
export async function deliver(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  if (schedule.outputAs === 'email') await sendMail(app, run, schedule)
  app.db.update('reportRuns', run.ID, { state: 'done' })
}
