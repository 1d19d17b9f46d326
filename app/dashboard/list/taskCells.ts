/*
 * Builds the details that a dashboard row can show about a task-like entry. The helpers turn an
 * entry into a count, a badge or a text, and return undefined or an empty list where there is
 * nothing to show; `taskCells` connects them to their labels. Whether an entry is late or done,
 * and how its deadline reads, comes from the shared task functions.
 */
import { lang } from '@/i18n/lang.ts'
import { checklistProgress } from '@/tasks/checklistProgress.ts'
import {
  daysBeforeToday,
  deadlineText,
  deadlineBadge,
  isDone,
  isLate,
  badgesOf,
  priorityText,
} from '@/tasks/taskState.ts'
import { getIcon } from '@/ui/icons.ts'
import type { Badge } from '@/ui/badges.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { Cells, Count } from './cell.ts'
import { authorCells } from './authorCells.ts'
import { recipientsText } from './recipientsText.ts'

/**
 * Drops undefined and empty words before joining, so "Lobby" without an extra text stays "Lobby"
 * with no trailing space. If both are missing, the result is an empty string.
 */
const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(' ')

function checklistCount(entry: TaskEvent): Count | undefined {
  const progress = checklistProgress(entry)
  if (!progress) return undefined
  const icon = getIcon(entry.type === 'TODO' ? 'task' : entry.type)
  return { icon, text: progress.short, label: progress.text }
}

function priorityBadge(entry: TaskEvent): Badge | undefined {
  const text = priorityText(entry)
  if (!text) return undefined
  // Only a low priority gets the calm tone. Any other priority that has a text is shown in the
  // same tone as a late deadline.
  return { text, tone: entry.priority === 'low' ? 'open' : 'late' }
}

function deadlineBadges(entry: TaskEvent): Badge[] {
  const { deadline, quorlID } = entry
  // Without a deadline there is no badge at all, so `deadlineText` is never called with an empty
  // value.
  if (!deadline) return []
  return [{ text: deadlineText(deadline, quorlID), tone: isLate(entry) ? 'late' : 'open', isTime: true }]
}

/**
 * Returns a badge with the share of recipients who have done a task. Only if each of them has to do it, and their
 * states differ.
 */
function progressBadge({ stateDistribution = {} }: TaskEvent): Badge | undefined {
  const counts = Object.values(stateDistribution)
  // The keys are states and the values are numbers of recipients. With fewer than two states, all
  // recipients are in the same one, and the state badge already says so.
  if (counts.length < 2) return undefined
  const recipientCount = counts.reduce((sum, count) => sum + count, 0)
  // For { done: 3, open: 2 } this is "3/5". If nobody is done, the key is missing and the share
  // starts with 0.
  const share = `${stateDistribution.done ?? 0}/${recipientCount}`
  return { text: lang.t('%doneFraction done', 'tasks', { '%doneFraction': share }), tone: 'open' }
}

function createdText({ createTime }: TaskEvent): string | undefined {
  const days = daysBeforeToday(createTime)
  // The text starts at 2 days, so it needs no singular form; a result of 1 or less shows nothing.
  return days > 1 ? lang.t('created %count days ago', 'repairs', { '%count': days }) : undefined
}

/** The columns that a dashboard list can show for tasks, repairs, guest requests and entries of custom tools. */
export const taskCells: Cells<TaskEvent> = {
  title: { label: () => lang.t('Title', 'dashboard'), text: ({ title }) => title },
  location: {
    label: () => lang.t('Location', 'dashboard'),
    text: ({ locName, locExtra }) => joined(locName, locExtra),
  },
  category: { label: () => lang.t('Type', 'dashboard'), text: ({ catName, catExtra }) => joined(catName, catExtra) },
  ...authorCells(({ realRecipients }) => recipientsText(realRecipients) || lang.t('no default recipients', 'tasks')),
  createdDays: { label: () => lang.t('Age in days', 'dashboard'), text: createdText },
  priority: { label: () => lang.t('Priority', 'dashboard'), marks: entry => [priorityBadge(entry)] },
  checklistInfo: { label: () => lang.t('Checklist', 'dashboard'), count: checklistCount },
  deadline: { label: () => lang.t('Due', 'dashboard'), marks: deadlineBadges },
  daysToDeadline: {
    label: () => lang.t('Days until the deadline', 'dashboard'),
    marks: entry => [deadlineBadge(entry)],
  },
  doneDays: {
    label: () => lang.t('Done', 'tasks'),
    // Entries that aren't done get an empty list here, while the `state` column shows their badges
    // in any case.
    marks: entry => (isDone(entry) ? badgesOf(entry) : []),
  },
  state: { label: () => lang.t('State', 'dashboard'), marks: entry => [...badgesOf(entry), progressBadge(entry)] },
  typeIcon: { label: () => lang.t('Icon', 'dashboard'), kind: ({ type }) => type },
}
