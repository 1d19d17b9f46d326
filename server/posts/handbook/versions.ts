import type {
  ArticleComparisonAnswer,
  ArticleReadersAnswer,
  ArticleVersionsAnswer,
  ArticleVersionsRequest,
  VersionNumber,
} from '../../../api/posts/articles.ts'
import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { inThread } from '../../core/aside/inThread.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { day, unixNow } from '../../core/time/time.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { entryRoles } from '../../entries/readers.ts'
import { openArticle, openWithRight, type One } from './openArticle.ts'
import { versionRecord, visibleVersions } from './records.ts'
import { readersOf } from './rights.ts'
import { articlePlace, textOf, versionRow, type ArticleRow, type VersionRow } from './rows.ts'

const comparing = inThread<typeof import('./compare.ts')>(new URL('compare.ts', import.meta.url))

export const versionNumber = { anyOf: [...id.anyOf, { type: 'string', pattern: '^[0-9]{1,9}\\.[0-9]{1,9}$' }] }

/** Of the versions that have this number, the first is meant: the newest small change. */
export function hasNumber(asked: VersionNumber) {
  const [version, subversion] = String(asked).split('.').map(Number)
  return (one: VersionRow) => one.version === version && (subversion === undefined || one.subversion === subversion)
}

const numberOf = ({ version, subversion }: VersionRow): VersionNumber => `${version}.${subversion}`

/** So long a deleted version can be taken back. */
const grace = 7 * day

/** Those that came and those that went. A version has copies of the files that it keeps. */
function changedFiles(former: AttachmentRecord[], latter: AttachmentRecord[]) {
  const lacking = (those: AttachmentRecord[], others: AttachmentRecord[], isNew: boolean) =>
    those
      .filter(
        one => !one.hidden && !others.some(({ fileName, title }) => fileName === one.fileName && title === one.title),
      )
      .map(({ title }) => ({ title, isNew }))
  return [...lacking(former, latter, false), ...lacking(latter, former, true)]
}

