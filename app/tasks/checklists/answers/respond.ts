import { quorls } from '@/core/org/quorls.ts'
import { user } from '@/core/session/user.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import { answerTimeLimit, isCheckpoint, needsTag } from '@api/tasks/quests.ts'
import { checklistKey, type PendingAnswer } from './localAnswers.ts'
import { answerQueue } from './answerQueue.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { answerStore } from './answerStore.ts'
import type { KeptFile } from './answerFiles.ts'
import {
  activeCheckpoint,
  getPossibleQuests,
  getWalkSetupNeeded,
  orderMessage,
  type AnsweredChecklist,
} from './questOrder.ts'
import { answerLookup, latestAnswerTime, replacedBy, type ShownAnswer } from './shownAnswers.ts'
import {
  blockedByReadOnly,
  normalizeAnswer,
  isAnsweredByOther,
  validateResponse,
  type AnswerValues,
} from './validateResponse.ts'

/** An answer as the user gives it. Omitted fields keep their values. */
export interface AnswerInput extends Partial<Pick<QuestResponse, 'response' | 'comment' | 'meta'>> {
  state: QuestState
  /** The note that the user saw while writing: a colleague may have changed it since. */
  previousNote?: string
  files?: KeptFile[]
  /** Upload session in which files were removed. */
  ticket?: UploadTicket
}

export const viewerID = () => user.get()?.ID ?? 0

/** Returns the checklist with the answers that the current user sees. Reactive to every new answer. */
export const answeredChecklist = (api: ChecklistApi): AnsweredChecklist => ({
  quests: api.checklist.quests,
  fixedOrder: api.checklist.fixedOrder,
  isWalk: api.subject.type === 'WALK',
  answerOf: answerLookup(api, answerStore.value, viewerID()),
})

export const timeLimitOf = ({ checklist, subject }: ChecklistApi) =>
  answerTimeLimit(checklist, quorls.get()?.[subject.quorlID ?? '']?.checklistTimeLimit)

/** Meaning of a new answer to an item that has one already: see the table at `respond()`. */
type Meaning = 'correction' | 'addition' | 'return' | 'nothing'

function meaningOf(quest: Quest, input: AnswerInput, answer: AnswerValues, current: ShownAnswer): Meaning {
  if (!hasSameText(answer, current) || answer.state !== current.state) return 'correction'
  if (addsSomething(input, answer, current)) return 'addition'
  return isCheckpoint(quest) && input.state === 'done' ? 'return' : 'nothing'
}

/**
 * Answers an item. Returns what is wrong, or undefined if the answer was accepted: it is shown at once, and queued.
 *
 * If the item has an answer already, the new one means:
 *
 * | New answer                                       | Meaning                | Its time  | Order of items |
 * | ------------------------------------------------ | ---------------------- | --------- | -------------- |
 * | other state or text                              | correction             | now       | applies        |
 * | state "unset"                                    | the answer is cleared  | now       | ignored        |
 * | same, but other note, files or follow-up entry   | addition               | unchanged | ignored        |
 * | same, for a checkpoint: tapped or scanned again  | the user is back there | now       | applies        |
 * | same, for any other item                         | nothing, isn't sent    |           |                |
 *
 * Each of these is an error if the previous answer is older than the time limit, or if somebody else gave it and the
 * user is neither the author nor an administrator. Scanned tags are an exception:
 *
 * - On a walk without a fixed order, scanning another checkpoint than the current one records that the user is back
 *   there, whoever has answered it before, and when.
 * - Otherwise, a repeated scan that isn't allowed is ignored without an error: the phone may just be held to the tag
 *   twice.
 */
