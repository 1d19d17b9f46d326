import { sameId } from '@/core/text.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { useClock } from '@/ui/clock.ts'
import { takeCreatedEntries } from '@/entries/drafts/createdEntries.ts'
import type { FollowUpKind, Quest, QuestRespondAnswer } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import { computed, reactive, watch } from 'vue'
import { pressCount } from './answers/afterPress.ts'
import {
  checklistKey,
  replaceDoubt,
  type Doubt,
  type PendingAnswer,
  type RejectedAnswer,
} from './answers/localAnswers.ts'
import { answerQueue } from './answers/answerQueue.ts'
import type { ChecklistApi } from './checklistApi.ts'
import { answerStore } from './answers/answerStore.ts'
import { createFollowUp, followUpKind } from './answers/followUp.ts'
import { meters, prepareMeters } from './meters.ts'
import { getNextQuest } from './answers/questOrder.ts'
import { respond, answeredChecklist, timeLimitOf, viewerID, type AnswerInput } from './answers/respond.ts'
import { countAnswers, answerSummary, isOpen } from './answers/shownAnswers.ts'
import { typedText } from './answers/typedText.ts'
import { useLastAnswer } from './answers/useLastAnswer.ts'
import {
  stateAfterText,
  blockedByReadOnly,
  isAnsweredByOther,
  isInvalidNumber,
  canAnswer,
} from './answers/validateResponse.ts'

/** A second tap on the same item within this time is an accident. */
const doubleTapMs = 300
/** How many seconds after the user has reported a problem its form may still open. Later it would interrupt them. */
const maxFormDelaySeconds = 5
/** Seconds after which an answer must be from an earlier shift. */
const oldAnswerSeconds = 12 * 3600

/** Whether the ID is that of the item, or of the one that it has replaced when the checklist was edited. */
const hasId = ({ ID, formerQuestID }: Quest, questID: Id) => sameId(questID, ID) || sameId(questID, formerQuestID)
const isAbout = ({ request }: RejectedAnswer, quest: Quest) => hasId(quest, request.questID)

/** Whether the user has reported a problem just now, so that a form about it doesn't come as a surprise. */
function isRecentProblem({ request, responseTime }: PendingAnswer): boolean {
  const { state, formerResponse, createTime = 0 } = request
  const isNewProblem = state === 'problem' && formerResponse?.state !== 'problem'
  return isNewProblem && !responseTime && toSeconds(new Date()) - createTime <= maxFormDelaySeconds
}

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

interface Handlers {
  /** Reloads the entry. */
  changed(): void
  /** Called when the last open item was answered, with the actions that the server offers now. */
  completed(actions: QuestRespondAnswer['actions']): void
}

/** Checks a meter reading. Returns undefined if it is plausible. */
function findDoubt(checklist: ShownChecklist, quest: Quest, text: string): Doubt | undefined {
  if (quest.questType !== 'measurement' || !quest.asset || !checklist.canChange(quest)) return undefined
  const value = parseStoredNumber(text)
  if (value === undefined) return undefined
  const current = checklist.answerOf(quest)
  const reason = meters.value?.plausibilityError(quest.asset, value, parseStoredNumber(current.response))
  if (!reason) return undefined
  const { place } = checklist
  return { place, questID: quest.ID!, userID: viewerID(), text, reason, former: answerSummary(current) }
}

/** Restores the text that the user was typing when the app was closed. */
function restoreTypedText(checklist: ShownChecklist) {
  const typed = typedText.find(checklist.place)
  const quest = typed && checklist.list.quests.find(({ ID }) => sameId(ID, typed.questID))
  if (quest) checklist.giveText(quest, typed.text)
}

/** Links follow-up entries to their answers, after the user has returned from their forms. */
function linkCreatedEntries(checklist: ShownChecklist) {
  for (const { questID, entry } of takeCreatedEntries(checklist.place)) {
    const quest = checklist.list.quests.find(item => hasId(item, questID))
    const itemType = quest && followUpKind(quest)
    if (itemType) checklist.give(quest, { state: 'problem', meta: { itemType, ...entry } })
  }
}

