import type { Answer } from '../../../api/common.ts'
import type { AbsenceList, AbsenceRecord } from '../../../api/account/settings.ts'
import type { FastifyInstance } from 'fastify'
import { directoryQuorls } from '../../core/org/directory.ts'
import { quorlsWithArea } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { unixNow } from '../../core/time/time.ts'
import { setAbsence } from './absencePlan.ts'

export function absenceRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/user/absence.json', { config: { staysOpen: true } }, (request): AbsenceList => {
    const session = sessionOf(request)
    const quorlIDs = quorlsWithArea(db, session.userID, directoryQuorls(db, session).quorlIDs, 'noMembers')
    const absent = db.all<AbsenceRecord & { userID: number }>(
      `SELECT userID, startTime, endTime, timezone FROM absences
         JOIN users ON users.ID = userID JOIN quorls ON quorls.ID = homequorlID
       WHERE ?1 BETWEEN startTime AND endTime AND (userID = ?3 OR EXISTS (
         SELECT 1 FROM memberships
         WHERE memberships.userID = absences.userID AND isActivated != '0'
           AND quorlID IN (SELECT value FROM json_each(?2))))`,
      unixNow(),
      JSON.stringify(quorlIDs),
      session.userID,
    )
    return { success: true, absence: Object.fromEntries(absent.map(({ userID, ...times }) => [userID, times])) }
  })

  app.get('/user/endAbsence', { config: { staysOpen: true, changes: true } }, (request): Answer => {
    const { userID } = sessionOf(request)
    // Only end a current absence. If it has already ended, which the device may not know yet, an absence planned for
    // later must stay.
    const isAway = db.get('SELECT 1 FROM absences WHERE userID = ? AND startTime <= ?', userID, unixNow())
    if (isAway) db.transaction(() => setAbsence(db, userID))
    return { success: true }
  })
}
