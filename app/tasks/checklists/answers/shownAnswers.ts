import { sameId } from '@/core/text.ts'
import type { ChecklistMeta, Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isHeadline, questsBelow } from '@api/tasks/quests.ts'
import { formerOf, placeOf, type AnswerLog, type Doubt, type TakenAnswer } from './answerLog.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import type { KeptFile } from './keptFiles.ts'

/** An answer as somebody sees it. */
export interface ShownAnswer extends Omit<Partial<QuestResponse>, 'state'> {
  /** "partial" where each recipient answers, and some have. */
  state: QuestState | 'partial'
  /** It waits for a connection, or for what has to be done first. */
  isWaiting?: boolean
  /** Files that the server doesn't have yet. */
  keptFiles?: KeptFile[]
  /** What she has typed over it, and neither corrected nor confirmed. */
  doubt?: Doubt
}

const unset: ShownAnswer = { state: 'unset' }

/** Nobody is through with an item while its reading is in doubt. */
export const stateOf = ({ state, doubt }: ShownAnswer) => (doubt ? 'unset' : state)
export const isOpen = (answer: ShownAnswer) => stateOf(answer) === 'unset'

/**
 * What a doubt was about: whoever answers anything else is through with it. How far others have come, which somebody sees
 * who has no answer of her own, doesn't count.
 */
export const gist = ({ activeUserID, state, response }: ShownAnswer) =>
  [activeUserID === undefined ? 'unset' : state, response ?? ''].join(' ')

type Given = Partial<QuestResponse>
const says = ({ state, response, comment, activeUserID, createTime }: Given) =>
  [state, response ?? '', comment ?? '', activeUserID, createTime].join('\n')

/**
 * Whether an answer that the server has told of is newer than what an entry was read with. Times alone don't say: two
 * answers fall into the same second, and devices' clocks differ.
 */
export function isNewer({ response, replaced = [] }: Omit<TakenAnswer, 'place'>, read: Given | undefined): boolean {
  if (!read) return true
  const isReplaced = [response.formerResponse, ...replaced].some(former => former && says(former) === says(read))
  return isReplaced || (response.createTime ?? 0) > (read.createTime ?? 0)
}

/**
 * The answers that count, by item, and where each recipient answers for herself by person: as they were read, with what
 * the server has told since, and over it all what still waits to be sent.
 */
export function answersOf({ apiBase, subject, checklist, responses }: ChecklistApi, log: AnswerLog) {
  const { quests, mode } = checklist
  const place = placeOf(apiBase, subject)
  const answers = new Map<string, ShownAnswer>()
  // Somebody may have changed the checklist since: the item that took the other's place takes its answer.
  const questOf = (questID: Id) =>
    quests.find(quest => sameId(quest.ID, questID)) ?? quests.find(quest => sameId(quest.formerQuestID, questID))
  const keyOf = (quest: Quest, userID?: Id) => (mode === 'each' ? `${quest.ID} ${userID}` : String(quest.ID))

  for (const response of responses) {
    const quest = questOf(response.questID)
    if (quest && !answers.has(keyOf(quest, response.userID))) answers.set(keyOf(quest, response.userID), response)
  }
  for (const taken of log.taken.filter(one => one.place === place)) {
    const { response } = taken
    const quest = questOf(response.questID)
    const key = quest && keyOf(quest, response.userID)
    if (key && isNewer(taken, answers.get(key) as Given | undefined)) answers.set(key, response)
  }
  for (const one of [...log.waiting, ...log.held].filter(answer => answer.place === place)) {
    const { request, files = [] } = one
    const isWaiting = Boolean(one.responseTime) || log.held.includes(one)
    const quest = questOf(request.questID)
    if (!quest) continue
    const { userID, activeUserID, state, response, comment, createTime, meta } = request
    const given = { userID, activeUserID, state, response, createTime, isWaiting }
    for (const item of isHeadline(quest) ? questsBelow(quests, quest) : [quest]) {
      const key = keyOf(item, userID)
      const former = answers.get(key) ?? unset
      if (item !== quest && !isOpen(former)) continue
      const keptFiles = [...(former.keptFiles ?? []), ...files]
      const note = item === quest ? comment : former.comment
      answers.set(key, { ...former, ...given, comment: note, ...(meta && { meta }), keptFiles })
    }
  }
  for (const doubt of log.doubts.filter(one => one.place === place)) {
    const quest = questOf(doubt.questID)
    const key = quest && keyOf(quest, doubt.userID)
    const former = (key && answers.get(key)) || unset
    // Unless somebody has answered since, also that it isn't needed.
    if (key && gist(former) === doubt.former) answers.set(key, { ...former, doubt })
  }
  return { answers, keyOf }
}

