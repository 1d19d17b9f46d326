import type { ActivitiesPage, ActivitiesRequest, ActivityRecord } from '../../api/entries/activities.ts'
import type { Answer, Id } from '../../api/common.ts'
import { findEntryType, type Area } from '../../api/org/entryTypes.ts'
import type { FastifyInstance } from 'fastify'
import { isMainAdmin } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'
import { escapeHtml } from '../core/requests/pages.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { textsFor } from '../core/texts.ts'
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

/** Routes of the activity stream. */
export function activityStreamRoutes(app: FastifyInstance) {
  const { db } = app

  /**
   * Returns the newest activities before the ID `first`. There is an index by hotel in this order, so that a long
   * history doesn't slow this down.
   */
  function newest(quorlIDs: number[], userID: number | undefined, first: number): ActivityRow[] {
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

  app.post('/activities.json', { schema: { body: listRequest } }, (request): ActivitiesPage => {
    const session = sessionOf(request)
    const { quorlID, userID, first, activityTypes } = request.body
    const reader = entryReader(db, session)
    const quorlIDs = quorlID ? reader.quorlIDs.filter(ID => ID === Number(quorlID)) : reader.quorlIDs

    const find = (entryRef: EntryRef) => {
      const entry = reader.find(entryRef)
      return entry && (!activityTypes?.length || activityTypes.includes(areaOf(entry))) ? entry : undefined
    }
    const { found, next, showMore } = readablePage(find, { first, size: pageSize }, before =>
      newest(quorlIDs, userID ? Number(userID) : undefined, before),
    )
    const people = peopleByID(db, new Set(found.map(({ row }) => row.userID)), reader.quorlIDs)
    const texts = textsFor(db, session.userID)
    return {
      success: true,
      activities: found.map(({ row, entry }): ActivityRecord => {
        const person = people.get(row.userID)
        const sentence = texts.labelled(headlineSentence(row.action, texts, person?.name ?? ''), entry.title)
        const isReadable = entry.mayReadText?.(session.userID, row.action, row.userID) ?? true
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
          userPic: person?.image ?? undefined,
        }
      }),
      next,
      showMore,
    }
  })

  app.post(
    '/activities/removeActivity',
    { schema: { body: objectSchema<{ ID: Id }>({ ID: idSchema }) } },
    (request): Answer => {
      const row = db.get<ActivityRow>('SELECT * FROM activities WHERE ID = ?', Number(request.body.ID))
      if (!row || !isMainAdmin(db, sessionOf(request).userID, row.quorlID)) {
        throw new HttpError(403, 'You are not allowed to do this.')
      }
      db.run('DELETE FROM activities WHERE ID = ?', row.ID)
      return { success: true }
    },
  )
}
