import type { Id } from '../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from './core/access.ts'
import { directoryChanged, visibleQuorls } from './core/directory.ts'
import { Refusal } from './core/refusal.ts'
import { isAdmin } from './core/rights.ts'
import { id, record, text } from './core/schemas.ts'
import { unixNow } from './core/time.ts'

/** Areas that can be locked for people from outside. */
const locks = [
  'noHandovers',
  'noNews',
  'noIdeas',
  'noHandbook',
  'noTasks',
  'noCalendar',
  'noRepair',
  'noGuestRequest',
  'noGlitch',
  'noMarket',
  'noMembers',
]

const changeRole = record({
  userID: id,
  role: text(50),
  externalOptions: { type: 'array', items: { enum: locks }, uniqueItems: true, nullable: true },
})

export function admin(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: { userID: Id; role: string; externalOptions: string[] | null } }>(
    '/admin/changeRole',
    { schema: { body: changeRole } },
    request => {
      const { role, externalOptions } = request.body
      const userID = Number(request.body.userID)
      const person = db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)
      // The same answer for somebody unknown: it must not tell who exists.
      if (!person || !isAdmin(db, sessionOf(request).userID, person.homequorlID)) {
        throw new Refusal(403, 'Only administrators of the home quorl may change a role')
      }
      const states = role === 'external' ? ['external', ...(externalOptions ?? [])] : []
      db.transaction(() => {
        db.run('UPDATE users SET role = ?, lastChange = ? WHERE ID = ?', role, unixNow(), userID)
        db.run(
          'UPDATE memberships SET states = ? WHERE userID = ? AND quorlID = ?',
          states.join(','),
          userID,
          person.homequorlID,
        )
        const quorls = db.all<{ quorlID: number }>('SELECT quorlID FROM memberships WHERE userID = ?', userID)
        directoryChanged(
          app,
          quorls.map(({ quorlID }) => quorlID),
        )
      })
      return { success: true }
    },
  )

  app.post<{ Body: { quorlID: Id; deviceID: string } }>(
    '/admin/requestDeviceApproval',
    { schema: { body: record({ quorlID: id, deviceID: text(200, 1) }) } },
    request => {
      const session = sessionOf(request)
      const { quorlID, deviceID } = request.body
      if (deviceID !== session.deviceID) throw new Refusal(403, 'This session belongs to another device')
      if (!visibleQuorls(db, session).locked[quorlID]) throw new Refusal(403, 'This quorl is not locked for you')
      // Asking again changes nothing, least of all a refusal.
      db.run(
        `INSERT OR IGNORE INTO devices (quorlID, deviceID, state, userID, requestTime) VALUES (?, ?, 'requested', ?, ?)`,
        Number(quorlID),
        deviceID,
        session.userID,
        unixNow(),
      )
      return { success: true }
    },
  )
}
