import type { TagCloud } from '../../api/account/settings.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { sessionOf } from '../core/org/access.ts'
import { tagCloud } from '../entries/tagCloud.ts'
import { mayRead as mayReadAppointment } from './calendar/rights.ts'
import { mayRead } from './rights.ts'

interface Tagged {
  path: string
  versions: string
  days: string
  mayRead(db: Database, occurrence: { eventID: number }, userID: number): boolean
}

const sources: Tagged[] = [
  { path: 'tasks2', versions: 'taskVersions', days: 'taskDays', mayRead },
  { path: 'calendar2', versions: 'appointmentVersions', days: 'appointmentDays', mayRead: mayReadAppointment },
]

/** Only the latest versions are searched: there are thousands after some years, and old tags are no longer in use. */
const maxSearchedVersions = 500

/** Routes that return the tags of all tasks or appointments that the user may read, with their counts. */
export function usedTagRoutes(app: FastifyInstance) {
  const { db } = app
  for (const { path, versions, days, mayRead } of sources) {
    app.get(`/${path}/getTagCloud`, (request): TagCloud => {
      const session = sessionOf(request)
      const { accessibleIDs } = visibleQuorls(db, session)
      const rows = db.all<{ eventID: number; tags: string }>(
        `SELECT max(eventID) AS eventID, tags
         FROM (SELECT ID, options ->> 'tags' AS tags FROM ${versions}
           WHERE options ->> 'tags' != '[]' ORDER BY ID DESC LIMIT ${maxSearchedVersions}) AS tagged
           JOIN ${days} ON versionID = tagged.ID
         WHERE quorlID IN (SELECT value FROM json_each(?)) GROUP BY tagged.ID`,
        JSON.stringify(accessibleIDs),
      )
      const readable = rows.filter(occurrence => mayRead(db, occurrence, session.userID))
      return tagCloud(readable.map(({ tags }) => (JSON.parse(tags) as string[]).join()))
    })
  }
}
