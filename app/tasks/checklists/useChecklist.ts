import { sameId } from '@/core/text.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { useClock } from '@/ui/clock.ts'
import { takeAsked } from '@/entries/drafts/asking.ts'
import type { FollowUpKind, Quest, QuestRespondAnswer } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { storedNumber } from '@api/numbers.ts'
import { computed, reactive, watch } from 'vue'
import { presses } from './answers/afterPress.ts'
import { placeOf, settle, type Doubt, type RefusedAnswer } from './answers/answerLog.ts'
import { answerQueue } from './answers/answerQueue.ts'
import type { ChecklistApi } from './checklistApi.ts'
import { deviceLog } from './answers/deviceLog.ts'
import { createFollowUp, followUpKind } from './answers/followUp.ts'
import { meters, prepareMeters } from './meters.ts'
import { getNextQuest } from './answers/questOrder.ts'
import { respond, roundOf, timeLimitOf, viewerID, type Wish } from './answers/respond.ts'
import { countAnswers, gist, isOpen } from './answers/shownAnswers.ts'
import { typedText } from './answers/typedText.ts'
import { useLastAnswer } from './answers/useLastAnswer.ts'
import { afterText, blockedByReadOnly, isForeign, isWrongNumber, mayCheck } from './answers/validateResponse.ts'

/** Two taps on the same item so close together are one that slipped. */
const slip = 300
/** So long, in seconds, somebody waits for the form to which a problem leads. Later she is at something else. */
const patience = 5
/** In seconds: longer than any shift. */
const longAgo = 12 * 3600

const isAbout = ({ request: { questID } }: RefusedAnswer, { ID, formerQuestID }: Quest) =>
  sameId(questID, ID) || sameId(questID, formerQuestID)

interface News {
  changed(): void
  completed(actions: QuestRespondAnswer['actions']): void
}