export function respond(api: ChecklistApi, shown: Quest, input: AnswerInput): string | undefined {
  const me = viewerID()
  const now = toSeconds(new Date())
  const checklist = answeredChecklist(api)
  // The entry may have been reloaded while the user was writing, so find its current item.
  const quest = checklist.quests.find(({ ID }) => sameId(ID, shown.ID)) ?? shown
  const current = checklist.answerOf(quest)
  const { state, response = current.response, comment = current.comment } = input
  const answer = normalizeAnswer(quest, { state, response, comment, activeUserID: me })
  const meaning = meaningOf(quest, input, answer, current)

  const isRepeatedScan = meaning === 'return' && needsTag(quest)
  const isReturning = isRepeatedScan && isOtherCheckpointActive(checklist, quest)
  // Returning to a checkpoint doesn't change its answer, so the checks for changes must not apply.
  const answerToReplace: ShownAnswer = isReturning ? { state: 'unset' } : current
  const isTooOld = blockedByReadOnly(answerToReplace, timeLimitOf(api), now)
  if (isRepeatedScan && (isTooOld || isAnsweredByOther(api, answerToReplace, me))) return undefined
  if (isTooOld) return lang.t('This subtask cannot be changed anymore!', 'checklist')
  if (getWalkSetupNeeded(checklist.quests)) return lang.t('Please configure the NFC checkpoints.', 'checklist')
  const dependsOnOrder = state !== 'unset' && meaning !== 'addition'
  if (dependsOnOrder && !getPossibleQuests(checklist).has(quest)) return orderMessage(checklist, quest)
  const error = validateResponse(api, quest, answer, answerToReplace)
  if (error) return error

  if (meaning === 'nothing') return undefined
  api.showRequirement?.()
  // Until the user has met the requirement, such as scanning the tag of the room, hold only texts and photos. A mere
  // tap is easily repeated.
  const isMereTap = hasSameText(answer, current) && !addsSomething(input, answer, current)
  if (api.showRequirement && isMereTap) return undefined

  // Adding a note or a photo doesn't change the time of an answer.
  const createTime = (meaning === 'addition' && current.createTime) || now
  const pendingAnswer = toPendingAnswer(api, { ...answer, questID: quest.ID!, userID: me, createTime }, current, input)
  if (api.showRequirement) answerQueue.hold(pendingAnswer)
  else answerQueue.add(pendingAnswer)
  return undefined
}

const hasSameText = (answer: AnswerValues, current: ShownAnswer) =>
  String(answer.response ?? '') === String(current.response ?? '')

/** Whether the input contains anything besides the state and text of an answer: another note, files, or an entry. */
function addsSomething({ files = [], meta, ticket }: AnswerInput, answer: AnswerValues, current: ShownAnswer): boolean {
  const hasOtherNote = (answer.comment ?? '') !== (current.comment ?? '')
  return hasOtherNote || files.length > 0 || Boolean(meta) || Boolean(ticket)
}

/** Whether the user of a walk is at another checkpoint, according to the answers so far. */
function isOtherCheckpointActive(checklist: AnsweredChecklist, checkpoint: Quest): boolean {
  const active = activeCheckpoint(checklist)
  return active !== undefined && active !== checkpoint
}

/** Returns an answer in the format of the queue. `current` is the answer that it replaces. */
function toPendingAnswer(
  api: ChecklistApi,
  answer: AnswerValues & Pick<QuestResponse, 'questID' | 'userID' | 'createTime'>,
  current: ShownAnswer,
  { files, ticket, meta, previousNote }: AnswerInput,
): Omit<PendingAnswer, 'key'> {
  const pendingAnswer: Omit<PendingAnswer, 'key'> = {
    place: checklistKey(api.apiBase, api.subject),
    apiBase: api.apiBase,
    request: {
      ...answer,
      checklistID: api.checklist.ID!,
      item: api.subject,
      formerResponse: replacedBy({ ...current, comment: previousNote ?? current.comment }),
      latestResponseCreateTime: latestAnswerTime(api, answerStore.value),
    },
  }
  if (meta) pendingAnswer.request.meta = meta
  if (ticket) pendingAnswer.ticket = ticket
  if (files?.length) {
    pendingAnswer.files = files
    const { attachementPoolID, instanceID } = current
    if (hasValue(attachementPoolID)) pendingAnswer.pool = { poolId: attachementPoolID, instanceID }
  }
  return pendingAnswer
}
