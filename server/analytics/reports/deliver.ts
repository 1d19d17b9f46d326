import type { FastifyInstance } from 'fastify'
import { readFile } from 'node:fs/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import { worksSomewhere } from '../../core/accounts/sessions.ts'
import { countMails } from '../../core/sending/allowance.ts'
import { missedMail, takeBackMail } from '../../core/sending/outbox.ts'
import type { Database } from '../../core/data/database.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { day, unixNow } from '../../core/time/time.ts'
import { contentTypeOf } from './contentType.ts'
import { intoArticle } from './intoArticle.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'

/** By which the outbox knows a report's mail to this address. */
const mailKey = ({ ID }: RunRow, address: string) => `report-${ID}-${hashOf(address).slice(0, 20)}`

const mailedTo = (run: RunRow) => JSON.parse(run.mailedTo) as string[]

const among = (addresses: string[], { locale }: Texts) => new Intl.ListFormat(locale).format(addresses)

/** Whose address it is. A successor may have taken it over from somebody who has left. */
const personAt = (db: Database, address: string) =>
  db.get<{ ID: number; hasLeft: 0 | 1 }>(
    `SELECT ID, NOT ${worksSomewhere} AS hasLeft FROM users
     WHERE email = ? COLLATE NOCASE ORDER BY hasLeft, ID LIMIT 1`,
    address,
  )

/** To whom it has yet to go. Whoever has left stays among them, since she may come back, and is sent nothing. */
const recipientsOf = (db: Database, run: RunRow, recipientEmails: string) =>
  Map.groupBy(
    recipientEmails.split(';').filter(address => !mailedTo(run).includes(address)),
    address => (personAt(db, address)?.hasLeft ? 'left' : 'here'),
  )

/** Whom a report hasn't reached. */
export function mailTrouble(
  app: FastifyInstance,
  run: RunRow & Pick<ScheduleRow, 'recipientEmails'>,
  texts: Texts,
): string | undefined {
  const troubles = Map.groupBy(mailedTo(run), address => missedMail(app, mailKey(run, address)))
  const [waiting, refused] = [troubles.get('waiting'), troubles.get('refused')]
  const left = recipientsOf(app.db, run, run.recipientEmails).get('left')
  const { t } = texts
  return [
    refused && t('The mail server refuses %addresses.', 'report', { '%addresses': among(refused, texts) }),
    waiting && t('Still on its way to %addresses.', 'report', { '%addresses': among(waiting, texts) }),
    left && texts.labelled(t('No longer works here', 'user'), among(left, texts)),
  ]
    .filter(Boolean)
    .join(' ')
}

/** So long the reports of a schedule that changes are still of use to a new address. */
const latest = 3 * day

/**
 * Takes back the mails that haven't arrived at addresses which a schedule no longer has. Its new ones get these reports
 * in their place.
 */
export function redirectMails(app: FastifyInstance, schedule: Pick<ScheduleRow, 'ID' | 'recipientEmails'>) {
  const { db } = app
  const wanted = schedule.recipientEmails.split(';')
  const runs = db.all<RunRow>(
    "SELECT * FROM reportRuns WHERE scheduleID = ? AND mailedTo != '[]' AND time > ?",
    schedule.ID,
    unixNow() - latest,
  )
  for (const run of runs) {
    const missed = mailedTo(run).filter(one => !wanted.includes(one) && missedMail(app, mailKey(run, one)))
    if (!missed.length) continue
    for (const address of missed) takeBackMail(app, mailKey(run, address))
    const arrived = mailedTo(run).filter(address => !missed.includes(address))
    db.update('reportRuns', run.ID, {
      mailedTo: JSON.stringify(arrived),
      ...(schedule.recipientEmails && { state: 'made' }),
    })
  }
}

async function sendMail(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const known = mailedTo(run)
  const recipients = recipientsOf(app.db, run, schedule.recipientEmails).get('here') ?? []
  countMails(app.db, schedule.createrID, recipients.length, 'ofReports')
  const filename = run.fileTitle!
  const content = (await readFile(reportFile(app, run))).toString('base64')
  const contentType = contentTypeOf(filename)
  const mail = {
    subject: schedule.reportName,
    attachments: [{ filename, contentType, content, encoding: 'base64' as const }],
  }
  // One for each, so that an address that is wrong keeps nobody else from theirs.
  for (const to of recipients) {
    const { t } = textsFor(app.db, personAt(app.db, to)?.ID ?? schedule.createrID)
    const text = t('The report "%name" is attached.', 'report', { '%name': schedule.reportName })
    await app.sendMail({ to, text, ...mail }, mailKey(run, to))
    known.push(to)
    app.db.update('reportRuns', run.ID, { mailedTo: JSON.stringify(known) })
  }
}

/** Takes a file to where it is wanted. Among the documents it lies in any case. */
export async function deliver(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const note = () => void app.db.update('reportRuns', run.ID, { state: 'done' })
  if (schedule.outputAs === 'article') return intoArticle(app, run, schedule, note)
  if (schedule.outputAs === 'email') await sendMail(app, run, schedule)
  note()
}