/** A checklist as its signed-in reader sees and answers it. */
export function useChecklist(api: () => ChecklistApi, news: News) {
  const clock = useClock()
  const place = computed(() => placeOf(api().apiBase, api().subject))
  const round = computed(() => roundOf(api()))
  const counts = computed(() => countAnswers(round.value.quests, round.value.answerOf))
  const isAllowed = computed(() => mayCheck(api(), viewerID()))
  const next = computed(() => (isAllowed.value && !api().isOver ? getNextQuest(round.value, viewerID()) : undefined))
  /** Her answers that the server doesn't have yet, with a connection or without. */
  const sending = computed(() => deviceLog.value.waiting.filter(one => one.place === place.value))
  const waiting = computed(() => sending.value.filter(({ responseTime }) => responseTime))
  const refused = computed(() => deviceLog.value.refused.filter(one => one.place === place.value))

  /** What is to be said about an item until the next answer. */
  const complaints = reactive<Record<string, string[]>>({})
  const warnings = reactive<Record<string, string | undefined>>({})
  const findQuest = (questID: Quest['ID']) => round.value.quests.find(quest => sameId(quest.ID, questID))

  /** Tells whether the answer is complete and on its way. */
  function give(quest: Quest, wish: Wish): boolean {
    const complaint = respond(api(), quest, wish)
    // One step further, what was said before may no longer hold.
    for (const questID of Object.keys(complaints)) delete complaints[questID]
    if (complaint) complaints[quest.ID!] = [complaint]
    return !complaint
  }

  let tapped: { questID?: Id; time: number; press: number } = { time: 0, press: 0 }
  /** Whether a tap only repeats the one before it. */
  function isSlip({ ID }: Quest): boolean {
    const time = Date.now()
    // Whoever has tapped something else meanwhile means it.
    const isRepeated = tapped.questID === ID && time - tapped.time < slip && presses <= tapped.press + 1
    tapped = { questID: ID, time, press: presses }
    return isRepeated
  }

  const isLastAnswer = useLastAnswer(
    () => counts.value.open,
    () => sending.value,
    () => news.completed(undefined),
  )
  answerQueue.onTaken((sent, answer) => {
    if (sent.place !== place.value) return
    const { changes, warningMessage, errors = [], info, actions } = answer
    for (const { questID } of changes?.new ?? []) warnings[questID] = warningMessage
    for (const { key, data } of errors) if (data?.questID) (complaints[data.questID] ??= []).push(key)

    const { state, formerResponse, questID, createTime = 0 } = sent.request
    const quest = findQuest(questID)
    const isNew = state === 'problem' && formerResponse?.state !== 'problem'
    const isLate = Boolean(sent.responseTime)
    // A question would stand above the form; whatever was written there is an answer, too, and leads to it.
    const isAwaited = !isLate && toSeconds(new Date()) - createTime <= patience
    const leadsAway = isAwaited && isNew && quest?.questType === 'status' && followUpKind(quest)
    if (leadsAway) createFollowUp(api(), quest)

    const isInDoubt = round.value.quests.some(one => round.value.answerOf(one).doubt)
    if (isLastAnswer(sent, answer, isInDoubt)) {
      if (!leadsAway) news.completed(actions)
    } else if (info || (isLate && !waiting.value.length) || changes?.new.some(one => !findQuest(one.questID))) {
      news.changed()
    }
  })
  // Whoever is refused has seen the list, or its answers, as they were.
  watch(
    () => refused.value.length,
    (count, before) => count > before && news.changed(),
  )

  /** Nothing where it isn't odd. */
  function doubtAbout(quest: Quest, text: string): Doubt | undefined {
    const former = shown.answerOf(quest)
    const value = quest.questType === 'measurement' && shown.mayChange(quest) ? storedNumber(text) : undefined
    const reason =
      value !== undefined && quest.asset && meters.value?.oddity(quest.asset, value, storedNumber(former.response))
    if (!reason) return undefined
    return { place: place.value, questID: quest.ID!, userID: viewerID(), text, reason, former: gist(former) }
  }

  const shown = {
    get api() {
      return api()
    },
    get place() {
      return place.value
    },
    get round() {
      return round.value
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
    refusedFor: (quest: Quest) => refused.value.find(one => isAbout(one, quest)),
    /** Those to items that somebody has taken out of the list. */
    get refusedBesides() {
      return refused.value.filter(one => !round.value.quests.some(quest => isAbout(one, quest)))
    },
    complaints,
    warnings,
    give,
    /** What a problem still asks for: its form didn't open, or she went back from it. */
    missingFollowUp(quest: Quest): FollowUpKind | undefined {
      const { state, meta, item } = shown.answerOf(quest)
      const isMissing = quest.questType === 'status' && state === 'problem' && !meta && !item
      return isMissing && shown.mayChange(quest) ? followUpKind(quest) : undefined
    },
    followUp: (quest: Quest) => createFollowUp(api(), quest),
    isSlip,
    answerOf: (quest: Quest) => round.value.answerOf(quest),
    /** Whether there is still something to be changed. A tap tells why not. */
    mayChange(quest: Quest): boolean {
      const answer = shown.answerOf(quest)
      const isTooOld = blockedByReadOnly(answer, timeLimitOf(api()), Math.floor(clock.value / 1000))
      return isAllowed.value && !isTooOld && !isForeign(api(), answer, viewerID())
    },
    /** Whoever taps on it now rather looks at what was, and may do so by mistake. */
    isOfThePast(quest: Quest): boolean {
      const answer = shown.answerOf(quest)
      return !api().isUnderWay && !isOpen(answer) && clock.value / 1000 - (answer.createTime ?? Infinity) > longAgo
    },
    /** An odd reading waits until she has corrected it, or says that it is meant. */
    giveText(quest: Quest, text: string, isMeant = false) {
      typedText.forget()
      const { state, doubt } = shown.answerOf(quest)
      const next = isMeant ? undefined : doubtAbout(quest, text)
      if (doubt || next) deviceLog.change(log => settle(log, doubt, next))
      if (next) return
      const isGiven = give(quest, { state: afterText(quest, state, text), response: text })
      // Her text no longer stands in the field: a colleague was faster while one typed, or it was in doubt.
      if (!isGiven && (doubt || !shown.mayChange(quest))) {
        complaints[quest.ID!]?.push(lang.labelled(lang.t('Your answer:', 'checklist'), text))
      }
    },
    type(quest: Quest, text: string) {
      if (isWrongNumber(quest, text, shown.answerOf(quest).state)) typedText.forget()
      else typedText.keep({ place: place.value, questID: quest.ID!, text })
    },
  }

  watch(
    () => !api().needsFirst && place.value,
    open => open && answerQueue.release(open),
    { immediate: true },
  )

  prepareMeters(api().checklist.quests)

  // The app ended in the middle of a word.
  const typed = typedText.find(place.value)
  const typedFor = typed && findQuest(typed.questID)
  if (typedFor) shown.giveText(typedFor, typed.text)

  // She comes back from the forms to which problems had led.
  for (const { questID, entry } of takeAsked(place.value)) {
    const quest = round.value.quests.find(one => [one.ID, one.formerQuestID].some(ID => sameId(ID, questID)))
    const itemType = quest && followUpKind(quest)
    if (itemType) shown.give(quest, { state: 'problem', meta: { itemType, ...entry } })
  }
  return shown
}

export type ShownChecklist = ReturnType<typeof useChecklist>
