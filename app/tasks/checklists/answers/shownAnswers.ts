import { sameId } from '@/core/text.ts'
import type { ChecklistMeta, Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isHeadline, questsBelow } from '@api/tasks/quests.ts'
import { previousAnswerOf, checklistKey, type LocalAnswers, type Doubt, type ConfirmedAnswer } from './localAnswers.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import type { KeptFile } from './answerFiles.ts'

/** The answer to an item, as the signed-in user sees it. */
export interface ShownAnswer extends Omit<Partial<QuestResponse>, 'state'> {
  /** "partial" if every recipient has to answer, and only some have. */
  state: QuestState | 'partial'
  /**
   * Whether the answer is stored on this device, because there is no connection or something else has to be done first.
   */
  isWaiting?: boolean
  /** Files that are not uploaded yet. */
  pendingFiles?: KeptFile[]
  /** An implausible reading that the user has neither corrected nor confirmed. */
  doubt?: Doubt
}

const unset: ShownAnswer = { state: 'unset' }

/** Returns the state that counts for the progress. An item with an implausible reading is still open. */
export const stateOf = ({ state, doubt }: ShownAnswer) => (doubt ? 'unset' : state)
export const isOpen = (answer: ShownAnswer) => stateOf(answer) === 'unset'

/**
 * Returns the state and value of an answer as a text, to detect whether it has changed since an implausible reading was
 * entered: then the reading no longer matters. Progress of other users, shown to those without an answer of their own,
 * counts as no answer.
 */
export const answerSummary = ({ activeUserID, state, response }: ShownAnswer) =>
  [activeUserID === undefined ? 'unset' : state, response ?? ''].join(' ')

type PartialResponse = Partial<QuestResponse>
const contentOf = ({ state, response, comment, activeUserID, createTime }: PartialResponse) =>
  [state, response ?? '', comment ?? '', activeUserID, createTime].join('\n')

/**
 * Whether an answer confirmed by the server is newer than the one in the loaded entry. Comparing the times isn't
 * enough: two answers may be from the same second, and device clocks differ.
 */
export function isNewer(
  { response, replaced = [] }: Omit<ConfirmedAnswer, 'place'>,
  read: PartialResponse | undefined,
): boolean {
  if (!read) return true
  const isReplaced = [response.formerResponse, ...replaced].some(
    previous => previous && contentOf(previous) === contentOf(read),
  )
  return isReplaced || (response.createTime ?? 0) > (read.createTime ?? 0)
}

/**
 * Returns the current answers by item, or by item and user if each recipient answers. Later sources override earlier
 * ones:
 *
 * 1. `responses`: answers of the loaded entry
 * 2. `taken`: answers that the server has returned since, unless the entry was loaded with a newer one (`isNewer()`)
 * 3. `waiting`, then `held`: answers that the server doesn't have yet. One to a subheading answers all open items below
 *    it that need only a tap.
 * 4. `doubts`: an implausible reading doesn't replace the answer, but is shown with it, and the item counts as open.
 *
 * Example: an item was loaded as "done". Offline, the user sets it to "problem", and sees that (3). It stays so after
 * the server has confirmed it, although the loaded entry still says "done" (2). Then a colleague sets it to "skipped":
 * after the entry is loaded again, that is the newest answer (1).
 */
export function currentAnswers({ apiBase, subject, checklist, responses }: ChecklistApi, local: LocalAnswers) {
  const { quests, mode } = checklist
  const place = checklistKey(apiBase, subject)
  const answers = new Map<string, ShownAnswer>()
  // Finds the item that an answer belongs to. If the checklist was edited since, that is the item that replaced the
  // answered one.
  const questOf = (questID: Id) =>
    quests.find(quest => sameId(quest.ID, questID)) ?? quests.find(quest => sameId(quest.formerQuestID, questID))
  const keyOf = (quest: Quest, userID?: Id) => (mode === 'each' ? `${quest.ID} ${userID}` : String(quest.ID))

  // Unless each recipient has to answer, the first answer to an item counts, as on the server. Other answers may exist
  // from a time when each recipient had to answer.
  for (const response of responses) {
    const quest = questOf(response.questID)
    if (quest && !answers.has(keyOf(quest, response.userID))) answers.set(keyOf(quest, response.userID), response)
  }
  for (const taken of local.taken.filter(confirmed => confirmed.place === place)) {
    const { response } = taken
    const quest = questOf(response.questID)
    const key = quest && keyOf(quest, response.userID)
    if (key && isNewer(taken, answers.get(key) as PartialResponse | undefined)) answers.set(key, response)
  }
  for (const queued of [...local.waiting, ...local.held].filter(answer => answer.place === place)) {
    const { request, files = [] } = queued
    const isWaiting = Boolean(queued.responseTime) || local.held.includes(queued)
    const quest = questOf(request.questID)
    if (!quest) continue
    const { userID, activeUserID, state, response, comment, createTime, meta } = request
    const queuedFields = { userID, activeUserID, state, response, createTime, isWaiting }
    for (const item of isHeadline(quest) ? questsBelow(quests, quest) : [quest]) {
      const key = keyOf(item, userID)
      const previous = answers.get(key) ?? unset
      if (item !== quest && !isOpen(previous)) continue
      const pendingFiles = [...(previous.pendingFiles ?? []), ...files]
      const note = item === quest ? comment : previous.comment
      answers.set(key, { ...previous, ...queuedFields, comment: note, ...(meta && { meta }), pendingFiles })
    }
  }
  for (const doubt of local.doubts.filter(stored => stored.place === place)) {
    const quest = questOf(doubt.questID)
    const key = quest && keyOf(quest, doubt.userID)
    const current = (key && answers.get(key)) || unset
    // Show the implausible reading only if the item hasn't got another answer since, including "not needed".
    if (key && answerSummary(current) === doubt.former) answers.set(key, { ...current, doubt })
  }
  return { answers, keyOf }
}

