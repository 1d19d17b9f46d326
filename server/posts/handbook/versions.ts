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
import { createWorker } from '../../core/concurrency/worker.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { entryRoles } from '../../entries/readers.ts'
import { openArticle, requireArticleRight, type ByID } from './openArticle.ts'
import { versionRecord, visibleVersions } from './records.ts'
import { readersOf } from './rights.ts'
import { articleRef, textOf, versionRow, type ArticleRow, type VersionRow } from './rows.ts'

const compareWorker = createWorker<typeof import('./compare.ts')>(new URL('compare.ts', import.meta.url))

export const versionNumber = { anyOf: [...idSchema.anyOf, { type: 'string', pattern: '^[0-9]{1,9}\\.[0-9]{1,9}$' }] }

/** Returns a filter for versions with this number. If several match, the first one has the latest small changes. */
export function hasNumber(requested: VersionNumber) {
  const [version, subversion] = String(requested).split('.').map(Number)
  return (one: VersionRow) => one.version === version && (subversion === undefined || one.subversion === subversion)
}

const numberOf = ({ version, subversion }: VersionRow): VersionNumber => `${version}.${subversion}`

/** How long the deletion of a version can be undone. */
const undoSeconds = 7 * secondsPerDay

/** Returns the files that were added and removed. They are compared by name, since each version has its own copies. */
function changedFiles(previous: AttachmentRecord[], current: AttachmentRecord[]) {
  const missingIn = (those: AttachmentRecord[], others: AttachmentRecord[], isNew: boolean) =>
    those
      .filter(
        one => !one.hidden && !others.some(({ fileName, title }) => fileName === one.fileName && title === one.title),
      )
      .map(({ title }) => ({ title, isNew }))
  return [...missingIn(previous, current, false), ...missingIn(current, previous, true)]
}