/** What an article said, who has read it, and what has changed. */
export function versions(app: FastifyInstance) {
  const { db } = app

  app.post<One & { Body: ArticleVersionsRequest }>(
    '/article/getArticleVersions/:ID',
    {
      schema: {
        body: record<ArticleVersionsRequest>(
          { versionNumber: { anyOf: [...versionNumber.anyOf, { type: 'null' }] } },
          { withText: { type: 'boolean' }, onlyNewVersions: { type: 'boolean' } },
        ),
      },
    },
    (request): ArticleVersionsAnswer => {
      const { versionNumber: asked, withText, onlyNewVersions = true } = request.body
      const article = openArticle(request, request.params.ID)
      const visible = visibleVersions(db, article, sessionOf(request).userID)
      const pools = poolsOf(db, articlePlace(article))
      const named = asked === null ? visible : visible.filter(hasNumber(asked))
      // All texts at once would be a whole book.
      const text = withText && asked !== null && named[0] ? { text: textOf(db, named[0]) } : {}
      const groups = onlyNewVersions
        ? [...Map.groupBy(named, ({ version }) => version).values()]
        : named.map(version => [version])
      // The list tells since when a version has been in force and who approved it, not when a word was corrected since.
      const versions = groups.map((group, at) => ({
        ...versionRecord(db, group.at(asked === null ? -1 : 0)!, pools),
        ...(!at && text),
      }))
      return { success: true, versions }
    },
  )

  app.post<One & { Body: { versionA: VersionNumber; versionB: VersionNumber } }>(
    '/article/showArticleVersionComparison/:ID',
    {
      schema: {
        body: record<{ versionA: VersionNumber; versionB: VersionNumber }>({
          versionA: versionNumber,
          versionB: versionNumber,
        }),
      },
    },
    async (request): Promise<ArticleComparisonAnswer> => {
      const article = openArticle(request, request.params.ID)
      const visible = visibleVersions(db, article, sessionOf(request).userID)
      // The version right before another one may have been deleted.
      const upTo = (asked: VersionNumber) =>
        visible.find(hasNumber(asked)) ?? visible.find(({ version }) => version < Number(asked))
      const chosen = [upTo(request.body.versionA), upTo(request.body.versionB)].flatMap(one => one ?? [])
      // What is new is marked as such, in whichever order they were named: what waits is newer than what is in force.
      const order = ({ approval, version, subversion }: VersionRow) =>
        (approval === 'approved' ? 0 : 1e9) + version + subversion / 1e6
      const [former, latter] = chosen.sort((a, b) => order(a) - order(b))
      if (!former || !latter) throw new Refusal(404, 'This no longer exists.')
      const content = (one: VersionRow) => ({ title: one.title, text: textOf(db, one), tags: one.tags })
      const pools = poolsOf(db, articlePlace(article))
      const filesOf = (one: VersionRow) => versionRecord(db, one, pools).attachements
      const [before, after] = [filesOf(former), filesOf(latter)]
      const compared = await comparing.compare(content(former), content(latter))
      return {
        success: true,
        versionComparison: {
          ...compared,
          versions: [numberOf(former), numberOf(latter)],
          files: changedFiles(before, after),
          attachements: [...before, ...after],
        },
      }
    },
  )

  app.post<One & { Body: { versionNumber: Id } }>(
    '/article/getArticleVersionRead/:ID',
    { schema: { body: record<{ versionNumber: Id }>({ versionNumber: id }) } },
    (request): ArticleReadersAnswer => {
      const article = openArticle(request, request.params.ID)
      const version = Number(request.body.versionNumber)
      if (!visibleVersions(db, article, sessionOf(request).userID).some(one => one.version === version)) {
        return { success: true, recipients: [] }
      }
      const readTimes = new Map(
        db
          .all<{ userID: number; readTime: number }>(
            'SELECT userID, readTime FROM versionReaders WHERE articleID = ? AND version = ?',
            article.ID,
            version,
          )
          .map(({ userID, readTime }) => [userID, readTime]),
      )
      const isCurrent = versionRow(db, article.currentID)!.version === version
      // Whoever has left, or may no longer read it, has read it all the same.
      const readers = [...new Set([...(isCurrent ? readersOf(db, article) : []), ...readTimes.keys()])]
      const roles = entryRoles(db, { ...articlePlace(article), createrID: article.createrID }, readers)
      return {
        success: true,
        recipients: roles
          .filter(({ userID }) => readers.includes(userID))
          .map(({ userID, words }) => ({
            createrID: userID,
            createTime: readTimes.get(userID) ?? 0,
            roles: words.join(' '),
          })),
      }
    },
  )

  /** A version goes with its small changes; one of those goes alone. What is in force or waits stays. */
  function plan(article: ArticleRow, versionID: Id, deletionTime: number | null) {
    const version = versionRow(db, Number(versionID))
    if (version?.articleID !== article.ID) throw new Refusal(404, 'This no longer exists.')
    const rows = db.all<{ ID: number }>(
      'SELECT ID FROM articleVersions WHERE articleID = ? AND version = ? AND (subversion = ? OR ? = 0)',
      article.ID,
      version.version,
      version.subversion,
      version.subversion,
    )
    if (rows.some(({ ID }) => ID === article.currentID || ID === article.pendingID)) {
      throw new Refusal(409, 'This version is still needed')
    }
    for (const { ID } of rows) db.update('articleVersions', ID, { deletionTime })
  }

  app.post<One & { Body: { versions: Id[] } }>(
    '/article.json/:ID/deleteVersion',
    { schema: { body: record<{ versions: Id[] }>({ versions: { type: 'array', items: id, maxItems: 1000 } }) } },
    (request): Answer => {
      const article = openWithRight(request, request.params.ID, 'delete')
      db.transaction(() => request.body.versions.forEach(ID => plan(article, ID, unixNow() + grace)))
      return { success: true }
    },
  )

  app.post<One & { Body: { versionID: Id } }>(
    '/article.json/:ID/activateVersion',
    { schema: { body: record<{ versionID: Id }>({ versionID: id }) } },
    (request): Answer => {
      const article = openWithRight(request, request.params.ID, 'delete')
      db.transaction(() => plan(article, request.body.versionID, null))
      return { success: true }
    },
  )
}
