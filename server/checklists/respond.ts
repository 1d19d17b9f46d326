import type { QuestRespondAnswer, QuestRespondRequest } from '../../api/tasks/checklists.ts'
import { storedNumber } from '../../api/numbers.ts'
import {
  answerTimeLimit,
  changesNote,
  complaintAbout,
  isCheckpoint,
  needsTag,
  questsBelow,
} from '../../api/tasks/quests.ts'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/refusal.ts'
import { unixNow } from '../core/time/time.ts'
import { isSameAnswer, plainAnswer, refusalOf, type Answer, type Answerer } from './answers.ts'
import { madeOf, readChecklist, type StoredChecklist, type StoredQuest } from './checklists.ts'
import type { ChecklistUse } from './host.ts'
import { measuring } from './measuring.ts'
import { currentResponse, isComplete, writeResponse, type ResponseRow } from './responses.ts'

interface Place {
  db: Database
  use: ChecklistUse
  checklist: StoredChecklist
  by: Answerer
}

/** Keeps an answer, and gives the ones that changed. To be called in a transaction. */
export function respond(db: Database, use: ChecklistUse, userID: number, request: QuestRespondRequest) {
  const checklist = use.checklistID ? readChecklist(db, use.checklistID) : undefined
  const quest = checklist && findQuest(db, checklist, Number(request.questID))
  if (!quest) throw new Refusal(409, 'This checklist has changed in the meantime')
  checklist.mode = use.mode
  const isRecipient = use.recipients.includes(userID)
  const place: Place = { db, use, checklist, by: { userID, isRecipient, isManager: use.isManager } }
  return quest.questType === 'headline'
    ? checkAll(place, quest, givenAt(request, unixNow()))
    : answerOne(place, quest, request)
}

/** The item, or the one that has its place by now: a device without a connection knows the list as it was. */
function findQuest(db: Database, { ID, quests }: StoredChecklist, questID: number): StoredQuest | undefined {
  const present = quests.find(quest => quest.ID === questID)
  if (present) return present
  const same = db.get<{ questID: number }>(
    `WITH RECURSIVE ${madeOf('meant', 'SELECT ?1, ?1')},
       ${madeOf('here', 'SELECT ID, ID FROM quests WHERE checklistID = ?2')}
     SELECT here.questID FROM here JOIN meant ON meant.ID = here.ID LIMIT 1`,
    questID,
    ID,
  )
  return quests.find(quest => quest.ID === same?.questID)
}

/** The recipient for whom the answer counts: with "each", managers may answer for somebody else. */
function countsFor({ use, checklist, by }: Place, wish: number): number {
  return checklist.mode === 'each' && by.isManager && use.recipients.includes(wish) ? wish : by.userID
}

function timeLimitOf({ db, use, checklist }: Place): number | undefined {
  const quorl = db.get<{ limit: number | null }>(
    `SELECT json_extract(options, '$.checklistTimeLimit') AS "limit" FROM quorls WHERE ID = ?`,
    use.quorlID,
  )
  return answerTimeLimit(checklist, quorl?.limit)
}

interface Outcome extends Pick<QuestRespondAnswer, 'info' | 'actions' | 'warningMessage'> {
  changed: ResponseRow[]
}

function answerOne(place: Place, quest: StoredQuest, request: QuestRespondRequest): Outcome {
  const { db, use, checklist, by } = place
  const now = unixNow()
  const createTime = givenAt(request, now)
  const userID = countsFor(place, Number(request.userID))
  const existing = currentResponse(db, use, checklist.mode, quest.ID, userID)
  const former = request.formerResponse ?? {}
  const isNoteHers = changesNote(request)
  const answer: Answer = {
    userID,
    activeUserID: by.userID,
    state: request.state,
    response: request.response === undefined || request.response === null ? null : String(request.response),
    comment: (isNoteHers || !existing ? request.comment : existing.comment) ?? null,
    createTime,
  }
  // A tag that is scanned again says that somebody is there now, whoever was before. A tap proves nothing.
  const isThereAgain =
    needsTag(quest) &&
    existing?.state === 'done' &&
    isSameAnswer({ ...answer, userID: existing.userID, activeUserID: existing.activeUserID }, existing)
  const refusal = refusalOf(
    {
      answer,
      now,
      timeLimit: timeLimitOf(place),
      formerTime: former.createTime,
      formerNote: isNoteHers ? former.comment : existing?.comment,
    },
    isThereAgain ? undefined : existing,
    by,
  )
  if (refusal) throw new AnswerRefused(refusal, quest.ID, existing)
  const complaint = complaintAbout(quest, answer)
  if (complaint) throw new AnswerRefused(complaint, quest.ID)

  const meta = request.meta ?? (existing?.meta ? JSON.parse(existing.meta) : null)
  const isSame = existing && (isThereAgain || isSameAnswer(answer, existing))
  const isNews = isCheckpoint(quest) && existing && createTime >= existing.createTime
  if (isSame && !isNews && !request.meta) return { changed: [existing] }
  // Who only adds a note to an answer doesn't take it over.
  const isSameSaying = existing?.state === answer.state && (existing.response ?? '') === (answer.response ?? '')
  const activeUserID = isSameSaying && !isThereAgain ? existing.activeUserID : answer.activeUserID
  return keep(place, quest, { ...answer, activeUserID }, meta, existing)
}

