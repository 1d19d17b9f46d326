import { events } from '@/core/events.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { TaskAction } from '@api/tasks/taskActions.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { computed, watch, type Ref, type ShallowRef } from 'vue'
import { placeOf } from '../checklists/answers/answerLog.ts'
import { answerQueue } from '../checklists/answers/answerQueue.ts'
import { deviceLog } from '../checklists/answers/deviceLog.ts'
import { progressOf } from '../checklists/answers/shownAnswers.ts'
import { getChecklistApi } from '../checklists/taskChecklist.ts'
import { afterActions, firstAction, getUserActions, type TaskButton } from '../taskActions.ts'

const tellWaiting = () =>
  confirmModal.tell({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: lang.t('Your checklist answers have not been sent yet. They have to be sent first.', 'checklist'),
  })

const isWanted = () =>
  confirmModal.ask({
    headline: lang.t('Complete task', 'tasks'),
    text: lang.t('This checklist is completed. Should the task be marked as done?', 'tasks'),
    yes: lang.t('Yes', 'tasks'),
    no: lang.t('No', 'tasks'),
  })

/** What the checklist of an entry has to do with the entry's own actions. */
export function useChecklistActions(
  entry: Readonly<ShallowRef<TaskEvent | undefined>>,
  isWhole: Readonly<Ref<boolean>>,
) {
  const me = user.get()?.ID ?? 0
  const checklist = computed(() => (isWhole.value && entry.value ? getChecklistApi(entry.value) : undefined))

  // Lists follow each answer: whoever comes back to one goes on from its rows.
  const progress = computed(() => checklist.value && JSON.stringify(progressOf(checklist.value, deviceLog.value)))
  watch(progress, (now, before) => {
    if (now && before) events.emit('itemUpdated', { item: { ...entry.value, clMeta: JSON.parse(now) } })
  })

  return {
    checklist,
    /** A row tells that there is one before its items are known. */
    hasChecklist: computed(() => Boolean(isWhole.value ? checklist.value : entry.value?.clMeta?.questCount)),
    /** An action waits for the answers that were given before it. */
    async sendAnswers(): Promise<boolean> {
      const api = checklist.value
      const isSent = !api || (await answerQueue.retrySending(placeOf(api.apiBase, api.subject)))
      if (!isSent) void tellWaiting()
      return isSent
    },
    /**
     * The last item was answered: the button that the person wants to press next, if she does. Without the server's word it
     * is hers as it was offered, or as it will be since she has taken the task up by answering.
     */
    async askWhetherDone(actions?: Record<string, TaskAction[]>): Promise<TaskButton | undefined> {
      const own = () => {
        const { taskID, dayID } = entry.value!
        const begun = afterActions(entry.value!, [{ taskID, dayID, action: 'process', userID: me }], me)
        return [entry.value!, begun].flatMap(one => getUserActions(one, me))
      }
      const next = actions ? firstAction(actions, me) : own().find(({ action }) => action.action === 'do')
      return next && (await isWanted()) ? next : undefined
    },
  }
}
