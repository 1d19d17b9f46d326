import { ajax } from '@/core/requests/ajax.ts'
import { includesId, sameId } from '@/core/text.ts'
import { fixedDateText } from '@/core/time/dateTexts.ts'
import { settings } from '@/settings.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { Checklist, Quest, QuestResponse } from '@api/tasks/checklists.ts'
import type { TaskDetailAnswer, TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks/tasks.ts'
import { shallowRef, watch, type Ref, type ShallowRef } from 'vue'
import type { ChecklistApi } from '../checklists/checklistApi.ts'
import { respond, answeredChecklist } from '../checklists/answers/respond.ts'
import { isOpen } from '../checklists/answers/shownAnswers.ts'

const secondsPerDay = 86_400

/** Returns the latest earlier occurrence that somebody has worked on. */
const lastTaskOf = (events: TaskEvent[], { deadline }: Pick<TaskEvent, 'deadline'>): TaskEvent | undefined =>
  events.findLast(task => ['inProcess', 'done'].includes(task.stateString) && task.deadline < deadline)

/** Pairs each unanswered checklist item with the earlier answer to the item in the same position. */
export function matchEarlierAnswers(
  earlier: { quests: Quest[]; responses: QuestResponse[] },
  quests: Quest[],
  isUnanswered: (quest: Quest) => boolean,
): [Quest, QuestResponse][] {
  const pairs: [Quest, QuestResponse][] = []
  for (const response of earlier.responses) {
    const position = earlier.quests.findIndex(({ ID }) => sameId(ID, response.questID))
    const quest = quests[position]
    // From here on, the checklists differ.
    if (!quest) break
    if (quest.questType !== 'headline' && isUnanswered(quest)) pairs.push([quest, response])
  }
  return pairs
}

/**
 * Offers to copy the answers and notes of the previous occurrence, for checklists that continue where the last one
 * ended.
 */
export function useEarlierAnswers(
  entry: Readonly<ShallowRef<TaskEvent | undefined>>,
  checklist: Readonly<Ref<ChecklistApi | undefined>>,
) {
  const lastTask = shallowRef<TaskEvent>()
  const { busy, run } = useBusy()

  async function findLastTask({ categoryID, locationID, deadline }: TaskEvent) {
    const request: TaskListRequest = {
      categoryID,
      locationID,
      showDone: '1',
      showExpired: '0',
      periodStart: fixedDateText(deadline - 7 * secondsPerDay),
      periodEnd: fixedDateText(deadline + secondsPerDay),
    }
    const answer = await ajax('tasks2.json', { quiet: true }).post<TaskListAnswer>(request)
    lastTask.value = lastTaskOf(answer.events ?? [], { deadline })
  }
  watch(
    () => entry.value?.eventID,
    () => {
      const task = entry.value
      const isContinued = includesId(settings.continuedCategories, task?.categoryID)
      // Ignore errors, since this is only an offer.
      if (task && isContinued) void findLastTask(task).catch(() => undefined)
    },
    { immediate: true },
  )

  /** Copies the texts and notes of the previous occurrence to the open items. */
  const takeOver = () =>
    run(async () => {
      const api = checklist.value
      if (!api || !lastTask.value) return
      const { taskID, dayID } = lastTask.value
      const { event } = await ajax('tasks2/detail').post<TaskDetailAnswer>({ taskID, dayID, background: true })
      const earlierChecklist = event.attachements.find(({ role }) => role === 'checklist')?.item as
        Checklist | undefined

      const { answerOf } = answeredChecklist(api)
      const answersToCopy = matchEarlierAnswers(
        { quests: earlierChecklist?.quests ?? [], responses: event.clResponses ?? [] },
        api.checklist.quests,
        quest => isOpen(answerOf(quest)),
      )
      for (const [quest, { response, comment }] of answersToCopy) {
        // Copy only the text. The user still has to check the item.
        respond(api, quest, { state: 'unset', response, comment })
      }
      lastTask.value = undefined
    })

  return { lastTask, isTakingOver: busy, takeOver }
}