/** An answer that waited for a connection counts from when it was given; a clock that goes ahead counts as now. */
const givenAt = ({ createTime }: QuestRespondRequest, now: number) => Math.min(Math.round(createTime ?? now), now)

function keep(
  place: Place,
  quest: StoredQuest,
  answer: Answer,
  meta: object | null,
  existing?: ResponseRow,
  isLast = true,
): Outcome {
  const { db, use, checklist } = place
  const formerResponse = existing ? plainAnswer(existing) : null
  writeResponse(db, use, quest.ID, { ...answer, formerResponse, meta }, existing)
  const wasOpen = !existing || existing.state === 'unset'
  // Where each answers for herself, only recipients have something to complete.
  const counts = checklist.mode !== 'each' || use.recipients.includes(answer.userID)
  const mayComplete = isLast && wasOpen && counts && answer.state !== 'unset'
  const completes = mayComplete && isComplete(db, use, checklist, answer.userID)
  const changed = currentResponse(db, use, checklist.mode, quest.ID, answer.userID)!
  // Who adds a note to a reading hasn't read the meter again.
  const isRead = quest.questType === 'measurement' && (!existing || readingIn(existing) !== readingIn(changed))
  const warningMessage = isRead ? passOn(place, quest, changed) : undefined
  return {
    changed: [changed],
    ...(warningMessage && { warningMessage }),
    ...(answer.state !== 'unset' && use.answered?.(answer.userID, completes, answer.createTime)),
  }
}

const readingIn = ({ state, response }: Answer) => (state === 'unset' ? undefined : storedNumber(response))

/** What was read at a machine is kept with it. */
function passOn({ db, use }: Place, { asset, meta }: StoredQuest, answer: ResponseRow) {
  const named = Number(asset?.ID || meta.assetID || 0)
  const assetID = named || use.assetID
  if (!assetID) return undefined
  return measuring.follow?.(db, {
    assetID,
    isNamed: Boolean(named),
    isOfDay: use.isOfDay,
    responseID: answer.ID,
    quorlID: use.quorlID,
    userID: answer.activeUserID,
    value: readingIn(answer),
    time: answer.createTime,
  })
}

function checkAll(place: Place, headline: StoredQuest, createTime: number): Outcome {
  const { db, use, checklist, by } = place
  if (!by.isRecipient && !by.isManager) throw new Refusal(403, 'NOT_ALLOWED_TO_CHECK')
  const open = questsBelow(checklist.quests, headline).flatMap(quest => {
    const existing = currentResponse(db, use, checklist.mode, quest.ID, by.userID)
    return existing && existing.state !== 'unset' ? [] : { quest, existing }
  })
  const answer = { userID: by.userID, activeUserID: by.userID, createTime, response: null }
  const outcomes = open.map(({ quest, existing }, at) =>
    // To look through a long list after each of its items would hold up the others.
    keep(
      place,
      quest,
      { ...answer, state: 'done', comment: existing?.comment ?? null },
      null,
      existing,
      at === open.length - 1,
    ),
  )
  return Object.assign({}, ...outcomes, { changed: outcomes.flatMap(({ changed }) => changed) }) as Outcome
}

/** The app shows the reason at the item, with the answer that the server holds. */
export class AnswerRefused extends Error {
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
