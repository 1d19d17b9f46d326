import type { Database } from '../core/database.ts'
import { hasRight, isAdmin } from '../core/rights.ts'
import { unixNow } from '../core/time.ts'
import type { Entry } from '../entries/entry.ts'
import type { EntryKind } from '../entries/entryKind.ts'
import { plainText } from '../entries/richText.ts'

export interface NewsRow {
  ID: number
  quorlID: number
  title: string
  text: string
  readPublic: 0 | 1 | 2
  recipientEdit: 0 | 1
  tags: string
  createrID: number
  createTime: number
  lastAction: number
}

export const newsRow = (db: Database, ID: number) => db.get<NewsRow>('SELECT * FROM news WHERE ID = ?', ID)

/** SQL that tells whether person ?1 may read a row of `news`. */
export const mayReadNews = `(
  EXISTS (SELECT 1 FROM memberships WHERE memberships.quorlID = news.quorlID AND userID = ?1
    AND isActivated != '0' AND ',' || states || ',' NOT LIKE '%,noNews,%')
  AND (readPublic = 2 OR createrID = ?1
    OR EXISTS (SELECT 1 FROM newsRecipients JOIN groupMembers USING (groupID) WHERE newsID = news.ID AND userID = ?1)
    OR EXISTS (SELECT 1 FROM groups JOIN groupMembers ON groupID = groups.ID
      WHERE groups.quorlID = news.quorlID AND groups.name = 'Admin' AND isPublic = 0 AND userID = ?1)))`

export const newsKind: EntryKind = {
  name: 'news',
  commentBase: 'news/comments',
  attachmentBase: 'news/attachement',
  reactionBase: 'news/reactions',
  search: {
    findables: (db, IDs) =>
      db
        .all<NewsRow>('SELECT * FROM news WHERE ID IN (SELECT value FROM json_each(?))', JSON.stringify(IDs))
        .map(({ ID, quorlID, createTime, title, tags, text }) => ({
          ID,
          dayID: 0,
          quorlIDs: [quorlID],
          list: 'news',
          time: createTime,
          title,
          codes: [`#${ID}`],
          names: tags.split(','),
          texts: [plainText(text)],
        })),
  },

  find(db, ID) {
    const news = newsRow(db, ID)
    return news && newsEntry(db, news)
  },
  commented: (db, { ID }) => db.run('UPDATE news SET lastAction = ? WHERE ID = ?', unixNow(), ID),
}

export const newsEntry = (db: Database, news: NewsRow): Entry => {
  const { ID, quorlID, title, createrID, createTime, recipientEdit } = news
  return {
    kind: 'news',
    ID,
    dayID: 0,
    itemType: 'news',
    quorlID,
    title,
    createrID,
    createTime,
    mayRead: userID => !!db.get(`SELECT 1 FROM news WHERE ID = ?2 AND ${mayReadNews}`, userID, ID),
    rights(userID) {
      const edit =
        createrID === userID ||
        isAdmin(db, userID, quorlID) ||
        (!!recipientEdit && hasRight(db, userID, quorlID, 'news', 'write'))
      return { comment: true, edit, close: edit }
    },
    takesPart: () => [createrID],
  }
}
