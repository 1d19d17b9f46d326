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
import { isSameAnswer, plainAnswer, rejectionOf, type Answer, type Answerer } from './answers.ts'
import { questVersionsSql, readChecklist, type StoredChecklist, type StoredQuest } from './checklists.ts'
import type { ChecklistUse } from './host.ts'
import { meterAccess } from './meters.ts'
import { currentResponse, isComplete, writeAnswer, type ResponseRow } from './responses.ts'

interface AnswerContext {
  db: Database
  use: ChecklistUse
  checklist: StoredChecklist
  by: Answerer
}

/** Stores the answer to a checklist item. Returns all answers that this changes. Call this inside a transaction. */
export function respond(db: Database, use: ChecklistUse, userID: number, request: QuestRespondRequest) {
  const checklist = use.checklistID ? readChecklist(db, use.checklistID) : undefined
  const quest = checklist && findQuest(db, checklist, Number(request.questID))
  if (!quest) throw new HttpError(409, 'This checklist has changed in the meantime')
  checklist.mode = use.mode
  const isRecipient = use.recipients.includes(userID)
  const context: AnswerContext = { db, use, checklist, by: { userID, isRecipient, isManager: use.isManager } }
  return quest.questType === 'headline'
    ? checkAll(context, quest, givenAt(request, unixNow()))
    : answerOne(context, quest, request)
}

/**
 * Finds a checklist item by its ID. If the device was offline and has an older checklist, returns the current version
 * of the item.
 */
function findQuest(db: Database, { ID, quests }: StoredChecklist, questID: number): StoredQuest | undefined {
  const present = quests.find(quest => quest.ID === questID)
  if (present) return present
  const same = db.get<{ questID: number }>(
    `WITH RECURSIVE ${questVersionsSql('meant', 'SELECT ?1, ?1')},
       ${questVersionsSql('here', 'SELECT ID, ID FROM quests WHERE checklistID = ?2')}
     SELECT here.questID FROM here JOIN meant ON meant.ID = here.ID LIMIT 1`,
    questID,
    ID,
  )
  return quests.find(quest => quest.ID === same?.questID)
}

/** Returns the recipient for whom the answer counts. In mode "each", managers may answer for somebody else. */
function recipientOfAnswer({ use, checklist, by }: AnswerContext, requestedID: number): number {
  return checklist.mode === 'each' && by.isManager && use.recipients.includes(requestedID) ? requestedID : by.userID
}

function timeLimitOf({ db, use, checklist }: AnswerContext): number | undefined {
  const quorl = db.get<{ limit: number | null }>(
    `SELECT json_extract(options, '$.checklistTimeLimit') AS "limit" FROM quorls WHERE ID = ?`,
    use.quorlID,
  )
  return answerTimeLimit(checklist, quorl?.limit)
}

interface Outcome extends Pick<QuestRespondAnswer, 'info' | 'actions' | 'warningMessage'> {
  changed: ResponseRow[]
}

function answerOne(context: AnswerContext, quest: StoredQuest, request: QuestRespondRequest): Outcome {
  const { db, use, checklist, by } = context
  const now = unixNow()
  const createTime = givenAt(request, now)
  const userID = recipientOfAnswer(context, Number(request.userID))
  const existing = currentResponse(db, use, checklist.mode, quest.ID, userID)
  const previous = request.formerResponse ?? {}
  const isNoteChanged = changesNote(request)
  const answer: Answer = {
    userID,
    activeUserID: by.userID,
    state: request.state,
    response: request.response === undefined || request.response === null ? null : String(request.response),
    comment: (isNoteChanged || !existing ? request.comment : existing.comment) ?? null,
    createTime,
  }
  // Scanning the tag of a checkpoint again is a new visit, even if a colleague was there before. A tap isn't.
  const isRepeatedVisit =
    needsTag(quest) &&
    existing?.state === 'done' &&
    isSameAnswer({ ...answer, userID: existing.userID, activeUserID: existing.activeUserID }, existing)
  const rejection = rejectionOf(
    {
      answer,
      now,
      timeLimit: timeLimitOf(context),
      previousTime: previous.createTime,
      previousNote: isNoteChanged ? previous.comment : existing?.comment,
    },
    isRepeatedVisit ? undefined : existing,
    by,
  )
  if (rejection) throw new AnswerRejected(rejection, quest.ID, existing)
  const complaint = findAnswerError(quest, answer)
  if (complaint) throw new AnswerRejected(complaint, quest.ID)

  const meta = request.meta ?? (existing?.meta ? JSON.parse(existing.meta) : null)
  const isSame = existing && (isRepeatedVisit || isSameAnswer(answer, existing))
  const isNewVisit = isCheckpoint(quest) && existing && createTime >= existing.createTime
  if (isSame && !isNewVisit && !request.meta) return { changed: [existing] }
  // A user who only adds a note doesn't become the author of the answer.
  const isSameValue = existing?.state === answer.state && (existing.response ?? '') === (answer.response ?? '')
  const activeUserID = isSameValue && !isRepeatedVisit ? existing.activeUserID : answer.activeUserID
  return storeAnswer(context, quest, { ...answer, activeUserID }, meta, existing)
}

