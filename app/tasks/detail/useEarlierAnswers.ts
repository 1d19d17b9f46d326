import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import { settings } from '@/settings.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { Checklist, Quest, QuestResponse } from '@api/tasks/checklists.ts'
import type { TaskDetailAnswer, TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks/tasks.ts'
import { shallowRef, watch, type Ref, type ShallowRef } from 'vue'
import type { ChecklistApi } from '../checklists/checklistApi.ts'
import { respond, roundOf } from '../checklists/answers/respond.ts'
import { isOpen } from '../checklists/answers/shownAnswers.ts'

const day = 86_400

/** The newest day before this one that somebody has worked on. */
const lastTaskOf = (events: TaskEvent[], { deadline }: Pick<TaskEvent, 'deadline'>): TaskEvent | undefined =>
  events.findLast(one => ['inProcess', 'done'].includes(one.stateString) && one.deadline < deadline)

/** Which item of a checklist takes which earlier answer: the one at the same place, unless it has an answer already. */
export function takenOver(
  earlier: { quests: Quest[]; responses: QuestResponse[] },
  quests: Quest[],
  isUnanswered: (quest: Quest) => boolean,
): [Quest, QuestResponse][] {
  const found: [Quest, QuestResponse][] = []
  for (const response of earlier.responses) {
    const at = earlier.quests.findIndex(quest => sameId(quest.ID, response.questID))
    const quest = quests[at]
    // The checklists have grown apart: from here on they no longer belong together.
    if (!quest) break
    if (quest.questType !== 'headline' && isUnanswered(quest)) found.push([quest, response])
  }
  return found
}

/** Some checklists go on where the last one ended: their answers and notes can be taken over. */
export function useEarlierAnswers(
  entry: Readonly<ShallowRef<TaskEvent | undefined>>,
  checklist: Readonly<Ref<ChecklistApi | undefined>>,
) {
  const lastTask = shallowRef<TaskEvent>()
  const { busy, run } = useBusy()

  async function look({ categoryID, locationID, deadline }: TaskEvent) {
    const request: TaskListRequest = {
      categoryID,
      locationID,
      showDone: '1',
      showExpired: '0',
      periodStart: getDateText(deadline - 7 * day, '', true),
      periodEnd: getDateText(deadline + day, '', true),
    }
    const answer = await ajax('tasks2.json', { quiet: true }).post<TaskListAnswer>(request)
    lastTask.value = lastTaskOf(answer.events ?? [], { deadline })
  }
  watch(
    () => entry.value?.eventID,
    () => {
      const one = entry.value
      const isContinued = settings.continuedCategories.some(id => sameId(id, one?.categoryID))
      // An offer that can't be made is none.
      if (one && isContinued) void look(one).catch(() => undefined)
    },
    { immediate: true },
  )

  const takeOver = () =>
    run(async () => {
      const api = checklist.value
      if (!api || !lastTask.value) return
      const { taskID, dayID } = lastTask.value
      const { event } = await ajax('tasks2/detail').post<TaskDetailAnswer>({ taskID, dayID, background: true })
      const earlier = event.attachements.find(({ role }) => role === 'checklist')?.item as Checklist | undefined
      const { answerOf } = roundOf(api)
      const pairs = takenOver(
        { quests: earlier?.quests ?? [], responses: event.clResponses ?? [] },
        api.checklist.quests,
        quest => isOpen(answerOf(quest)),
      )
      for (const [quest, { response, comment }] of pairs) respond(api, quest, { state: 'unset', response, comment })
      lastTask.value = undefined
    })

  return { lastTask, isTakingOver: busy, takeOver }
}
