import { sameId } from '@/core/text.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import type { Quest, QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { watch } from 'vue'
import { answerQueue } from './answerQueue.ts'
import { createFollowUp, followUpKind } from './followUp.ts'
import type { PendingAnswer } from './localAnswers.ts'
import { useLastAnswer } from './useLastAnswer.ts'
import type { ChecklistState } from './useChecklistState.ts'

/** How many seconds after the user has reported a problem its form may still open. Later it would interrupt them. */
const maxFormDelaySeconds = 5

/** Whether the user has reported a problem just now, so that a form about it doesn't come as a surprise. */
function isRecentProblem({ request, responseTime }: PendingAnswer): boolean {
  const { state, formerResponse, createTime = 0 } = request
  const isNewProblem = state === 'problem' && formerResponse?.state !== 'problem'
  return isNewProblem && !responseTime && toSeconds(new Date()) - createTime <= maxFormDelaySeconds
}

/** Returns the answered item if the user has just reported a problem there that needs a follow-up entry. */
function findNewProblem(sent: PendingAnswer, quests: Quest[]): Quest | undefined {
  if (!isRecentProblem(sent)) return undefined
  const quest = quests.find(({ ID }) => sameId(ID, sent.request.questID))
  return quest?.questType === 'status' && followUpKind(quest) ? quest : undefined
}

/**
 * Whether to reload the entry after a confirmed answer, since more may have changed than this device knows.
 * `delayedCount` is the number of answers that still wait for a connection.
 */
export function needsReload(
  { responseTime }: PendingAnswer,
  { info, changes }: QuestRespondAnswer,
  quests: Quest[],
  delayedCount: number,
): boolean {
  if (info) return true
  // Colleagues may have answered while there was no connection.
  const wasLastDelayed = Boolean(responseTime) && !delayedCount
  if (wasLastDelayed) return true
  // An answer to an unknown item: the checklist was edited.
  const newAnswers = changes?.new ?? []
  return newAnswers.some(({ questID }) => !quests.some(({ ID }) => sameId(ID, questID)))
}

/** Messages that the items of a checklist show, by item ID. */
export interface ItemMessages {
  /** Errors, shown until the next answer. */
  complaints: Record<string, string[]>
  warnings: Record<string, string | undefined>
}

function addMessages(messages: ItemMessages, { changes, warningMessage, errors = [] }: QuestRespondAnswer) {
  for (const { questID } of changes?.new ?? []) messages.warnings[questID] = warningMessage
  for (const { key, data } of errors) {
    if (data?.questID) (messages.complaints[data.questID] ??= []).push(key)
  }
}

export interface ChecklistHandlers {
  /** Reloads the entry. */
  changed(): void
  /** Called when the last open item was answered, with the actions that the server offers now. */
  completed(actions: QuestRespondAnswer['actions']): void
}

/**
 * Continues when the server has confirmed or rejected an answer: shows its messages, opens the form for a follow-up
 * entry, asks whether all is done, or reloads the entry.
 */
export function useServerResponses(
  { api, place, list, counts, sending, waiting, rejected }: ChecklistState,
  messages: ItemMessages,
  handlers: ChecklistHandlers,
) {
  const confirmAnswer = useLastAnswer(
    () => counts.value.open,
    () => sending.value,
    () => handlers.completed(undefined),
  )
  answerQueue.onConfirmed((sent, response) => {
    if (sent.place !== place.value) return
    addMessages(messages, response)
    const problem = findNewProblem(sent, list.value.quests)
    if (problem) createFollowUp(api.value, problem)

    const isInDoubt = list.value.quests.some(quest => list.value.answerOf(quest).doubt)
    // False if the user was asked before the server had confirmed the last answer.
    const shouldAskIfDone = confirmAnswer(sent, response, isInDoubt)
    if (!shouldAskIfDone) {
      if (needsReload(sent, response, list.value.quests, waiting.value.length)) handlers.changed()
      return
    }
    // If the form opens, don't ask whether all is done: the dialog would cover it. Saving the form answers the item
    // again, and leads to that question.
    if (!problem) handlers.completed(response.actions)
  })

  // An answer was rejected, most likely because the list or its answers have changed meanwhile: reload them.
  watch(
    () => rejected.value.length,
    (count, previousCount) => {
      if (count > previousCount) handlers.changed()
    },
  )
}
