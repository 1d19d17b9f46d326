import { isHeadline } from '../../../api/tasks/quests.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import { responsesOf } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { excerpt } from '../../entries/richText.ts'
import { ofLacks, type Action } from '../../entries/telling/actions.ts'
import { notificationsChanged } from '../../entries/telling/happenings.ts'
import { questTitles } from '../reading/quests.ts'
import { optionsOf, placeOfDay, type DayRow, type HistoryRow } from '../rows.ts'

/** How people hear that it is done. */
export function toldOfDeed(
  db: Database,
  day: DayRow,
  { userID, result }: HistoryRow,
): { action: Action; text: string } {
  const lack = lackOn(db, day, optionsOf(day).finishType === 'all' ? userID : null)
  return { action: lack?.action ?? 'do', text: [lack?.text, result].filter(Boolean).join(' · ') }
}

/** What was not in order on a round, or left out. Whoever comes next may never open an entry that is done. */
function lackOn(db: Database, day: DayRow, doer: number | null): { action: Action; text: string } | undefined {
  const checklist = day.checklistID ? readChecklist(db, day.checklistID) : undefined
  if (!checklist) return undefined
  const given = responsesOf(db, placeOfDay(day), doer).filter(({ state }) => state !== 'unset')
  const answers = Map.groupBy(given, ({ questID }) => questID)
  const wanted = [...questTitles(checklist.quests)].filter(([quest]) => !isHeadline(quest))
  const problems = wanted.flatMap(([quest, title]) =>
    (answers.get(quest.ID) ?? [])
      .filter(({ state }) => state === 'problem')
      .map(({ response, comment }) => {
        const found = [response, comment].filter(Boolean).join(', ')
        return [title, found].filter(Boolean).join(': ')
      }),
  )
  const left = wanted.flatMap(([quest, title]) => (answers.has(quest.ID) ? [] : title))
  const problem = escapeHtml(problems.join(', '))
  if (!left.length) return problems.length ? { action: 'doWithProblem', text: problem } : undefined
  // Of all that is told only the beginning is kept, and what she has written herself stands behind.
  const missing = escapeHtml(excerpt(left.join(', '), 60))
  return problems.length
    ? { action: 'doInPartWithProblem', text: `${missing} · ${problem}` }
    : { action: 'doInPart', text: missing }
}

/**
 * Where it was done before, what was wrong or left out then holds no more; where each does it, of her part alone. Whoever has
 * to check results is still asked to.
 */
export function makeUpFor(db: Database, day: DayRow, step: HistoryRow, doer?: number) {
  const doers = db.all<{ createrID: number }>(
    `SELECT createrID FROM taskHistory WHERE eventID = ? AND ID < ? AND action = 'do'
     GROUP BY createrID HAVING min(userID IS coalesce(?, userID))`,
    day.eventID,
    step.ID,
    doer ?? null,
  )
  if (!doers.length) return
  const told = db.all<{ userID: number }>(
    `UPDATE notifications SET action = 'do', text = '', isOpen = isOpen AND isAsked
     WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action IN (SELECT value FROM json_each(?))
       AND createrID IN (SELECT value FROM json_each(?))
     RETURNING userID`,
    day.taskID,
    day.dayID,
    JSON.stringify(ofLacks),
    JSON.stringify(doers.map(({ createrID }) => createrID)),
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}
