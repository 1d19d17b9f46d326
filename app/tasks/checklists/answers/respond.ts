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
import { blockedByReadOnly, completed, isForeign, validateResponse } from './validateResponse.ts'

/** What somebody answers. What is left out stays as it was. */
export interface Wish extends Partial<Pick<QuestResponse, 'response' | 'comment' | 'meta'>> {
  state: QuestState
  /** The note that she saw as she wrote: by now there may be a colleague's. */
  formerNote?: string
  files?: KeptFile[]
  /** Of a session in which files were taken off. */
  ticket?: UploadTicket
}

export const viewerID = () => user.get()?.ID ?? 0

/** How far the signed-in person sees the checklist answered. Follows every answer, on this screen or another. */
export const roundOf = (api: ChecklistApi): Round => ({
  quests: api.checklist.quests,
  fixedOrder: api.checklist.fixedOrder,
  isWalk: api.subject.type === 'WALK',
  answerOf: answersFor(api, deviceLog.value, viewerID()),
})

export const timeLimitOf = ({ checklist, subject }: ChecklistApi) =>
  answerTimeLimit(checklist, quorls.get()?.[subject.quorlID ?? '']?.checklistTimeLimit)

/** Answers an item. Gives back what is wrong with it, or nothing: then the answer shows at once, and is on its way. */
export function respond(api: ChecklistApi, shown: Quest, wish: Wish): string | undefined {
  const me = viewerID()
  const now = toSeconds(new Date())
  const round = roundOf(api)
  // The entry may have been read anew while one wrote: the item is another object then.
  const quest = round.quests.find(({ ID }) => sameId(ID, shown.ID)) ?? shown
  const current = round.answerOf(quest)
  const { response = current.response, comment = current.comment, state, files = [], meta, ticket } = wish
  const { formerNote = current.comment } = wish
  const given = completed(quest, { state, response, comment, activeUserID: me })
  const isSameText = String(given.response ?? '') === String(current.response ?? '')
  const saysSame = given.state === current.state && isSameText
  const addsSomething = Boolean((given.comment ?? '') !== (current.comment ?? '') || files.length || meta || ticket)
  // Who answers a checkpoint again is there again.
  const isRepeated = saysSame && !addsSomething && isCheckpoint(quest) && state === 'done'
  // On a walk a scan says so, whoever was there before, and changes no answer. Where the walk still is, one is enough.
  const isScan = isRepeated && needsTag(quest)
  const active = activeCheckpoint(round)
  const comesBack = isScan && active && active !== quest
  const changed: ShownAnswer = comesBack ? { state: 'unset' } : current
  const isTooOld = blockedByReadOnly(changed, timeLimitOf(api), now)
  if (isScan && (isTooOld || isForeign(api, changed, me))) return undefined
  if (isTooOld) return lang.t('This subtask cannot be changed anymore!', 'checklist')
  if (getWalkSetupNeeded(round.quests)) return lang.t('Please configure the NFC checkpoints.', 'checklist')
  // Of what is answered already more can be told from anywhere.
  const needsTurn = state !== 'unset' && !(saysSame && addsSomething)
  if (needsTurn && !getPossibleQuests(round).has(quest)) return orderMessage(round, quest)
  const complaint = validateResponse(api, quest, given, changed)
  if (complaint) return complaint

  if (saysSame && !addsSomething && !isRepeated) return undefined
  api.needsFirst?.()
  // Nobody wants to write or photograph it twice; a mere tap is quickly done.
  if (api.needsFirst && isSameText && !addsSomething) return undefined
  answerQueue[api.needsFirst ? 'hold' : 'add']({
    place: placeOf(api.apiBase, api.subject),
    apiBase: api.apiBase,
    request: {
      ...given,
      questID: quest.ID!,
      checklistID: api.checklist.ID!,
      item: api.subject,
      userID: me,
      // A note or a photo doesn't make an answer any younger.
      createTime: (saysSame && !isRepeated && current.createTime) || now,
      formerResponse: replacedBy({ ...current, comment: formerNote }),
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
