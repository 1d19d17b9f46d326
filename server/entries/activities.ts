import type { ActivitiesPage, ActivitiesRequest, ActivityRecord } from '../../api/entries/activities.ts'
import type { Answer, Id } from '../../api/common.ts'
import { findEntryType, type Area } from '../../api/org/entryTypes.ts'
import type { UserEntry } from '../../api/org/directory.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { isMainAdmin } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'
import { escapeHtml } from '../core/requests/pages.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { textsFor, type Texts } from '../core/texts.ts'
import { headlineSentence, notificationBody, type ActionType } from './notifications/actionTypes.ts'
import { itemOf, type Entry, type EntryRef } from './entry.ts'
import { linkInfo } from './notifications/unreadNotifications.ts'
import { entryReader, readablePage } from './requireEntry.ts'
import { peopleByID } from './people.ts'

interface ActivityRow {
  ID: number
  quorlID: number
  kind: string
  entryID: number
  dayID: number
  action: ActionType
  userID: number
  text: string
  commentID: number | null
  timestamp: number
}

const pageSize = 30

const listRequest = objectSchema<ActivitiesRequest>(
  {},
  {
    quorlID: idSchema,
    userID: idSchema,
    first: idSchema,
    activityTypes: { type: 'array', items: stringSchema(50), maxItems: 100 },
  },
)

/** Returns the area of an entry. Types that are in no other area belong to a hotel's own tools. */
const areaOf = ({ itemType, notificationType = itemType }: Entry): Area =>
  findEntryType(notificationType)?.area ?? 'tool'

/** Returns the newest activities before the ID `first`: those of all users in these hotels, or of a single user. */
function newestActivities(db: Database, quorlIDs: number[], userID: number | undefined, first: number): ActivityRow[] {
  if (userID) {
    return db.all<ActivityRow>(
      `SELECT * FROM activities
       WHERE userID = ? AND ID < ? AND +quorlID IN (SELECT value FROM json_each(?)) ORDER BY ID DESC LIMIT ?`,
      userID,
      first,
      JSON.stringify(quorlIDs),
      pageSize,
    )
  }
  // There is an index by hotel in this order. So read one page of each hotel from it: a long history doesn't slow this
  // down.
  return db.all<ActivityRow>(
    `SELECT * FROM activities WHERE ID IN (
       SELECT one.ID FROM json_each(?1) AS hotels JOIN activities AS one ON one.quorlID = hotels.value
       WHERE one.ID < ?2 AND one.ID >= ifnull((
         SELECT ID FROM activities WHERE quorlID = hotels.value AND ID < ?2 ORDER BY ID DESC LIMIT 1 OFFSET ?3 - 1), 0)
       ORDER BY one.ID DESC LIMIT ?3)
     ORDER BY ID DESC`,
    JSON.stringify(quorlIDs),
    first,
    pageSize,
  )
}

/** Returns an activity as this user may see it. `doer` is the user who did something with the entry. */
function activityRecord(
  db: Database,
  row: ActivityRow,
  entry: Entry,
  readerID: number,
  doer: UserEntry | undefined,
  texts: Texts,
): ActivityRecord {
  const sentence = texts.labelled(headlineSentence(row.action, texts, doer?.name ?? ''), entry.title)
  const isReadable = entry.mayReadText?.(readerID, row.action, row.userID) ?? true
  return {
    ...itemOf(entry),
    info: linkInfo(db, entry, row),
    ID: row.ID,
    quorlID: row.quorlID,
    timestamp: row.timestamp,
    userID: row.userID,
    headline: entry.title,
    actionTypes: [row.action],
    linkedText: escapeHtml(sentence),
    description: isReadable ? escapeHtml(notificationBody(row, texts)) : '',
    userPic: doer?.image ?? undefined,
  }
}

/** Routes of the activity stream. */
export function activityStreamRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/activities.json', { schema: { body: listRequest } }, (request): ActivitiesPage => {
    const session = sessionOf(request)
    const { quorlID, first, activityTypes = [] } = request.body
    const userID = request.body.userID ? Number(request.body.userID) : undefined
    const reader = entryReader(db, session)
    const quorlIDs = quorlID ? reader.quorlIDs.filter(ID => ID === Number(quorlID)) : reader.quorlIDs

    const findRequested = (entryRef: EntryRef) => {
      const entry = reader.findReadable(entryRef)
      const isRequested = entry && (!activityTypes.length || activityTypes.includes(areaOf(entry)))
      return isRequested ? entry : undefined
    }
    const { found, next, showMore } = readablePage(findRequested, { first, size: pageSize }, before =>
      newestActivities(db, quorlIDs, userID, before),
    )
    const doers = peopleByID(db, new Set(found.map(({ row }) => row.userID)), reader.quorlIDs)
    const texts = textsFor(db, session.userID)
    const activities = found.map(({ row, entry }) =>
      activityRecord(db, row, entry, session.userID, doers.get(row.userID), texts),
    )
    return { success: true, activities, next, showMore }
  })

  app.post(
    '/activities/removeActivity',
    { schema: { body: objectSchema<{ ID: Id }>({ ID: idSchema }) } },
    (request): Answer => {
      const row = db.get<ActivityRow>('SELECT * FROM activities WHERE ID = ?', Number(request.body.ID))
      if (!row || !isMainAdmin(db, sessionOf(request).userID, row.quorlID)) {
        throw new HttpError(403, 'You don’t have permission to do this.')
      }
      db.run('DELETE FROM activities WHERE ID = ?', row.ID)
      return { success: true }
    },
  )
}
