import { quorls } from '@/core/house/quorls.ts'
import { user } from '@/core/session/user.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import { answerTimeLimit, isCheckpoint, needsTag } from '@api/tasks/quests.ts'
import { placeOf } from './answerLog.ts'
import { answerQueue } from './answerQueue.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { deviceLog } from './deviceLog.ts'
import type { KeptFile } from './keptFiles.ts'
import { activeCheckpoint, getPossibleQuests, getWalkSetupNeeded, orderMessage, type Round } from './questOrder.ts'
import { answersFor, latestAnswerTime, replacedBy, type ShownAnswer } from './shownAnswers.ts'
import { blockedByReadOnly, normalizeAnswer, isAnsweredByOther, validateResponse } from './validateResponse.ts'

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
export const roundOf = (api: ChecklistApi): Round => ({
  quests: api.checklist.quests,
  fixedOrder: api.checklist.fixedOrder,
  isWalk: api.subject.type === 'WALK',
  answerOf: answersFor(api, deviceLog.value, viewerID()),
})

export const timeLimitOf = ({ checklist, subject }: ChecklistApi) =>
  answerTimeLimit(checklist, quorls.get()?.[subject.quorlID ?? '']?.checklistTimeLimit)

/** Answers an item. Returns what is wrong, or undefined if the answer was accepted: it is shown at once, and queued. */
export function respond(api: ChecklistApi, shown: Quest, input: AnswerInput): string | undefined {
  const me = viewerID()
  const now = toSeconds(new Date())
  const round = roundOf(api)
  // The entry may have been reloaded while the user was writing, so find its current item.
  const quest = round.quests.find(({ ID }) => sameId(ID, shown.ID)) ?? shown
  const current = round.answerOf(quest)
  const { response = current.response, comment = current.comment, state, files = [], meta, ticket } = input
  const { previousNote = current.comment } = input
  const answer = normalizeAnswer(quest, { state, response, comment, activeUserID: me })
  const isSameText = String(answer.response ?? '') === String(current.response ?? '')
  const isUnchanged = answer.state === current.state && isSameText
  const addsSomething = Boolean((answer.comment ?? '') !== (current.comment ?? '') || files.length || meta || ticket)
  // Answering a checkpoint again means that the user has returned to it.
  const isRepeated = isUnchanged && !addsSomething && isCheckpoint(quest) && state === 'done'
  // On a walk, scanning a tag records a return to that checkpoint, whoever answered it, and changes no answer. At the
  // current checkpoint, another scan does nothing.
  const isScan = isRepeated && needsTag(quest)
  const active = activeCheckpoint(round)
  const isReturning = isScan && active && active !== quest
  const changed: ShownAnswer = isReturning ? { state: 'unset' } : current
  const isTooOld = blockedByReadOnly(changed, timeLimitOf(api), now)
  if (isScan && (isTooOld || isAnsweredByOther(api, changed, me))) return undefined
  if (isTooOld) return lang.t('This subtask cannot be changed anymore!', 'checklist')
  if (getWalkSetupNeeded(round.quests)) return lang.t('Please configure the NFC checkpoints.', 'checklist')
  // Notes and photos can be added to answered items from anywhere.
  const followsOrder = state !== 'unset' && !(isUnchanged && addsSomething)
  if (followsOrder && !getPossibleQuests(round).has(quest)) return orderMessage(round, quest)
  const error = validateResponse(api, quest, answer, changed)
  if (error) return error

  if (isUnchanged && !addsSomething && !isRepeated) return undefined
  api.needsFirst?.()
  // Hold only texts and photos until the requirement is met: a mere tap is easily repeated.
  if (api.needsFirst && isSameText && !addsSomething) return undefined
  answerQueue[api.needsFirst ? 'hold' : 'add']({
    place: placeOf(api.apiBase, api.subject),
    apiBase: api.apiBase,
    request: {
      ...answer,
      questID: quest.ID!,
      checklistID: api.checklist.ID!,
      item: api.subject,
      userID: me,
      // Adding a note or a photo doesn't change the time of an answer.
      createTime: (isUnchanged && !isRepeated && current.createTime) || now,
      formerResponse: replacedBy({ ...current, comment: previousNote }),
      latestResponseCreateTime: latestAnswerTime(api, deviceLog.value),
      ...(meta && { meta }),
    },
    ...(ticket && { ticket }),
    ...(files.length && { files }),
    ...(files.length &&
      hasValue(current.attachementPoolID) && {
        pool: { poolId: current.attachementPoolID, instanceID: current.instanceID },
      }),
  })
  return undefined
}
