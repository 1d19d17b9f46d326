import type { QuestRespondAnswer, QuestRespondRequest } from '../../api/tasks/checklists.ts'
import { parseStoredNumber } from '../../api/numbers.ts'
import {
  answerTimeLimit,
  changesNote,
  findAnswerError,
  isCheckpoint,
  needsTag,
  questsBelow,
} from '../../api/tasks/quests.ts'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'
import { unixNow } from '../core/time/time.ts'
import { hasSameContent, isSameAnswer, plainAnswer, rejectionOf, type Answer, type Answerer } from './answers.ts'
import { questVersionsSql, readChecklist, type StoredChecklist, type StoredQuest } from './checklists.ts'
import type { ChecklistUse } from './host.ts'
import { meterAccess } from './meters.ts'
import { currentResponse, isComplete, writeAnswer, type ResponseRow } from './responses.ts'

interface AnswerContext {
  db: Database
  use: ChecklistUse
  checklist: StoredChecklist
  answerer: Answerer
}

/** Stores the answer to a checklist item. Returns all answers that this changes. Call this inside a transaction. */
export function respond(db: Database, use: ChecklistUse, userID: number, request: QuestRespondRequest) {
  const checklist = use.checklistID ? readChecklist(db, use.checklistID) : undefined
  const quest = checklist && findQuest(db, checklist, Number(request.questID))
  if (!quest) throw new HttpError(409, 'This checklist has changed in the meantime')
  checklist.mode = use.mode
  const isRecipient = use.recipients.includes(userID)
  const context: AnswerContext = { db, use, checklist, answerer: { userID, isRecipient, isManager: use.isManager } }
  if (quest.questType === 'headline') return checkAll(context, quest, answerTimeOf(request, unixNow()))
  return answerOne(context, quest, request)
}

/**
 * Finds a checklist item by its ID. If the device was offline and has an older checklist, returns the current version
 * of the item.
 */
function findQuest(db: Database, { ID, quests }: StoredChecklist, questID: number): StoredQuest | undefined {
  const quest = quests.find(quest => quest.ID === questID)
  if (quest) return quest
  const currentVersion = db.get<{ questID: number }>(
    `WITH RECURSIVE ${questVersionsSql('meant', 'SELECT ?1, ?1')},
       ${questVersionsSql('here', 'SELECT ID, ID FROM quests WHERE checklistID = ?2')}
     SELECT here.questID FROM here JOIN meant ON meant.ID = here.ID LIMIT 1`,
    questID,
    ID,
  )
  return quests.find(quest => quest.ID === currentVersion?.questID)
}

/** Returns the recipient for whom the answer counts. In mode "each", managers may answer for somebody else. */
function recipientOfAnswer({ use, checklist, answerer }: AnswerContext, requestedID: number): number {
  const mayAnswerFor = checklist.mode === 'each' && answerer.isManager && use.recipients.includes(requestedID)
  return mayAnswerFor ? requestedID : answerer.userID
}

/** Returns after how many seconds answers to this checklist can't be changed. Undefined if there is no limit. */
function timeLimitOf({ db, use, checklist }: AnswerContext): number | undefined {
  const quorl = db.get<{ limit: number | null }>(
    `SELECT json_extract(options, '$.checklistTimeLimit') AS "limit" FROM quorls WHERE ID = ?`,
    use.quorlID,
  )
  return answerTimeLimit(checklist, quorl?.limit)
}

/** The answers that were stored, and what the app should show or offer next. */
interface Outcome extends Pick<QuestRespondAnswer, 'info' | 'actions' | 'warningMessage'> {
  changed: ResponseRow[]
}

/** Stores the answer to one item. Throws if it is rejected. */
function answerOne(context: AnswerContext, quest: StoredQuest, request: QuestRespondRequest): Outcome {
  const { db, use, checklist, answerer } = context
  const now = unixNow()
  const userID = recipientOfAnswer(context, Number(request.userID))
  const existing = currentResponse(db, use, checklist.mode, quest.ID, userID)
  const { state, response = null, comment = null } = request
  const isNoteChanged = changesNote(request)
  const answer: Answer = {
    userID,
    activeUserID: answerer.userID,
    state,
    response: response === null ? null : String(response),
    comment: isNoteChanged || !existing ? comment : existing.comment,
    createTime: answerTimeOf(request, now),
  }
  // Scanning the tag of a checkpoint again is a new visit, even if a colleague was there before. A tap isn't.
  const isRepeatedVisit = needsTag(quest) && existing?.state === 'done' && hasSameContent(answer, existing)

  const knownAnswer = request.formerResponse ?? {}
  const attempt = {
    answer,
    now,
    timeLimit: timeLimitOf(context),
    previousTime: knownAnswer.createTime,
    previousNote: isNoteChanged ? knownAnswer.comment : existing?.comment,
  }
  const rejection = rejectionOf(attempt, isRepeatedVisit ? undefined : existing, answerer)
  if (rejection) throw new AnswerRejected(rejection, quest.ID, existing)
  const error = findAnswerError(quest, answer)
  if (error) throw new AnswerRejected(error, quest.ID)

  // A retry of the same answer changes nothing, unless it is a new visit of a checkpoint.
  const isSame = existing && (isRepeatedVisit || isSameAnswer(answer, existing))
  const isNewVisit = existing && isCheckpoint(quest) && answer.createTime >= existing.createTime
  if (isSame && !isNewVisit && !request.meta) return { changed: [existing] }

  // A user who only adds a note doesn't become the author of the answer.
  const isSameValue = existing?.state === answer.state && (existing.response ?? '') === (answer.response ?? '')
  if (isSameValue && !isRepeatedVisit) answer.activeUserID = existing.activeUserID
  const meta = request.meta ?? (existing?.meta ? JSON.parse(existing.meta) : null)
  return storeAnswer(context, quest, answer, { meta, existing })
}

