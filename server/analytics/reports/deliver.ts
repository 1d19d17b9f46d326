import type { FastifyInstance } from 'fastify'
import { readFile } from 'node:fs/promises'
import { countMails } from '../../core/sending/allowance.ts'
import { textsFor } from '../../core/texts.ts'
import { contentTypeOf } from './contentType.ts'
import { intoArticle } from './intoArticle.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'

/** By which the outbox knows a report's mail. */
export const mailKey = ({ ID }: Pick<RunRow, 'ID'>) => `report-${ID}`

async function sendMail(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const { t } = textsFor(app.db, schedule.createrID)
  const recipients = schedule.recipientEmails.split(';')
  countMails(app.db, schedule.createrID, recipients.length, 'ofReports')
  const filename = run.fileTitle!
  const content = (await readFile(reportFile(app, run))).toString('base64')
  const contentType = contentTypeOf(filename)
  const mail = {
    to: recipients.join(', '),
    subject: schedule.reportName,
    text: t('You find the report "%name" in the attachment.', 'report', { '%name': schedule.reportName }),
    attachments: [{ filename, contentType, content, encoding: 'base64' as const }],
  }
  await app.sendMail(mail, mailKey(run))
}

/** Takes a file to where it is wanted. Among the documents it lies in any case. */
export async function deliver(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const note = () => void app.db.update('reportRuns', run.ID, { state: 'done' })
  if (schedule.outputAs === 'article') return intoArticle(app, run, schedule, note)
  if (schedule.outputAs === 'email') await sendMail(app, run, schedule)
  note()
}
