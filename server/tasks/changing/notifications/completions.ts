import { isHeadline } from '../../../../api/tasks/quests.ts'
import type { Answer } from '../../../checklists/answers.ts'
import { readChecklist } from '../../../checklists/checklists.ts'
import { loadAnswers } from '../../../checklists/responses.ts'
import type { Database } from '../../../core/data/database.ts'
import { escapeHtml } from '../../../core/requests/pages.ts'
import { excerpt } from '../../../entries/richText.ts'
import { incompleteTypes, type ActionType } from '../../../entries/notifications/actionTypes.ts'
import { invalidateNotifications } from '../../../entries/notifications/notify.ts'
import { questTitles } from '../../reading/quests.ts'
import { optionsOf, taskRef, type OccurrenceRow, type HistoryRow } from '../../rows.ts'

/** Returns the notification of a completed task. It mentions problems and missing answers in the checklist. */
export function completionNotification(
  db: Database,
  occurrence: OccurrenceRow,
  { userID, result }: HistoryRow,
): { action: ActionType; text: string } {
  // If every recipient has a checklist of their own, only that of this user counts.
  const doer = optionsOf(occurrence).finishType === 'all' ? userID : null
  const problems = checklistProblems(db, occurrence, doer)
  return { action: problems?.action ?? 'do', text: [problems?.text, result].filter(Boolean).join(' · ') }
}

/**
 * Returns the problems and missing answers in the checklist, if any. The notification contains them, since users may
 * never open a completed task.
 */
function checklistProblems(
  db: Database,
  occurrence: OccurrenceRow,
  doer: number | null,
): { action: ActionType; text: string } | undefined {
  const checklist = occurrence.checklistID ? readChecklist(db, occurrence.checklistID) : undefined
  if (!checklist) return undefined
  const answers = loadAnswers(db, taskRef(occurrence), doer).filter(({ state }) => state !== 'unset')
  const answersByQuest = Map.groupBy(answers, ({ questID }) => questID)
  const problems: string[] = []
  const unanswered: string[] = []
  for (const [quest, title] of questTitles(checklist.quests)) {
    if (isHeadline(quest)) continue
    const questAnswers = answersByQuest.get(quest.ID)
    if (!questAnswers) unanswered.push(title)
    for (const answer of questAnswers ?? []) {
      if (answer.state === 'problem') problems.push(describeProblem(title, answer))
    }
  }

  const problemText = escapeHtml(problems.join(', '))
  // Notifications store only the beginning of a text, so leave space for the user's own result at its end.
  const unansweredText = escapeHtml(excerpt(unanswered.join(', '), 60))
  if (problems.length && unanswered.length) {
    return { action: 'doInPartWithProblem', text: `${unansweredText} · ${problemText}` }
  }
  if (problems.length) return { action: 'doWithProblem', text: problemText }
  if (unanswered.length) return { action: 'doInPart', text: unansweredText }
  return undefined
}

/** Returns a problem as text, such as "Tap: drips, call the plumber". */
function describeProblem(title: string, { response, comment }: Pick<Answer, 'response' | 'comment'>): string {
  const problem = [response, comment].filter(Boolean).join(', ')
  return [title, problem].filter(Boolean).join(': ')
}

/**
 * Call this if a task is done again: problems and missing answers of the previous time are obsolete, so their
 * notifications are changed to a plain "Done". If every recipient does the task separately, only those about `doer`
 * change. Requests to evaluate the result stay open.
 */
export function clearEarlierProblems(db: Database, occurrence: OccurrenceRow, step: HistoryRow, doer?: number) {
  const doers = db.all<{ createrID: number }>(
    `SELECT createrID FROM taskHistory WHERE eventID = ? AND ID < ? AND action = 'do'
     GROUP BY createrID HAVING min(userID IS coalesce(?, userID))`,
    occurrence.eventID,
    step.ID,
    doer ?? null,
  )
  if (!doers.length) return
  const changed = db.all<{ userID: number }>(
    `UPDATE notifications SET action = 'do', text = '', isOpen = isOpen AND isAsked
     WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action IN (SELECT value FROM json_each(?))
       AND createrID IN (SELECT value FROM json_each(?))
     RETURNING userID`,
    occurrence.taskID,
    occurrence.dayID,
    JSON.stringify(incompleteTypes),
    JSON.stringify(doers.map(({ createrID }) => createrID)),
  )
  if (changed.length) invalidateNotifications(db, JSON.stringify(changed.map(({ userID }) => userID)))
}
