import { events } from '@/core/events.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { TaskAction } from '@api/tasks/taskActions.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { computed, watch, type Ref, type ShallowRef } from 'vue'
import { checklistKey } from '../checklists/answers/localAnswers.ts'
import { answerQueue } from '../checklists/answers/answerQueue.ts'
import { answerStore } from '../checklists/answers/answerStore.ts'
import { progressOf } from '../checklists/answers/shownAnswers.ts'
import { getChecklistApi } from '../checklists/taskChecklist.ts'
import { withActions, actionAfterChecklist, getUserActions, type TaskButton } from '../taskActions.ts'

const showAnswersPending = () =>
  confirmModal.showMessage({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: lang.t('Your checklist answers have not been sent yet. They have to be sent first.', 'checklist'),
  })

const confirmDone = () =>
  confirmModal.ask({
    headline: lang.t('Complete task', 'tasks'),
    text: lang.t('This checklist is completed. Should the task be marked as done?', 'tasks'),
    yes: lang.t('Yes', 'tasks'),
    no: lang.t('No', 'tasks'),
  })

/**
 * The checklist of a task, and its effect on the task's actions: answers are sent before an action, and the last answer
 * may complete the task.
 */
export function useChecklistActions(
  entry: Readonly<ShallowRef<TaskEvent | undefined>>,
  isWhole: Readonly<Ref<boolean>>,
) {
  const me = user.get()?.ID ?? 0
  const checklist = computed(() => (isWhole.value && entry.value ? getChecklistApi(entry.value) : undefined))

  // Update the rows of lists after each answer, since the user may return to one.
  const progressJson = computed(() => checklist.value && JSON.stringify(progressOf(checklist.value, answerStore.value)))
  watch(progressJson, (progress, previousProgress) => {
    // Without a previous one, the checklist has just been loaded.
    if (!progress || !previousProgress) return
    events.emit('itemUpdated', { item: { ...entry.value, clMeta: JSON.parse(progress) } })
  })

  /**
   * Returns the action that completes the task for the user, among those that were offered before, and those that follow
   * from having started the task by answering.
   */
  function findCompletion(task: TaskEvent): TaskButton | undefined {
    const { taskID, dayID } = task
    const startedTask = withActions(task, [{ taskID, dayID, action: 'process', userID: me }], me)
    const ownActions = [...getUserActions(task, me), ...getUserActions(startedTask, me)]
    return ownActions.find(({ action }) => action.action === 'do')
  }

  return {
    checklist,
    /** Whether the task has a checklist. Until its items are loaded, the row of the list tells this. */
    hasChecklist: computed(() => Boolean(isWhole.value ? checklist.value : entry.value?.clMeta?.questCount)),
    /** Sends queued answers, since an action has to come after them. Returns false if that failed. */
    async sendAnswers(): Promise<boolean> {
      const api = checklist.value
      const isSent = !api || (await answerQueue.retrySending(checklistKey(api.apiBase, api.subject)))
      if (!isSent) void showAnswersPending()
      return isSent
    },
    /**
     * Asks the user after the last answer whether the task is done. Returns the action that completes it, or undefined.
     * `actions` are those that the server offers after the last answer. Without a connection, they aren't known.
     */
    async askWhetherDone(actions?: Record<string, TaskAction[]>): Promise<TaskButton | undefined> {
      const completion = actions ? actionAfterChecklist(actions, me) : findCompletion(entry.value!)
      if (!completion || !(await confirmDone())) return undefined
      return completion
    },
  }
}