/**
 * Returns when the answer was given: queued answers arrive later. If the clock of the device is ahead, returns the
 * current time.
 */
const answerTimeOf = ({ createTime }: QuestRespondRequest, now: number) => Math.min(Math.round(createTime ?? now), now)

interface StoreOptions {
  meta: object | null
  /** The previous answer. */
  existing?: ResponseRow
  /** Whether more answers follow, so that it is too early to check whether the checklist is complete. */
  hasMore?: boolean
}

/** Stores an answer with its meter reading, and informs the entry to which the checklist belongs. */
function storeAnswer(
  context: AnswerContext,
  quest: StoredQuest,
  answer: Answer,
  { meta, existing, hasMore = false }: StoreOptions,
): Outcome {
  const { db, use, checklist } = context
  const { userID, state, createTime } = answer
  const formerResponse = existing ? plainAnswer(existing) : null
  writeAnswer(db, use, quest.ID, { ...answer, formerResponse, meta }, existing)

  const isNewlyAnswered = state !== 'unset' && (!existing || existing.state === 'unset')
  // In mode "each", only recipients have a checklist to complete.
  const hasChecklist = checklist.mode !== 'each' || use.recipients.includes(userID)
  const isCompleteNow = !hasMore && isNewlyAnswered && hasChecklist && isComplete(db, use, checklist, userID)

  const stored = currentResponse(db, use, checklist.mode, quest.ID, userID)!
  const outcome: Outcome = { changed: [stored] }
  // A note that is added to an answer isn't a new meter reading.
  const isNewReading = quest.questType === 'measurement' && (!existing || readingIn(existing) !== readingIn(stored))
  const warningMessage = isNewReading ? storeReading(context, quest, stored) : undefined
  if (warningMessage) outcome.warningMessage = warningMessage
  if (state === 'unset') return outcome
  return { ...outcome, ...use.answered?.(userID, isCompleteNow, createTime) }
}

/** Returns the value of a meter in an answer. Undefined if the answer was revoked. */
const readingIn = ({ state, response }: Answer) => (state === 'unset' ? undefined : parseStoredNumber(response))

/** Stores a meter reading with its asset. Returns a warning if the value is unusual. */
function storeReading({ db, use }: AnswerContext, { asset, meta }: StoredQuest, answer: ResponseRow) {
  const namedID = Number(asset?.ID || meta.assetID || 0)
  // Without a machine of its own, the item refers to the machine that the work is about.
  const assetID = namedID || use.assetID
  if (!assetID) return undefined
  return meterAccess.storeAnsweredReading?.(db, {
    assetID,
    isNamed: Boolean(namedID),
    isForOneDate: use.isForOneDate,
    responseID: answer.ID,
    quorlID: use.quorlID,
    userID: answer.activeUserID,
    value: readingIn(answer),
    time: answer.createTime,
  })
}

/** Marks all open items below a headline as done. */
function checkAll(context: AnswerContext, headline: StoredQuest, createTime: number): Outcome {
  const { db, use, checklist, answerer } = context
  if (!answerer.isRecipient && !answerer.isManager) throw new HttpError(403, 'NOT_ALLOWED_TO_CHECK')
  const items = questsBelow(checklist.quests, headline).map(quest => ({
    quest,
    existing: currentResponse(db, use, checklist.mode, quest.ID, answerer.userID),
  }))
  const openItems = items.filter(({ existing }) => !existing || existing.state === 'unset')

  const total: Outcome = { changed: [] }
  for (const [index, { quest, existing }] of openItems.entries()) {
    const answer: Answer = {
      userID: answerer.userID,
      activeUserID: answerer.userID,
      createTime,
      response: null,
      state: 'done',
      comment: existing?.comment ?? null,
    }
    // Check only after the last item whether the checklist is complete: that takes long in a long checklist.
    const hasMore = index < openItems.length - 1
    const { changed, ...news } = storeAnswer(context, quest, answer, { meta: null, existing, hasMore })
    total.changed.push(...changed)
    Object.assign(total, news)
  }
  return total
}

/** Thrown if an answer is rejected. The app shows the reason next to the checklist item, with the current answer. */
export class AnswerRejected extends Error {
  key: string
  questID: number
  existing?: ResponseRow
  constructor(key: string, questID: number, existing?: ResponseRow) {
    super(key)
    this.key = key
    this.questID = questID
    this.existing = existing
  }
}
