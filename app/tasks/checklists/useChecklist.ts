import { sameId } from '@/core/text.ts'
import { takeCreatedEntries } from '@/entries/drafts/createdEntries.ts'
import type { Id } from '@api/common.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { reactive, watch } from 'vue'
import { pressCount } from './answers/afterPress.ts'
import { answerActions } from './answers/answerActions.ts'
import { answerQueue } from './answers/answerQueue.ts'
import { createFollowUp, followUpKind } from './answers/followUp.ts'
import { typedText } from './answers/typedText.ts'
import { useServerResponses, type ChecklistHandlers, type ItemMessages } from './answers/useServerResponses.ts'
import { hasId, useChecklistState } from './answers/useChecklistState.ts'
import type { ChecklistApi } from './checklistApi.ts'
import { prepareMeters } from './meters.ts'

/** A second tap on the same item within this time is an accident. */
const doubleTapMs = 300

/** Returns a function that tells whether a tap accidentally repeats the previous one. */
function detectAccidentalTaps() {
  let lastTap: { questID?: Id; time: number; press: number } = { time: 0, press: 0 }
  return ({ ID }: Quest): boolean => {
    const time = Date.now()
    const isQuickRepeat = lastTap.questID === ID && time - lastTap.time < doubleTapMs
    // If the user has pressed something else in between, the second tap is intended.
    const isNextPress = pressCount <= lastTap.press + 1
    lastTap = { questID: ID, time, press: pressCount }
    return isQuickRepeat && isNextPress
  }
}

/** Restores the text that the user was typing when the app was closed. */
function restoreTypedText({ place, list, giveText }: ShownChecklist) {
  const typed = typedText.find(place)
  const quest = typed && list.quests.find(({ ID }) => sameId(ID, typed.questID))
  if (quest) giveText(quest, typed.text)
}

/** Links follow-up entries to their answers, after the user has returned from their forms. */
function linkCreatedEntries({ place, list, give }: ShownChecklist) {
  for (const { questID, entry } of takeCreatedEntries(place)) {
    const quest = list.quests.find(item => hasId(item, questID))
    const itemType = quest && followUpKind(quest)
    if (itemType) give(quest, { state: 'problem', meta: { itemType, ...entry } })
  }
}

/** A checklist as the current user sees and answers it. */
export function useChecklist(api: () => ChecklistApi, handlers: ChecklistHandlers) {
  const state = useChecklistState(api)
  const messages: ItemMessages = reactive({ complaints: {}, warnings: {} })
  useServerResponses(state, messages, handlers)

  // Send the answers that were held until the user had met a requirement, such as scanning the tag of the room.
  watch(
    () => (api().showRequirement ? undefined : state.place.value),
    placeToRelease => {
      if (placeToRelease) answerQueue.release(placeToRelease)
    },
    { immediate: true },
  )

  const checklist = reactive({
    ...state,
    ...messages,
    ...answerActions(state, messages.complaints),
    followUp: (quest: Quest) => createFollowUp(api(), quest),
    isAccidentalTap: detectAccidentalTaps(),
  })
  prepareMeters(api().checklist.quests)
  restoreTypedText(checklist)
  linkCreatedEntries(checklist)
  return checklist
}

export type ShownChecklist = ReturnType<typeof useChecklist>