/** Routes for the versions of an article, their differences, and who has read them. */
export function articleVersionRoutes(app: FastifyInstance) {
  const { db } = app

  app.post<ByID & { Body: ArticleVersionsRequest }>(
    '/article/getArticleVersions/:ID',
    {
      schema: {
        body: objectSchema<ArticleVersionsRequest>(
          { versionNumber: { anyOf: [...versionNumber.anyOf, { type: 'null' }] } },
          { withText: { type: 'boolean' }, onlyNewVersions: { type: 'boolean' } },
        ),
      },
    },
    (request): ArticleVersionsAnswer => {
      const { versionNumber: requested, withText, onlyNewVersions = true } = request.body
      const article = openArticle(request, request.params.ID)
      const visible = visibleVersions(db, article, sessionOf(request).userID)
      const pools = poolsOf(db, articleRef(article))
      const named = requested === null ? visible : visible.filter(hasNumber(requested))
      // Returns the text only if a single version is requested: the texts of all versions would be too long.
      const text = withText && requested !== null && named[0] ? { text: textOf(db, named[0]) } : {}
      const groups = onlyNewVersions
        ? [...Map.groupBy(named, ({ version }) => version).values()]
        : named.map(version => [version])
      // The list shows when a version was published and who approved it, not when a word was corrected later.
      const versions = groups.map((group, at) => ({
        ...versionRecord(db, group.at(requested === null ? -1 : 0)!, pools),
        ...(!at && text),
      }))
      return { success: true, versions }
    },
  )

  app.post<ByID & { Body: { versionA: VersionNumber; versionB: VersionNumber } }>(
    '/article/showArticleVersionComparison/:ID',
    {
      schema: {
        body: objectSchema<{ versionA: VersionNumber; versionB: VersionNumber }>({
          versionA: versionNumber,
          versionB: versionNumber,
        }),
      },
    },
    async (request): Promise<ArticleComparisonAnswer> => {
      const article = openArticle(request, request.params.ID)
      const visible = visibleVersions(db, article, sessionOf(request).userID)
      // If a requested version was deleted, compare the one before it.
      const versionUpTo = (requested: VersionNumber) =>
        visible.find(hasNumber(requested)) ?? visible.find(({ version }) => version < Number(requested))
      const chosen = [versionUpTo(request.body.versionA), versionUpTo(request.body.versionB)].flatMap(one => one ?? [])
      // Compare the older version with the newer one, in whichever order they were requested, so that additions are
      // marked as such. Pending versions are newer than published ones.
      const order = ({ approval, version, subversion }: VersionRow) =>
        (approval === 'approved' ? 0 : 1e9) + version + subversion / 1e6
      const [previous, current] = chosen.sort((a, b) => order(a) - order(b))
      if (!previous || !current) throw new HttpError(404, 'This no longer exists.')
      const content = (one: VersionRow) => ({ title: one.title, text: textOf(db, one), tags: one.tags })
      const pools = poolsOf(db, articleRef(article))
      const filesOf = (one: VersionRow) => versionRecord(db, one, pools).attachements
      const [before, after] = [filesOf(previous), filesOf(current)]
      const compared = await compareWorker.compare(content(previous), content(current))
      return {
        success: true,
        versionComparison: {
          ...compared,
          versions: [numberOf(previous), numberOf(current)],
          files: changedFiles(before, after),
          attachements: [...before, ...after],
        },
      }
    },
  )

  app.post<ByID & { Body: { versionNumber: Id } }>(
    '/article/getArticleVersionRead/:ID',
    { schema: { body: objectSchema<{ versionNumber: Id }>({ versionNumber: idSchema }) } },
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
      // Users who have read it stay in the list, even if they have left or may no longer read it.
      const readers = [...new Set([...(isCurrent ? readersOf(db, article) : []), ...readTimes.keys()])]
      const roles = entryRoles(db, { ...articleRef(article), createrID: article.createrID }, readers)
      return {
        success: true,
        recipients: roles
          .filter(({ userID }) => readers.includes(userID))
          .map(({ userID, roles }) => ({
            createrID: userID,
            createTime: readTimes.get(userID) ?? 0,
            roles: roles.join(' '),
          })),
      }
    },
  )

  /**
   * Schedules or cancels the deletion of a version with its small changes, or of a single small change. Published and
   * pending versions can't be deleted.
   */
  function scheduleDeletion(article: ArticleRow, versionID: Id, deletionTime: number | null) {
    const version = versionRow(db, Number(versionID))
    if (version?.articleID !== article.ID) throw new HttpError(404, 'This no longer exists.')
    const rows = db.all<{ ID: number }>(
      'SELECT ID FROM articleVersions WHERE articleID = ? AND version = ? AND (subversion = ? OR ? = 0)',
      article.ID,
      version.version,
      version.subversion,
      version.subversion,
    )
    if (rows.some(({ ID }) => ID === article.currentID || ID === article.pendingID)) {
      throw new HttpError(409, 'This version is still needed')
    }
    for (const { ID } of rows) db.update('articleVersions', ID, { deletionTime })
  }

  app.post<ByID & { Body: { versions: Id[] } }>(
    '/article.json/:ID/deleteVersion',
    {
      schema: {
        body: objectSchema<{ versions: Id[] }>({ versions: { type: 'array', items: idSchema, maxItems: 1000 } }),
      },
    },
    (request): Answer => {
      const article = requireArticleRight(request, request.params.ID, 'delete')
      db.transaction(() => request.body.versions.forEach(ID => scheduleDeletion(article, ID, unixNow() + undoSeconds)))
      return { success: true }
    },
  )

  app.post<ByID & { Body: { versionID: Id } }>(
    '/article.json/:ID/activateVersion',
    { schema: { body: objectSchema<{ versionID: Id }>({ versionID: idSchema }) } },
    (request): Answer => {
      const article = requireArticleRight(request, request.params.ID, 'delete')
      db.transaction(() => scheduleDeletion(article, request.body.versionID, null))
      return { success: true }
    },
  )
}
