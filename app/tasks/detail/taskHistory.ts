import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskHistoryRow, TaskUpdate } from '@api/tasks.ts'
import { isAboutAll } from '../taskPeople.ts'
import { stateText } from '../taskState.ts'

export interface HistoryLine {
  userID: Id
  text: string
  time: number
  /** For whom it was done, when that was somebody else. */
  about?: Id
}

const deeds: Record<string, () => string> = {
  accept: () => lang.t('accepted it', 'tasks'),
  cancel: () => lang.t('is out of it', 'tasks'),
  dispatch: () => lang.t('handed it out', 'tasks'),
  do: () => lang.t('did it', 'tasks'),
  finish: () => lang.t('confirmed the result', 'tasks'),
  park: () => lang.t('put it on hold', 'tasks'),
  process: () => lang.t('began with it', 'tasks'),
  regress: () => lang.t('gave it back', 'tasks'),
  remind: () => lang.t('sent a reminder', 'tasks'),
  reopen: () => lang.t('opened it again', 'tasks'),
  unpark: () => lang.t('took it up again', 'tasks'),
}

const whatHappened = ({ action = '', stateString }: TaskHistoryRow) =>
  deeds[action]?.() ?? (stateString ? stateText(stateString) : lang.t('gave a result', 'tasks'))

/** Everything that was done with an entry, the latest first, down to its creation. */
export function historyOf(
  { history, createrID, createTime }: Pick<TaskEvent, 'history' | 'createrID' | 'createTime'>,
  updates: TaskUpdate[],
): HistoryLine[] {
  const changes = history.map(row => ({
    userID: row.createrID,
    text: whatHappened(row),
    time: row.createTime,
    ...(isAboutAll(row) || sameId(row.userID, row.createrID) ? {} : { about: row.userID! }),
  }))
  const edits = updates.map(({ userID, createTime: time }) => ({ userID, text: lang.t('changed it', 'tasks'), time }))
  const creation = { userID: createrID, text: lang.t('created it', 'tasks'), time: createTime }
  return [...changes, ...edits, creation].sort((a, b) => b.time - a.time)
}
