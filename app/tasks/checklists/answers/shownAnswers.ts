import { sameId } from '@/core/text.ts'
import type { ChecklistMeta, Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isHeadline, questsBelow } from '@api/tasks/quests.ts'
import {
  previousAnswerOf,
  checklistKey,
  type ConfirmedAnswer,
  type Doubt,
  type LocalAnswers,
  type PendingAnswer,
} from './localAnswers.ts'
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
/** Returns a text for comparing two answers. */
const contentOf = ({ state, response, comment, activeUserID, createTime }: PartialResponse) =>
  [state, response ?? '', comment ?? '', activeUserID, createTime].join('\n')

/** Returns a text for comparing the follow-up entries and files of two answers. Adding one doesn't change the time. */
const additionsOf = ({ meta, attachements = [] }: PartialResponse) =>
  [meta?.itemType, meta?.itemID, meta?.dayID, ...attachements.map(({ ID }) => ID)].join('\n')

const isSameAnswer = (a: PartialResponse, b: PartialResponse) =>
  contentOf(a) === contentOf(b) && additionsOf(a) === additionsOf(b)

/**
 * Whether an answer confirmed by the server is newer than the one in the loaded entry. Comparing the times isn't
 * enough: two answers may be from the same second, and device clocks differ.
 */
export function isNewer(
  { response, replaced = [] }: Omit<ConfirmedAnswer, 'place'>,
  loadedAnswer: PartialResponse | undefined,
): boolean {
  if (!loadedAnswer) return true
  // The loaded entry has the current status of the follow-up entry, or none if that was deleted.
  if (isSameAnswer(response, loadedAnswer)) return false
  const isReplaced = [response.formerResponse, ...replaced].some(
    previous => previous && contentOf(previous) === contentOf(loadedAnswer),
  )
  return isReplaced || (response.createTime ?? 0) > (loadedAnswer.createTime ?? 0)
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
  const place = checklistKey(apiBase, subject)
  const isOfChecklist = (stored: { place: string }) => stored.place === place
  const current: CurrentAnswers = {
    quests: checklist.quests,
    answers: new Map(),
    keyOf: (quest, userID) => (checklist.mode === 'each' ? `${quest.ID} ${userID}` : String(quest.ID)),
  }
  for (const response of responses) addLoaded(current, response)
  for (const confirmed of local.taken.filter(isOfChecklist)) addConfirmed(current, confirmed)
  for (const queued of local.waiting.filter(isOfChecklist)) addQueued(current, queued, Boolean(queued.responseTime))
  for (const held of local.held.filter(isOfChecklist)) addQueued(current, held, true)
  for (const doubt of local.doubts.filter(isOfChecklist)) addDoubt(current, doubt)
  return current
}

interface CurrentAnswers {
  quests: Quest[]
  answers: Map<string, ShownAnswer>
  /** Returns the key of an item in `answers`. The user only matters if each recipient has to answer. */
  keyOf: (quest: Quest, userID?: Id) => string
}

/**
 * Returns the item that an answer belongs to. If the checklist was edited since, that is the item that replaced the
 * answered one.
 */
function answeredQuest({ quests }: CurrentAnswers, questID: Id): Quest | undefined {
  const sameQuest = quests.find(quest => sameId(quest.ID, questID))
  return sameQuest ?? quests.find(quest => sameId(quest.formerQuestID, questID))
}

function addLoaded(current: CurrentAnswers, response: QuestResponse) {
  const quest = answeredQuest(current, response.questID)
  if (!quest) return
  const key = current.keyOf(quest, response.userID)
  // Unless each recipient has to answer, the first answer to an item counts, as on the server. Other answers may exist
  // from a time when each recipient had to answer.
  if (!current.answers.has(key)) current.answers.set(key, response)
}

function addConfirmed(current: CurrentAnswers, confirmed: ConfirmedAnswer) {
  const { response } = confirmed
  const quest = answeredQuest(current, response.questID)
  if (!quest) return
  const key = current.keyOf(quest, response.userID)
  const loadedAnswer = current.answers.get(key) as PartialResponse | undefined
  if (isNewer(confirmed, loadedAnswer)) current.answers.set(key, response)
}

