import { lang } from '@/i18n/lang.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { meters } from '../meters.ts'
import { answerStore } from './answerStore.ts'
import { replaceDoubt } from './localAnswers.ts'
import { respond, viewerID, type AnswerInput } from './respond.ts'
import { answerSummary, type ShownAnswer } from './shownAnswers.ts'
import { typedText } from './typedText.ts'
import type { ChecklistState } from './useChecklistState.ts'
import type { ItemMessages } from './useServerResponses.ts'
import { isInvalidNumber, stateAfterText } from './validateResponse.ts'

/** Returns why a meter reading is implausible, or undefined if it isn't. `current` is the answer that it replaces. */
function findImplausibility(quest: Quest, text: string, current: ShownAnswer): string | undefined {
  if (quest.questType !== 'measurement' || !quest.asset) return undefined
  const value = parseStoredNumber(text)
  if (value === undefined) return undefined
  return meters.value?.plausibilityError(quest.asset, value, parseStoredNumber(current.response))
}

/**
 * Returns the functions with which the user answers the items of a checklist. They set the errors of each item in
 * `complaints`.
 */
export function answerActions(
  { api, place, answerOf, canChange }: ChecklistState,
  complaints: ItemMessages['complaints'],
) {
  /** Answers an item. Returns true if the answer was accepted and queued. */
  function give(quest: Quest, input: AnswerInput): boolean {
    const error = respond(api.value, quest, input)
    // Clear the errors of all items, since they may no longer apply.
    for (const questID of Object.keys(complaints)) delete complaints[questID]
    if (error) complaints[quest.ID!] = [error]
    return !error
  }

  /** Saves the text of an item, even if it is an implausible reading. */
  function saveText(quest: Quest, text: string) {
    typedText.forget()
    const { state, doubt } = answerOf(quest)
    if (doubt) answerStore.change(local => replaceDoubt(local, doubt, undefined))

    const isGiven = give(quest, { state: stateAfterText(quest, state, text), response: text })
    // The field no longer shows the text, because a colleague was faster or the reading was implausible: quote it in
    // the error.
    const isTextHidden = Boolean(doubt) || !canChange(quest)
    if (!isGiven && isTextHidden) {
      complaints[quest.ID!]?.push(lang.labelled(lang.t('Your answer:', 'checklist'), text))
    }
  }

  /** Saves the text of an item. An implausible reading is held until the user has corrected or confirmed it. */
  function giveText(quest: Quest, text: string) {
    const current = answerOf(quest)
    const reason = canChange(quest) ? findImplausibility(quest, text, current) : undefined
    if (!reason) return saveText(quest, text)

    typedText.forget()
    const former = answerSummary(current)
    const doubt = { place: place.value, questID: quest.ID!, userID: viewerID(), text, reason, former }
    answerStore.change(local => replaceDoubt(local, current.doubt, doubt))
  }

  /** Stores the text that the user is typing, in case the app is closed. */
  function type(quest: Quest, text: string) {
    if (isInvalidNumber(quest, text, answerOf(quest).state)) typedText.forget()
    else typedText.keep({ place: place.value, questID: quest.ID!, text })
  }

  return {
    give,
    giveText,
    /** Saves an implausible reading that the user has confirmed. */
    confirmText: saveText,
    type,
  }
}
