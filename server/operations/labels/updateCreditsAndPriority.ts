import type { Database } from '../../core/data/database.ts'

/**
 * Updates the credits and priorities of these works. Labels add their credits. If any of them has a priority, the
 * highest one replaces that of the work; the priority of an interval label doesn't count, since it only decides between
 * intervals.
 */
export const updateCreditsAndPriority = (db: Database, workIDs: number[]) =>
  db.run(
    `WITH labels AS (
       SELECT workID, sum(labelsOfEntries.credits) AS credits, min(workLabels.priority) FILTER (WHERE role IS NOT 'interval') AS priority
       FROM workEntries JOIN labelsOfEntries ON entryID = workEntries.ID JOIN workLabels ON workLabels.ID = labelID
       WHERE workID IN (SELECT value FROM json_each(?1)) AND choice != 'off' GROUP BY workID
     )
     UPDATE works SET credits = own.credits + coalesce(labels.credits, 0), priority = coalesce(labels.priority, own.priority)
     FROM (
       SELECT workID, sum(credits) AS credits, min(priority) AS priority FROM workEntries
       WHERE workID IN (SELECT value FROM json_each(?1)) GROUP BY workID
     ) AS own LEFT JOIN labels ON labels.workID = own.workID
     WHERE works.ID = own.workID`,
    JSON.stringify(workIDs),
  )