const recipientsOf = ({ recipients }: ChecklistApi) =>
  Object.keys(recipients).filter(id => recipients[id]!.roles.includes('recipient'))

/** Returns the progress of all recipients, in the format that lists use. */
export function progressOf(api: ChecklistApi, local: LocalAnswers): ChecklistMeta {
  const { answers, keyOf } = currentAnswers(api, local)
  const recipients = recipientsOf(api)
  const items = api.checklist.quests.filter(quest => !isHeadline(quest))
  const people = api.checklist.mode === 'each' ? recipients : ['']
  const states = items.flatMap(quest => people.map(userID => stateOf(answers.get(keyOf(quest, userID)) ?? unset)))
  const count = (counted: QuestState) => states.filter(state => state === counted).length
  return {
    questCount: items.length,
    done: count('done'),
    problem: count('problem'),
    skipped: count('skipped'),
    process: count('process'),
    recipients: recipients.length,
  }
}

/** Whether any of these users, by default all recipients, has unanswered items. */
export const hasUnansweredItems = (api: ChecklistApi, local: LocalAnswers, people = recipientsOf(api)): boolean =>
  (people.length ? people : ['']).some(
    userID => countAnswers(api.checklist.quests, answerLookup(api, local, userID)).open > 0,
  )

/** Returns a function that finds the answer to an item, as the viewer sees it. */
export function answerLookup(api: ChecklistApi, local: LocalAnswers, viewer: Id): (quest: Quest) => ShownAnswer {
  const { answers, keyOf } = currentAnswers(api, local)
  const recipients = recipientsOf(api)
  const isRecipient = recipients.includes(String(viewer))
  return quest => {
    const ownAnswer = answers.get(keyOf(quest, viewer))
    if (ownAnswer || api.checklist.mode !== 'each' || isRecipient) return ownAnswer ?? unset
    const done = recipients.filter(id => answers.get(keyOf(quest, id))?.state === 'done').length
    if (!done) return unset
    return { state: done < recipients.length ? 'partial' : 'done' }
  }
}

/**
 * Returns the creation time of the newest answer from the server. Requests contain it, so that the server knows which
 * answers the user had seen.
 */
export function latestAnswerTime(api: ChecklistApi, local: LocalAnswers): number | 'unset' {
  const { answers } = currentAnswers(api, { ...local, waiting: [], held: [] })
  return Math.max(0, ...[...answers.values()].map(({ createTime }) => createTime ?? 0)) || 'unset'
}

/** Returns the answer that is being replaced, in the format of requests. */
export const replacedBy = (shown: ShownAnswer) => previousAnswerOf(shown as PartialResponse)

export interface ChecklistCounts {
  /** Number of items, without subheadings. */
  quests: number
  /** Number of unanswered items. */
  open: number
  done: number
  problem: number
  skipped: number
  process: number
}

export function countAnswers(quests: Quest[], answerOf: (quest: Quest) => ShownAnswer): ChecklistCounts {
  const items = quests.filter(quest => !isHeadline(quest))
  const states = items.map(quest => stateOf(answerOf(quest)))
  const count = (...counted: ShownAnswer['state'][]) => states.filter(state => counted.includes(state)).length
  return {
    quests: items.length,
    open: count('unset', 'partial'),
    done: count('done'),
    problem: count('problem'),
    skipped: count('skipped'),
    process: count('process'),
  }
}
