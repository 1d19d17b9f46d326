import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { ArticleRow, VersionRow } from './rows.ts'

/**
 * Records that a user has read the published version. If they have read a cached copy, `until` is the time of that copy
 * (Unix seconds). It only counts if somebody had read this version by then: its author and approvers are recorded as
 * readers when it is published.
 */
export const markVersionRead = (db: Database, { ID, currentID }: ArticleRow, userID: number, until?: number) =>
  db.run(
    `INSERT OR IGNORE INTO versionReaders (articleID, version, userID, readTime)
     SELECT ?1, version, ?3, ?4 FROM articleVersions AS shown WHERE ID = ?2 AND (?5 IS NULL OR EXISTS (
       SELECT 1 FROM versionReaders WHERE articleID = ?1 AND version = shown.version AND readTime <= ?5))`,
    ID,
    currentID,
    userID,
    unixNow(),
    until ?? null,
  )

/**
 * Records that the author and the approvers have read a version, since they did before it was published. Former members
 * don't count.
 */
export const markAuthorsRead = (db: Database, { ID, articleID }: VersionRow) =>
  db.run(
    `INSERT OR IGNORE INTO versionReaders (articleID, version, userID, readTime)
     SELECT articleID, version, userID, ?3 FROM articleVersions JOIN (
       SELECT reviewerID AS userID FROM versionApprovals WHERE versionID = ?1
       UNION SELECT createrID FROM articleVersions WHERE ID = ?1)
     WHERE ID = ?1 AND articleID = ?2 AND userID NOT IN (
       SELECT userID FROM memberships JOIN articles USING (quorlID) WHERE articles.ID = ?2 AND isActivated = '0')`,
    ID,
    articleID,
    unixNow(),
  )
