import type { NewsList, NewsListRequest, NewsRecord } from '../../api/news.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { visibleQuorls } from '../core/directory.ts'
import { readDay } from '../core/localTime.ts'
import { id, record, text } from '../core/schemas.ts'
import { day } from '../core/time.ts'
import { mayReadNews, type NewsRow } from './newsKind.ts'
import { newsRecord } from './records.ts'

const pageSize = 20

/** SQL that tells whether a row of `news` belongs to a list. ?1 is the reader, ?2 the person whose posts are meant. */
const filters: Record<string, string> = {
  mine: `(createrID = ?2 OR readPublic = 2 OR EXISTS (
    SELECT 1 FROM newsRecipients JOIN groupMembers USING (groupID) WHERE newsID = news.ID AND userID = ?2))`,
  byMe: 'createrID = ?2',
  withMe:
    "EXISTS (SELECT 1 FROM entryReaders WHERE kind = 'news' AND entryID = news.ID AND userID = ?2 AND isObserver = 1)",
  forMe: `createrID != ?2 AND (readPublic = 2 OR EXISTS (
    SELECT 1 FROM newsRecipients JOIN groupMembers USING (groupID) WHERE newsID = news.ID AND userID = ?2))`,
  commented: `EXISTS (SELECT 1 FROM commentThreads JOIN comments ON threadID = commentThreads.ID
    WHERE kind = 'news' AND entryID = news.ID AND comments.createrID = ?2)`,
}

const reader = (column: string) =>
  `coalesce((SELECT ${column} FROM entryReaders WHERE kind = 'news' AND entryID = news.ID AND userID = ?1), 0)`

const orders = {
  lastAction: 'lastAction DESC, ID DESC',
  createTime: 'createTime DESC, ID DESC',
  createTimeDesc: 'createTime DESC, ID DESC',
  unreadFirst: `${reader('readTime')} != 0, lastAction DESC, ID DESC`,
}

const flag = { enum: [0, 1, '0', '1', true, false] }
const isSet = (value: unknown) => [1, '1', true].includes(value as never)

/** Hundreds of people who only may read a post matter to nobody who looks through a list. */
const forList = ({ roles, ...news }: NewsRecord, userID: number): NewsRecord => ({
  ...news,
  roles: roles.filter(role => role.roles !== 'recipient' || role.objID === userID),
})

export function newsList(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: NewsListRequest }>(
    '/news.json',
    {
      schema: {
        body: record(
          {},
          {
            filter: text(50),
            sort: { enum: [...Object.keys(orders), ''] },
            first: id,
            ID: id,
            singleItem: flag,
            quorlID: id,
            userID: id,
            groupID: id,
            unreadOnly: flag,
            periodStart: { type: ['string', 'null'] },
            periodEnd: { type: ['string', 'null'] },
          },
        ),
      },
    },
    (request): NewsList => {
      const { body } = request
      const { userID } = sessionOf(request)
      const { open } = visibleQuorls(db, sessionOf(request))
      const quorlIDs = body.quorlID ? open.filter(ID => ID === Number(body.quorlID)) : open
      const [, place = 'mine', kind = ''] = /^\/(\w+)\/?(\w*)/.exec(body.filter ?? '') ?? []
      const inArchive = place === 'myArchive'
      const belongs = place === 'all' ? 'true' : (filters[kind] ?? filters.mine!)

      const offset = Number(body.first ?? 0)
      const start = readDay(body.periodStart)
      const end = readDay(body.periodEnd)
      const rows = db.all<NewsRow>(
        `SELECT * FROM news
         WHERE quorlID IN (SELECT value FROM json_each(?3)) AND ${mayReadNews}
           AND (?4 IS NOT NULL OR (${belongs} AND ${reader('hasArchived')} = ${inArchive ? 1 : 0}))
           AND ID = coalesce(?4, ID) AND (?5 = 0 OR ${reader('readTime')} = 0)
           AND createTime >= ?6 AND createTime < ?7
           AND (?8 IS NULL OR EXISTS (SELECT 1 FROM newsRecipients WHERE newsID = news.ID AND groupID = ?8))
         ORDER BY ${orders[body.sort || 'lastAction']} LIMIT ?9 OFFSET ?10`,
        userID,
        Number(body.userID ?? userID),
        JSON.stringify(quorlIDs),
        isSet(body.singleItem) ? Number(body.ID ?? 0) : null,
        isSet(body.unreadOnly) ? 1 : 0,
        start === undefined ? 0 : start * day,
        end === undefined ? Number.MAX_SAFE_INTEGER : (end + 1) * day,
        body.groupID ? Number(body.groupID) : null,
        pageSize + 1,
        offset,
      )
      return {
        success: true,
        news: rows.slice(0, pageSize).map(news => forList(newsRecord(db, news, userID), userID)),
        next: offset + pageSize,
        showMore: rows.length > pageSize,
      }
    },
  )
}