const recipientsOf = ({ recipients }: ChecklistApi) =>
  Object.keys(recipients).filter(id => recipients[id]!.roles.includes('recipient'))

/** How far all of them have come, as lists tell it. */
export function progressOf(api: ChecklistApi, log: AnswerLog): ChecklistMeta {
  const { answers, keyOf } = answersOf(api, log)
  const recipients = recipientsOf(api)
  const asked = api.checklist.quests.filter(quest => !isHeadline(quest))
  const people = api.checklist.mode === 'each' ? recipients : ['']
  const states = asked.flatMap(quest => people.map(userID => stateOf(answers.get(keyOf(quest, userID)) ?? unset)))
  const count = (wanted: QuestState) => states.filter(state => state === wanted).length
  return {
    questCount: asked.length,
    done: count('done'),
    problem: count('problem'),
    skipped: count('skipped'),
    process: count('process'),
    recipients: recipients.length,
  }
}

/** Whether one of these people, or of all recipients, has something left to answer. */
export const isLeftOpen = (api: ChecklistApi, log: AnswerLog, people = recipientsOf(api)): boolean =>
  (people.length ? people : ['']).some(
    userID => countAnswers(api.checklist.quests, answersFor(api, log, userID)).open > 0,
  )

/** What each item's answer is for the person who looks at it. */
export function answersFor(api: ChecklistApi, log: AnswerLog, viewer: Id): (quest: Quest) => ShownAnswer {
  const { answers, keyOf } = answersOf(api, log)
  const recipients = recipientsOf(api)
  const isRecipient = recipients.includes(String(viewer))
  return quest => {
    const own = answers.get(keyOf(quest, viewer))
    if (own || api.checklist.mode !== 'each' || isRecipient) return own ?? unset
    const done = recipients.filter(id => answers.get(keyOf(quest, id))?.state === 'done').length
    if (!done) return unset
    return { state: done < recipients.length ? 'partial' : 'done' }
  }
}

/** Of the newest answer that the server has told of: it says what somebody had seen when she answered. */
export function latestAnswerTime(api: ChecklistApi, log: AnswerLog): number | 'unset' {
  const { answers } = answersOf(api, { ...log, waiting: [], held: [] })
  return Math.max(0, ...[...answers.values()].map(({ createTime }) => createTime ?? 0)) || 'unset'
}

/** What an answer replaces, as the server wants to hear it. */
export const replacedBy = (shown: ShownAnswer) => formerOf(shown as Given)

export interface ChecklistCounts {
  /** Without subheadings. */
  quests: number
  /** Without any answer. */
  open: number
  done: number
  problem: number
  skipped: number
  process: number
}

export function countAnswers(quests: Quest[], answerOf: (quest: Quest) => ShownAnswer): ChecklistCounts {
  const asked = quests.filter(quest => !isHeadline(quest))
  const states = asked.map(quest => stateOf(answerOf(quest)))
  const count = (...wanted: ShownAnswer['state'][]) => states.filter(state => wanted.includes(state)).length
  return {
    quests: asked.length,
    open: count('unset', 'partial'),
    done: count('done'),
    problem: count('problem'),
    skipped: count('skipped'),
    process: count('process'),
  }
}
