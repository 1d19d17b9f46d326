import type { Answer, Id } from '../../api/common.ts'
import type { RoomHistoryRow, WorkFlag } from '../../api/works/records.ts'
import { workStatusPhrase, type Phrase } from '../../api/works/statusTexts.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { inPieces, makeAside } from '../core/aside.ts'
import { known, type Database } from '../core/database.ts'
import { readDay, type Day } from '../core/localTime.ts'
import { namesOf } from '../core/names.ts'
import { timezoneOf } from '../core/people.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record, text } from '../core/schemas.ts'
import { textsFor } from '../core/texts.ts'
import { plainText } from '../entries/richText.ts'
import { routinesOf, settingsOf } from './module.ts'
import { openWork } from './openWork.ts'
import { reachIn } from './rights.ts'
import { findUnit, type WorkRow } from './rows.ts'

const mostRows = 20_000
const atOnce = 500

/** What was done where this work is. Of others' works only those read who oversee them. */
function historyOf(db: Database, work: WorkRow, first: Day, last: Day, readerID: number): RoomHistoryRow[] {
  const { all } = reachIn(db, readerID, work.quorlID, work.flavour)
  return db
    .all<Omit<RoomHistoryRow, 'flags'> & { flags: string }>(
      `SELECT newStatus, createTime, coalesce(workChanges.userID, 0) AS userID, result, workID, routines.name AS routineName,
         routines.type AS routineType, flags
       FROM works JOIN workChanges ON workID = works.ID JOIN routines ON routines.ID = routineID
       WHERE unitID = ?1 AND works.flavour = ?2 AND day BETWEEN ?3 AND ?4 AND (?5 OR works.userID = ?6 OR works.ID = ?7)
       ORDER BY createTime DESC, workChanges.ID DESC LIMIT ?8`,
      work.unitID,
      work.flavour,
      first,
      last,
      all ? 1 : 0,
      readerID,
      work.ID,
      mostRows,
    )
    .map(row => ({ ...known(row), flags: row.flags.split(',').filter(Boolean) as WorkFlag[] }))
}

function dayOfText(written: string): Day {
  const day = readDay(written)
  if (day === undefined) throw new Refusal(400, 'Bad Request')
  return day
}

/** What happened in a room or with a machine. */
export function history(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: { workID: Id; date: string } }>(
    '/housekeeping/history',
    { schema: { body: record({ workID: id, date: text(10, 1) }) } },
    (request): Answer & { historyData: RoomHistoryRow[] } => {
      const work = openWork(request, request.body.workID)
      const day = dayOfText(request.body.date)
      return { success: true, historyData: historyOf(db, work, day, day, sessionOf(request).userID) }
    },
  )

  app.post<{ Body: { workID: Id; startDate: string; endDate: string } }>(
    '/housekeeping/historyExport',
    { schema: { body: record({ workID: id, startDate: text(10, 1), endDate: text(10) }) } },
    async (request, reply) => {
      const { workID, startDate, endDate } = request.body
      const work = openWork(request, workID)
      const first = dayOfText(startDate)
      const { userID } = sessionOf(request)
      const rows = historyOf(db, work, first, endDate ? dayOfText(endDate) : first, userID)

      const texts = textsFor(db, userID)
      const { t } = texts
      const names = namesOf(db, { people: rows.map(row => row.userID) }, texts, timezoneOf(db, userID))
      const house = {
        wording: settingsOf(db, work.quorlID, work.flavour).wording,
        inspects: routinesOf(db, work.quorlID, work.flavour).some(one => one.type === 'inspection' && one.isEnabled),
      }
      const shown = (phrase?: Phrase) => (phrase ? (phrase.isFixed ? phrase.text : t(phrase.text, 'housekeeping')) : '')
      const room = findUnit(db, work.unitID)!.name
      const cells = ({ newStatus, createTime, routineName, result = '', ...row }: RoomHistoryRow) => [
        names.clock(createTime),
        room,
        routineName,
        newStatus === 'abort'
          ? t('Aborted', 'housekeeping')
          : shown(workStatusPhrase({ ...row, workStatus: newStatus }, house)),
        names.person(row.userID),
        plainText(result),
      ]
      async function* parts() {
        for await (const piece of inPieces(rows, atOnce)) yield piece.map(cells)
      }
      const columns = [
        { label: t('Time', 'housekeeping'), width: 18 },
        { label: t('Room', 'housekeeping'), width: 14 },
        { label: t('Work', 'housekeeping'), width: 20 },
        { label: t('State', 'housekeeping'), width: 26 },
        { label: t('Name', 'housekeeping'), width: 24 },
        { label: t('Result', 'housekeeping'), width: 50 },
      ]
      const sheet = await makeAside(
        'makeSheet',
        { format: 'xlsx', locale: texts.locale, columns, asAnswer: true },
        parts(),
      )
      return reply.type('text/plain').send(sheet)
    },
  )
}
