import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskHistoryRow, TaskUpdate } from '@api/tasks/tasks.ts'
import { kindOf } from '../taskKinds.ts'
import { isAboutAll, latestResults } from '../taskPeople.ts'
import { stateText } from '../taskState.ts'

export interface HistoryLine {
  userID: Id
  /** What was done, with "%names" as a placeholder for the users. */
  text: string
  time: number
  /** The recipient, if another user has acted for them. */
  about?: Id
  /** The step that contains text and files, if they have to be shown here because they appear nowhere else. */
  step?: TaskHistoryRow
}

const actionTexts: Record<string, () => string> = {
  accept: () => lang.t('Accepted by %names', 'activity'),
  cancel: () => lang.t('Given back by %names', 'activity'),
  decline: () => lang.t('Declined by %names', 'activity'),
  dispatch: () => lang.t('Handed out by %names', 'activity'),
  do: () => lang.t('Done by %names', 'activity'),
  finish: () => lang.t('Result confirmed by %names', 'activity'),
  park: () => lang.t('Put on hold by %names', 'activity'),
  process: () => lang.t('In progress: %names', 'activity'),
  regress: () => lang.t('Another result requested by %names', 'activity'),
  remind: () => lang.t('Reminder from %names', 'activity'),
  reopen: () => lang.t('Reopened by %names', 'activity'),
  unpark: () => lang.t('Resumed by %names', 'activity'),
}

function rowText({ action = '', stateString }: TaskHistoryRow, type: string): string {
  // For tools, "Given back" would be wrong: lost property is given back to its owner.
  const isDeclined = action === 'cancel' && kindOf(type).tool
  const textOf = actionTexts[isDeclined ? 'decline' : action]
  if (textOf) return textOf()
  return stateString ? lang.labelled(stateText(stateString), '%names') : lang.t('Result by %names', 'activity')
}

/** Returns the history of an entry, from the latest action back to its creation. */
export function historyOf(
  entry: Pick<TaskEvent, 'type' | 'history' | 'createrID' | 'createTime' | 'recipients'>,
  updates: TaskUpdate[],
): HistoryLine[] {
  const { type, history, createrID, createTime } = entry
  const resultsBesideNames = latestResults(entry)
  const steps = history.map((row): HistoryLine => {
    const isForAnother = !isAboutAll(row) && !sameId(row.userID, row.createrID)
    return {
      userID: row.createrID,
      text: rowText(row, type),
      time: row.createTime,
      about: isForAnother ? row.userID! : undefined,
      step: resultsBesideNames.has(row) ? undefined : row,
    }
  })
  const edits = updates.map(({ userID, createTime: time }) => ({
    userID,
    text: lang.t('Changed by %names', 'activity'),
    time,
  }))
  const creation = { userID: createrID, text: lang.t('Created by %names', 'activity'), time: createTime }
  return [...steps, ...edits, creation].sort((a, b) => b.time - a.time)
}
