import type { FastifyInstance } from 'fastify'
import { readFile } from 'node:fs/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import { isActiveUserSql } from '../../core/accounts/sessions.ts'
import { enforceMailLimit } from '../../core/sending/mailLimit.ts'
import { undeliveredMail, cancelMail } from '../../core/sending/outbox.ts'
import type { Database } from '../../core/data/database.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { contentTypeOf } from './contentType.ts'
import { saveInArticle } from './saveInArticle.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'

/** The key of a report's email to this address in the outbox. */
const mailKey = ({ ID }: RunRow, address: string) => `report-${ID}-${hashOf(address).slice(0, 20)}`

const mailedTo = (run: RunRow) => JSON.parse(run.mailedTo) as string[]

const joinAddresses = (addresses: string[], { locale }: Texts) => new Intl.ListFormat(locale).format(addresses)

/** Finds the user with this email address. A successor may have taken over the address of a user who has left. */
const userByAddress = (db: Database, address: string) =>
  db.get<{ ID: number; hasLeft: 0 | 1 }>(
    `SELECT ID, NOT ${isActiveUserSql} AS hasLeft FROM users
     WHERE email = ? COLLATE NOCASE ORDER BY hasLeft, ID LIMIT 1`,
    address,
  )

/**
 * Returns the addresses that haven't got the report yet. Those of users who have left are returned separately: they
 * stay on the list, because the users may return, but get no email.
 */
function recipientsOf(db: Database, run: RunRow, recipientEmails: string) {
  const mailedAddresses = mailedTo(run)
  const remainingAddresses = recipientEmails.split(';').filter(address => !mailedAddresses.includes(address))
  return Map.groupBy(remainingAddresses, address => (userByAddress(db, address)?.hasLeft ? 'left' : 'here'))
}

/** Returns a text that explains which recipients haven't got the report. It is empty if all have. */
export function deliveryProblems(
  app: FastifyInstance,
  run: RunRow & Pick<ScheduleRow, 'recipientEmails'>,
  texts: Texts,
): string {
  const addressesByState = Map.groupBy(mailedTo(run), address => undeliveredMail(app, mailKey(run, address)))
  const refused = addressesByState.get('refused')
  const waiting = addressesByState.get('waiting')
  const usersWhoLeft = recipientsOf(app.db, run, run.recipientEmails).get('left')
  const { t } = texts
  const problems: string[] = []
  if (refused) {
    problems.push(t('The mail server rejected %addresses.', 'report', { '%addresses': joinAddresses(refused, texts) }))
  }
  if (waiting) {
    problems.push(t('Still on its way to %addresses.', 'report', { '%addresses': joinAddresses(waiting, texts) }))
  }
  if (usersWhoLeft) {
    problems.push(texts.labelled(t('No longer works here', 'user'), joinAddresses(usersWhoLeft, texts)))
  }
  return problems.join(' ')
}

/** Recipients who are added to a schedule also get its latest reports, if these are no older than this. */
const maxAgeSeconds = 3 * secondsPerDay

/**
 * Cancels undelivered emails to addresses that were removed from a schedule, and sends these reports to the new
 * addresses instead.
 */
export function redirectMails(app: FastifyInstance, schedule: Pick<ScheduleRow, 'ID' | 'recipientEmails'>) {
  const { db } = app
  const recipients = schedule.recipientEmails.split(';')
  const runs = db.all<RunRow>(
    "SELECT * FROM reportRuns WHERE scheduleID = ? AND mailedTo != '[]' AND time > ?",
    schedule.ID,
    unixNow() - maxAgeSeconds,
  )
  for (const run of runs) {
    const cancelledAddresses = mailedTo(run).filter(
      address => !recipients.includes(address) && undeliveredMail(app, mailKey(run, address)),
    )
    if (!cancelledAddresses.length) continue
    for (const address of cancelledAddresses) cancelMail(app, mailKey(run, address))
    const remainingAddresses = mailedTo(run).filter(address => !cancelledAddresses.includes(address))
    const changes: Partial<RunRow> = { mailedTo: JSON.stringify(remainingAddresses) }
    // In this state, the report is delivered again, to the recipients who haven't got it.
    if (schedule.recipientEmails) changes.state = 'made'
    db.update('reportRuns', run.ID, changes)
  }
}

async function sendMail(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const mailedAddresses = mailedTo(run)
  const recipients = recipientsOf(app.db, run, schedule.recipientEmails).get('here') ?? []
  enforceMailLimit(app.db, schedule.createrID, recipients.length, 'ofReports')
  const filename = run.fileTitle!
  const content = (await readFile(reportFile(app, run))).toString('base64')
  const contentType = contentTypeOf(filename)
  const mail = {
    subject: schedule.reportName,
    attachments: [{ filename, contentType, content, encoding: 'base64' as const }],
  }
  // Send an email to each address, so that an invalid one doesn't affect the others.
  for (const to of recipients) {
    const { t } = textsFor(app.db, userByAddress(app.db, to)?.ID ?? schedule.createrID)
    const text = t('The report "%name" is attached.', 'report', { '%name': schedule.reportName })
    await app.sendMail({ to, text, ...mail }, mailKey(run, to))
    mailedAddresses.push(to)
    app.db.update('reportRuns', run.ID, { mailedTo: JSON.stringify(mailedAddresses) })
  }
}

/**
 * Delivers a report by email or as an article, depending on its schedule. In any case, it is listed among the
 * documents.
 */
export async function deliver(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const markDone = () => void app.db.update('reportRuns', run.ID, { state: 'done' })
  if (schedule.outputAs === 'article') {
    // Marks the run as done in the same transaction, so that a crash can't create the version twice.
    await saveInArticle(app, run, schedule, markDone)
    return
  }
  if (schedule.outputAs === 'email') await sendMail(app, run, schedule)
  markDone()
}