/** A checklist as the current user sees and answers it. */
export function useChecklist(api: () => ChecklistApi, handlers: Handlers) {
  const clock = useClock()
  const place = computed(() => checklistKey(api().apiBase, api().subject))
  const list = computed(() => answeredChecklist(api()))
  const counts = computed(() => countAnswers(list.value.quests, list.value.answerOf))
  const isAllowed = computed(() => canAnswer(api(), viewerID()))
  const next = computed(() => (isAllowed.value && !api().isOver ? getNextQuest(list.value, viewerID()) : undefined))
  /** The user's answers that the server has not confirmed yet, online or offline. */
  const sending = computed(() => answerStore.value.waiting.filter(answer => answer.place === place.value))
  const waiting = computed(() => sending.value.filter(({ responseTime }) => responseTime))
  const refused = computed(() => answerStore.value.refused.filter(answer => answer.place === place.value))

  /** Errors of each item, shown until the next answer. */
  const complaints = reactive<Record<string, string[]>>({})
  const warnings = reactive<Record<string, string | undefined>>({})
  const findQuest = (questID: Quest['ID']) => list.value.quests.find(quest => sameId(quest.ID, questID))

  /** Answers an item. Returns true if the answer was accepted and queued. */
  function give(quest: Quest, input: AnswerInput): boolean {
    const error = respond(api(), quest, input)
    // Clear the errors of all items, since they may no longer apply.
    for (const questID of Object.keys(complaints)) delete complaints[questID]
    if (error) complaints[quest.ID!] = [error]
    return !error
  }

  const isLastAnswer = useLastAnswer(
    () => counts.value.open,
    () => sending.value,
    () => handlers.completed(undefined),
  )
  answerQueue.onConfirmed((sent, answer) => {
    if (sent.place !== place.value) return
    showMessages(answer)
    const opensForm = openFollowUpForm(sent)

    const isInDoubt = list.value.quests.some(item => list.value.answerOf(item).doubt)
    if (isLastAnswer(sent, answer, isInDoubt)) {
      // If the form opens, don't ask whether all is done: the dialog would cover it. Saving the form answers the item
      // again, and leads to that question.
      if (!opensForm) handlers.completed(answer.actions)
      return
    }
    const areDelayedAnswersSent = Boolean(sent.responseTime) && !waiting.value.length
    const hasUnknownItems = answer.changes?.new.some(({ questID }) => !findQuest(questID))
    if (answer.info || areDelayedAnswersSent || hasUnknownItems) handlers.changed()
  })

  /** Shows the warnings and errors of the server at their items. */
  function showMessages({ changes, warningMessage, errors = [] }: QuestRespondAnswer) {
    for (const { questID } of changes?.new ?? []) warnings[questID] = warningMessage
    for (const { key, data } of errors) {
      if (data?.questID) (complaints[data.questID] ??= []).push(key)
    }
  }

  /**
   * Opens the form for a follow-up entry, such as a repair, if the user has just reported a problem that needs one.
   * Returns true if it opens.
   */
  function openFollowUpForm(answer: PendingAnswer): boolean {
    if (!isRecentProblem(answer)) return false
    const quest = findQuest(answer.request.questID)
    if (quest?.questType !== 'status' || !followUpKind(quest)) return false
    createFollowUp(api(), quest)
    return true
  }

  // An answer was rejected, most likely because the list or its answers have changed meanwhile: reload them.
  watch(
    () => refused.value.length,
    (count, previousCount) => {
      if (count > previousCount) handlers.changed()
    },
  )

  const shown = {
    get api() {
      return api()
    },
    get place() {
      return place.value
    },
    get list() {
      return list.value
    },
    get counts() {
      return counts.value
    },
    get isAllowed() {
      return isAllowed.value
    },
    get next() {
      return next.value
    },
    /** Answers that wait for a connection. */
    get waiting() {
      return waiting.value
    },
    rejectedFor: (quest: Quest) => refused.value.find(answer => isAbout(answer, quest)),
    /** Rejected answers to checklist items that no longer exist. */
    get rejectedForRemoved() {
      return refused.value.filter(answer => !list.value.quests.some(quest => isAbout(answer, quest)))
    },
    complaints,
    warnings,
    give,
    /** Returns the kind of follow-up entry that a problem still lacks, because its form didn't open or was left. */
    missingFollowUp(quest: Quest): FollowUpKind | undefined {
      const { state, meta, item } = shown.answerOf(quest)
      const isMissing = quest.questType === 'status' && state === 'problem' && !meta && !item
      return isMissing && shown.canChange(quest) ? followUpKind(quest) : undefined
    },
    followUp: (quest: Quest) => createFollowUp(api(), quest),
    isAccidentalTap: detectAccidentalTaps(),
    answerOf: (quest: Quest) => list.value.answerOf(quest),
    /** Whether the answer can still be changed. If not, a tap shows the reason. */
    canChange(quest: Quest): boolean {
      const answer = shown.answerOf(quest)
      const isTooOld = blockedByReadOnly(answer, timeLimitOf(api()), Math.floor(clock.value / 1000))
      return isAllowed.value && !isTooOld && !isAnsweredByOther(api(), answer, viewerID())
    },
    /** Whether the answer is so old that the user is probably just reading, and has to confirm changes. */
    isOldAnswer(quest: Quest): boolean {
      const answer = shown.answerOf(quest)
      if (api().isInProgress || isOpen(answer)) return false
      const ageSeconds = clock.value / 1000 - (answer.createTime ?? Infinity)
      return ageSeconds > oldAnswerSeconds
    },
    /** Saves the text of an item. An implausible reading is held until the user has corrected or confirmed it. */
    giveText(quest: Quest, text: string, isConfirmed = false): void {
      typedText.forget()
      const { state, doubt: previousDoubt } = shown.answerOf(quest)
      const doubt = isConfirmed ? undefined : findDoubt(shown, quest, text)
      if (previousDoubt || doubt) answerStore.change(local => replaceDoubt(local, previousDoubt, doubt))
      if (doubt) return

      const isGiven = give(quest, { state: stateAfterText(quest, state, text), response: text })
      // The field no longer shows the text, because a colleague was faster or the reading was implausible: quote it in
      // the error.
      if (!isGiven && (previousDoubt || !shown.canChange(quest))) {
        complaints[quest.ID!]?.push(lang.labelled(lang.t('Your answer:', 'checklist'), text))
      }
    },
    type(quest: Quest, text: string) {
      if (isInvalidNumber(quest, text, shown.answerOf(quest).state)) typedText.forget()
      else typedText.keep({ place: place.value, questID: quest.ID!, text })
    },
  }

  // Send the answers that were held until the user had met a requirement, such as scanning the tag of the room.
  watch(
    () => (api().showRequirement ? undefined : place.value),
    placeToRelease => {
      if (placeToRelease) answerQueue.release(placeToRelease)
    },
    { immediate: true },
  )

  prepareMeters(api().checklist.quests)
  restoreTypedText(shown)
  linkCreatedEntries(shown)
  return shown
}

export type ShownChecklist = ReturnType<typeof useChecklist>
