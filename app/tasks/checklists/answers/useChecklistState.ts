import { sameId } from '@/core/text.ts'
import { useClock } from '@/ui/clock.ts'
import type { Id } from '@api/common.ts'
import type { FollowUpKind, Quest } from '@api/tasks/checklists.ts'
import { computed } from 'vue'
import { answerStore } from './answerStore.ts'
import { followUpKind } from './followUp.ts'
import { checklistKey, type RejectedAnswer } from './localAnswers.ts'
import { getNextQuest } from './questOrder.ts'
import { answeredChecklist, timeLimitOf, viewerID } from './respond.ts'
import { countAnswers, isOpen } from './shownAnswers.ts'
import { blockedByReadOnly, canAnswer, isAnsweredByOther } from './validateResponse.ts'
import type { ChecklistApi } from '../checklistApi.ts'

/** Seconds after which an answer must be from an earlier shift. */
const oldAnswerSeconds = 12 * 3600

/** Whether the ID is that of the item, or of the one that it has replaced when the checklist was edited. */
export const hasId = ({ ID, formerQuestID }: Quest, questID: Id) =>
  sameId(questID, ID) || sameId(questID, formerQuestID)
const isAbout = ({ request }: RejectedAnswer, quest: Quest) => hasId(quest, request.questID)

/** Returns the state of a checklist and its answers for the current user, and which answers they may change. */
export function useChecklistState(api: () => ChecklistApi) {
  const clock = useClock()
  /** The key under which the answers are stored on this device. */
  const place = computed(() => checklistKey(api().apiBase, api().subject))
  const list = computed(() => answeredChecklist(api()))
  const answerOf = (quest: Quest) => list.value.answerOf(quest)
  const counts = computed(() => countAnswers(list.value.quests, answerOf))
  const isAllowed = computed(() => canAnswer(api(), viewerID()))
  const next = computed(() => (isAllowed.value && !api().isOver ? getNextQuest(list.value, viewerID()) : undefined))

  /** The user's answers that the server has not confirmed yet, online or offline. */
  const sending = computed(() => answerStore.value.waiting.filter(answer => answer.place === place.value))
  /** Answers that wait for a connection. */
  const waiting = computed(() => sending.value.filter(({ responseTime }) => responseTime))
  const rejected = computed(() => answerStore.value.refused.filter(answer => answer.place === place.value))
  const rejectedFor = (quest: Quest) => rejected.value.find(answer => isAbout(answer, quest))
  /** Rejected answers to checklist items that no longer exist. */
  const rejectedForRemoved = computed(() =>
    rejected.value.filter(answer => !list.value.quests.some(quest => isAbout(answer, quest))),
  )

  /** Whether the answer can still be changed. If not, a tap shows the reason. */
  function canChange(quest: Quest): boolean {
    const answer = answerOf(quest)
    const isTooOld = blockedByReadOnly(answer, timeLimitOf(api()), Math.floor(clock.value / 1000))
    return isAllowed.value && !isTooOld && !isAnsweredByOther(api(), answer, viewerID())
  }

  /** Whether the answer is so old that the user is probably just reading, and has to confirm changes. */
  function isOldAnswer(quest: Quest): boolean {
    const answer = answerOf(quest)
    if (api().isInProgress || isOpen(answer)) return false
    const ageSeconds = clock.value / 1000 - (answer.createTime ?? Infinity)
    return ageSeconds > oldAnswerSeconds
  }

  /**
   * Returns the kind of follow-up entry that a problem lacks, because its form didn't open or was left, or because the
   * entry was deleted.
   */
  function missingFollowUp(quest: Quest): FollowUpKind | undefined {
    const { state, meta, item, isFollowUpDeleted } = answerOf(quest)
    const hasFollowUp = item || (meta && !isFollowUpDeleted)
    const isMissing = quest.questType === 'status' && state === 'problem' && !hasFollowUp
    return isMissing && canChange(quest) ? followUpKind(quest) : undefined
  }

  return {
    api: computed(api),
    place,
    list,
    answerOf,
    counts,
    isAllowed,
    next,
    sending,
    waiting,
    rejected,
    rejectedFor,
    rejectedForRemoved,
    canChange,
    isOldAnswer,
    missingFollowUp,
  }
}

export type ChecklistState = ReturnType<typeof useChecklistState>