/**
 * Returns when the answer was given: queued answers arrive later. If the clock of the device is ahead, returns the
 * current time.
 */
const givenAt = ({ createTime }: QuestRespondRequest, now: number) => Math.min(Math.round(createTime ?? now), now)

function storeAnswer(
  context: AnswerContext,
  quest: StoredQuest,
  answer: Answer,
  meta: object | null,
  existing?: ResponseRow,
  isLast = true,
): Outcome {
  const { db, use, checklist } = context
  const formerResponse = existing ? plainAnswer(existing) : null
  writeAnswer(db, use, quest.ID, { ...answer, formerResponse, meta }, existing)
  const wasOpen = !existing || existing.state === 'unset'
  // In mode "each", only recipients have a checklist to complete.
  const counts = checklist.mode !== 'each' || use.recipients.includes(answer.userID)
  const mayComplete = isLast && wasOpen && counts && answer.state !== 'unset'
  const completes = mayComplete && isComplete(db, use, checklist, answer.userID)
  const changed = currentResponse(db, use, checklist.mode, quest.ID, answer.userID)!
  // A note that is added to an answer isn't a new meter reading.
  const isRead = quest.questType === 'measurement' && (!existing || readingIn(existing) !== readingIn(changed))
  const warningMessage = isRead ? storeReading(context, quest, changed) : undefined
  return {
    changed: [changed],
    ...(warningMessage && { warningMessage }),
    ...(answer.state !== 'unset' && use.answered?.(answer.userID, completes, answer.createTime)),
  }
}

const readingIn = ({ state, response }: Answer) => (state === 'unset' ? undefined : parseStoredNumber(response))

/** Stores a meter reading with its asset. Returns a warning if the value is unusual. */
function storeReading({ db, use }: AnswerContext, { asset, meta }: StoredQuest, answer: ResponseRow) {
  const namedID = Number(asset?.ID || meta.assetID || 0)
  const assetID = namedID || use.assetID
  if (!assetID) return undefined
  return meterAccess.follow?.(db, {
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

function checkAll(context: AnswerContext, headline: StoredQuest, createTime: number): Outcome {
  const { db, use, checklist, by } = context
  if (!by.isRecipient && !by.isManager) throw new HttpError(403, 'NOT_ALLOWED_TO_CHECK')
  const open = questsBelow(checklist.quests, headline).flatMap(quest => {
    const existing = currentResponse(db, use, checklist.mode, quest.ID, by.userID)
    return existing && existing.state !== 'unset' ? [] : { quest, existing }
  })
  const answer = { userID: by.userID, activeUserID: by.userID, createTime, response: null }
  const outcomes = open.map(({ quest, existing }, at) =>
    // Check only after the last item whether the checklist is complete: that takes long in a long checklist.
    storeAnswer(
      context,
      quest,
      { ...answer, state: 'done', comment: existing?.comment ?? null },
      null,
      existing,
      at === open.length - 1,
    ),
  )
  return Object.assign({}, ...outcomes, { changed: outcomes.flatMap(({ changed }) => changed) }) as Outcome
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
