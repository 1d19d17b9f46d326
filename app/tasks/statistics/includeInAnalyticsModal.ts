import { lazyComponent } from '@/core/lazy.ts'
import { user } from '@/core/user.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Answer } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { repeats } from '../repeatText.ts'

const IncludeInAnalyticsModal = lazyComponent(() => import('./IncludeInAnalyticsModal.vue'))

/** Whether it is asked of an entry at all. */
export const canBeIncluded = (entry: TaskEvent) =>
  ['TASK', 'TODO', 'WALK', 'INSPECTION'].includes(entry.type) &&
  repeats(entry) &&
  entry.rights.edit &&
  user.hasProduct('analytics', entry.quorlID)

/** Whether a repeated entry counts in the analytics. */
export const includeInAnalyticsModal = {
  /** The result is the server's answer where something was changed. */
  open: (entry?: Pick<TaskEvent, 'taskID' | 'dayID' | 'includeInAnalytics'>) =>
    entry?.taskID ? openDialog<Answer | 'no change' | 'backPressed'>(IncludeInAnalyticsModal, { entry }) : false,
}
