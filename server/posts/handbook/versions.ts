import type {
  ArticleComparisonAnswer,
  ArticleReadersAnswer,
  ArticleVersion,
  ArticleVersionsAnswer,
  ArticleVersionsRequest,
  VersionNumber,
} from '../../../api/posts/articles.ts'
import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { createWorker } from '../../core/concurrency/worker.ts'
import type { Database } from '../../core/data/database.ts'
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

/**
 * Returns a filter for versions with this number: "2.1" is a single one, and 2 stands for 2.0, 2.1 and so on. Versions
 * are sorted from the newest to the oldest, so the first match has all small changes.
 */
export function hasNumber(requested: VersionNumber) {
  const [number, subversion] = String(requested).split('.').map(Number)
  return (version: VersionRow) =>
    version.version === number && (subversion === undefined || version.subversion === subversion)
}

const numberOf = ({ version, subversion }: VersionRow): VersionNumber => `${version}.${subversion}`

/** How long the deletion of a version can be undone. */
const undoSeconds = 7 * secondsPerDay

/** Returns the files that were added and removed. They are compared by name, since each version has its own copies. */
function changedFiles(previous: AttachmentRecord[], current: AttachmentRecord[]) {
  const isIn = (files: AttachmentRecord[], { fileName, title }: AttachmentRecord) =>
    files.some(file => file.fileName === fileName && file.title === title)
  const removed = previous.filter(file => !file.hidden && !isIn(current, file))
  const added = current.filter(file => !file.hidden && !isIn(previous, file))
  return [
    ...removed.map(({ title }) => ({ title, isNew: false })),
    ...added.map(({ title }) => ({ title, isNew: true })),
  ]
}

/**
 * Returns the requested versions of an article, or all of them. If `onlyNewVersions` is set, versions that differ only
 * by small changes (2.0, 2.1 …) are returned as one.
 */
function listVersions(
  db: Database,
  article: ArticleRow,
  userID: number,
  { versionNumber: requested, withText, onlyNewVersions = true }: ArticleVersionsRequest,
): ArticleVersion[] {
  const visible = visibleVersions(db, article, userID)
  const pools = poolsOf(db, articleRef(article))
  const matching = requested === null ? visible : visible.filter(hasNumber(requested))
  let shownVersions = matching
  if (onlyNewVersions) {
    const groups = [...Map.groupBy(matching, ({ version }) => version).values()]
    // The list of all versions shows when each was published and who approved it, not when a word was corrected later.
    // A single version is shown with its latest corrections.
    shownVersions = groups.map(group => (requested === null ? group.at(-1)! : group[0]!))
  }
  const records = shownVersions.map(version => versionRecord(db, version, pools))
  // Return the text only if a single version is requested: the texts of all versions would be too long.
  const [firstRecord] = records
  if (withText && requested !== null && firstRecord) firstRecord.text = textOf(db, matching[0]!)
  return records
}

/**
 * Returns two versions of an article, the older one first, in whichever order they were requested, so that additions
 * are marked as such. Throws if one doesn't exist.
 */
function requireVersionPair(visible: VersionRow[], requestedNumbers: VersionNumber[]): [VersionRow, VersionRow] {
  const versions = requestedNumbers.map(
    // If a requested version was deleted, compare the one before it.
    number => visible.find(hasNumber(number)) ?? visible.find(({ version }) => version < Number(number)),
  )
  // Pending versions are newer than published ones.
  const ageRank = ({ approval, version, subversion }: VersionRow) =>
    (approval === 'approved' ? 0 : 1e9) + version + subversion / 1e6
  const existingVersions = versions.filter(version => version !== undefined)
  const [previous, current] = existingVersions.sort((a, b) => ageRank(a) - ageRank(b))
  if (!previous || !current) throw new HttpError(404, 'This no longer exists.')
  return [previous, current]
}

/** Returns who has read a version of an article and, if it is the current one, who may read it. */
function versionReaders(db: Database, article: ArticleRow, version: number): ArticleReadersAnswer['recipients'] {
  const rows = db.all<{ userID: number; readTime: number }>(
    'SELECT userID, readTime FROM versionReaders WHERE articleID = ? AND version = ?',
    article.ID,
    version,
  )
  const readTimes = new Map(rows.map(({ userID, readTime }) => [userID, readTime]))
  const isCurrent = versionRow(db, article.currentID)!.version === version
  const currentReaders = isCurrent ? readersOf(db, article) : []
  // Users who have read it stay in the list, even if they have left or may no longer read it.
  const userIDs = [...new Set([...currentReaders, ...readTimes.keys()])]
  const participants = entryRoles(db, { ...articleRef(article), createrID: article.createrID }, userIDs)
  return participants
    .filter(({ userID }) => userIDs.includes(userID))
    .map(({ userID, roles }) => ({
      createrID: userID,
      createTime: readTimes.get(userID) ?? 0,
      roles: roles.join(' '),
    }))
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
      const article = openArticle(request, request.params.ID)
      return { success: true, versions: listVersions(db, article, sessionOf(request).userID, request.body) }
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
      const { versionA, versionB } = request.body
      const visible = visibleVersions(db, article, sessionOf(request).userID)
      const [previous, current] = requireVersionPair(visible, [versionA, versionB])
      const pools = poolsOf(db, articleRef(article))
      const previousFiles = versionRecord(db, previous, pools).attachements
      const currentFiles = versionRecord(db, current, pools).attachements
      const contentOf = (version: VersionRow) => ({
        title: version.title,
        text: textOf(db, version),
        tags: version.tags,
      })
      const markedContent = await compareWorker.compare(contentOf(previous), contentOf(current))
      return {
        success: true,
        versionComparison: {
          ...markedContent,
          versions: [numberOf(previous), numberOf(current)],
          files: changedFiles(previousFiles, currentFiles),
          attachements: [...previousFiles, ...currentFiles],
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
      const visible = visibleVersions(db, article, sessionOf(request).userID)
      const isVisible = visible.some(row => row.version === version)
      return { success: true, recipients: isVisible ? versionReaders(db, article, version) : [] }
    },
  )

  /**
   * Schedules or cancels the deletion of a version with its small changes, or of a single small change. Published and
   * pending versions can't be deleted.
   */
  function scheduleDeletion(article: ArticleRow, versionID: Id, deletionTime: number | null) {
    const version = versionRow(db, Number(versionID))
    if (version?.articleID !== article.ID) throw new HttpError(404, 'This no longer exists.')
    // Version 2.0 is deleted with 2.1, 2.2 and so on, but 2.1 alone.
    const rows = db.all<{ ID: number }>(
      'SELECT ID FROM articleVersions WHERE articleID = ? AND version = ? AND (subversion = ? OR ? = 0)',
      article.ID,
      version.version,
      version.subversion,
      version.subversion,
    )
    if (rows.some(({ ID }) => ID === article.currentID || ID === article.pendingID)) {
      throw new HttpError(409, 'This version is still in use')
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
      const deletionTime = unixNow() + undoSeconds
      db.transaction(() => {
        for (const ID of request.body.versions) scheduleDeletion(article, ID, deletionTime)
      })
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