/** Adds an answer that the server doesn't have yet. */
function addQueued(current: CurrentAnswers, { request, files = [] }: PendingAnswer, isWaiting: boolean) {
  const quest = answeredQuest(current, request.questID)
  if (!quest) return
  const { quests, answers, keyOf } = current
  const { userID, activeUserID, state, response, comment, createTime, meta } = request
  const answeredItems = isHeadline(quest) ? questsBelow(quests, quest) : [quest]
  for (const item of answeredItems) {
    const key = keyOf(item, userID)
    const previous = answers.get(key) ?? unset
    // Checking all items below a subheading keeps existing answers and notes.
    const isBelow = item !== quest
    if (isBelow && !isOpen(previous)) continue
    const answer: ShownAnswer = { ...previous, userID, activeUserID, state, response, createTime, isWaiting }
    answer.comment = isBelow ? previous.comment : comment
    answer.pendingFiles = [...(previous.pendingFiles ?? []), ...files]
    if (meta) {
      answer.meta = meta
      answer.isFollowUpDeleted = false
    }
    answers.set(key, answer)
  }
}

function addDoubt(current: CurrentAnswers, doubt: Doubt) {
  const quest = answeredQuest(current, doubt.questID)
  if (!quest) return
  const key = current.keyOf(quest, doubt.userID)
  const answer = current.answers.get(key) ?? unset
  // Show the implausible reading only if the item hasn't got another answer since, including "not needed".
  if (answerSummary(answer) === doubt.former) current.answers.set(key, { ...answer, doubt })
}

const recipientsOf = ({ recipients }: ChecklistApi) =>
  Object.keys(recipients).filter(id => recipients[id]!.roles.includes('recipient'))

/** Returns the progress of all recipients, in the format that lists use. */
export function progressOf(api: ChecklistApi, local: LocalAnswers): ChecklistMeta {
  const { answers, keyOf } = currentAnswers(api, local)
  const recipients = recipientsOf(api)
  const items = api.checklist.quests.filter(quest => !isHeadline(quest))
  // If each recipient has to answer, all their answers count. Otherwise an item has one answer, whoever gives it.
  const userIDs = api.checklist.mode === 'each' ? recipients : ['']
  const states = items.flatMap(quest => userIDs.map(userID => stateOf(answers.get(keyOf(quest, userID)) ?? unset)))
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
export function hasUnansweredItems(api: ChecklistApi, local: LocalAnswers, userIDs = recipientsOf(api)): boolean {
  // Collect the answers only once: doing it for each of hundreds of recipients takes seconds.
  const current = currentAnswers(api, local)
  const hasOpenItems = (userID: string) =>
    countAnswers(api.checklist.quests, createLookup(api, current, userID)).open > 0
  // Without recipients, the checklist is still answered by somebody.
  return userIDs.length ? userIDs.some(hasOpenItems) : hasOpenItems('')
}

/** Whether an answer was revoked, and has no text, note, files or follow-up entry left to show. */
function isEmpty({ state, response, comment, item, doubt, attachements, pendingFiles }: ShownAnswer): boolean {
  const hasText = Boolean(response || comment || doubt)
  const hasFiles = Boolean(attachements?.length || pendingFiles?.length)
  return state === 'unset' && !hasText && !hasFiles && !item
}

/** Returns a function that finds the answer to an item, as the viewer sees it. */
export const answerLookup = (api: ChecklistApi, local: LocalAnswers, viewer: Id) =>
  createLookup(api, currentAnswers(api, local), viewer)

function createLookup(
  api: ChecklistApi,
  { answers, keyOf }: CurrentAnswers,
  viewer: Id,
): (quest: Quest) => ShownAnswer {
  const recipients = recipientsOf(api)
  const seesProgress = api.checklist.mode === 'each' && !recipients.includes(String(viewer))
  return quest => {
    const answer = answers.get(keyOf(quest, viewer)) ?? unset
    if (!seesProgress || !isEmpty(answer)) return answer
    // Each recipient has to answer, and the viewer is none of them: show the progress of all.
    const doneCount = recipients.filter(id => answers.get(keyOf(quest, id))?.state === 'done').length
    if (!doneCount) return unset
    return { state: doneCount < recipients.length ? 'partial' : 'done' }
  }
}

/**
 * Returns the creation time of the newest answer from the server. Requests contain it, so that the server knows which
 * answers the user had seen.
 */
export function latestAnswerTime(api: ChecklistApi, local: LocalAnswers): number | 'unset' {
  const { answers } = currentAnswers(api, { ...local, waiting: [], held: [] })
  const times = [...answers.values()].map(({ createTime }) => createTime ?? 0)
  return Math.max(0, ...times) || 'unset'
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

/** Returns how many items there are, and how many have an answer of each kind. */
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
