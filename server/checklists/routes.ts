import type {
  ChecklistSaveAnswer,
  ChecklistSaveRequest,
  QuestRespondAnswer,
  QuestRespondRequest,
  SetIncompleteAnswer,
  SetIncompleteRequest,
} from '../../api/tasks/checklists.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  idOrNull,
  objectSchema,
  stringSchema,
  nullableStringSchema,
  timeSchema,
  unused,
} from '../core/requests/schemas.ts'
import { applyUploads } from '../entries/files/applyUploads.ts'
import { cleanHtml } from '../entries/richText.ts'
import { storeTags, readChecklist, saveChecklist, type StoredChecklist } from './checklists.ts'
import type { ChecklistHost, ChecklistUse } from './host.ts'
import { withCurrentAsset } from './meters.ts'
import { AnswerRejected, respond } from './respond.ts'
import { filesOfResponse, resetResponses, toAnswerRecords, type ResponseRow } from './responses.ts'

const numberText = { anyOf: [stringSchema(50), { type: 'number' }, { type: 'null' }] }
/**
 * Schema for those settings of a checklist item that the server uses. An empty array means that there are no settings.
 */
const meta = {
  anyOf: [
    objectSchema(
      {},
      {
        numberMin: numberText,
        numberMax: numberText,
        selectOptions: { type: 'array', items: stringSchema(1000), nullable: true },
        location: { anyOf: [optionalIdSchema, { type: 'array', items: { type: 'object' } }] },
      },
    ),
    { type: 'array', maxItems: 0 },
    { type: 'null' },
  ],
}

const anyOrNull = (type: string) => ({ type, nullable: true })

const quest = objectSchema(
  {
    questType: { enum: ['quest', 'headline', 'status', 'checkpoint', 'measurement'] },
    response: { enum: ['none', 'optional', 'required', 'number', 'select'] },
  },
  { ID: idOrNull, quest: nullableStringSchema(100_000), meta, asset: anyOrNull('object') },
)

const place = { taskID: optionalIdSchema, dayID: optionalIdSchema }
const item = objectSchema({}, place)

const saveBody = objectSchema<ChecklistSaveRequest>(
  { quests: { type: 'array', items: quest, maxItems: 1000 } },
  {
    title: nullableStringSchema(1000),
    mode: { enum: ['alone', 'each', 'cooperative', null] },
    flags: { type: 'array', items: stringSchema(50), nullable: true },
    ...place,
    quorlID: optionalIdSchema,
    type: nullableStringSchema(60),
  },
)

const respondBody = objectSchema<QuestRespondRequest>(
  {
    checklistID: idSchema,
    questID: idSchema,
    item,
    state: { enum: ['unset', 'done', 'problem', 'skipped', 'process'] },
  },
  {
    userID: idSchema,
    activeUserID: unused,
    responseTime: unused,
    response: { anyOf: [stringSchema(100_000), { type: 'number' }, { type: 'null' }] },
    comment: nullableStringSchema(100_000),
    createTime: { ...timeSchema, nullable: true },
    formerResponse: { ...objectSchema({}, { createTime: { ...timeSchema, nullable: true } }), nullable: true },
    latestResponseCreateTime: { anyOf: [{ type: 'number' }, { const: 'unset' }] },
    ticket: nullableStringSchema(200),
    meta: anyOrNull('object'),
  },
)

type SaveRequest = FastifyRequest<{ Body: ChecklistSaveRequest; Params: { checklistID?: string } }>

/** Routes for the checklists of a host. */
export function checklistRoutes(app: FastifyInstance, host: ChecklistHost) {
  for (const path of ['save', 'save/:checklistID']) {
    app.post<{ Body: ChecklistSaveRequest; Params: { checklistID?: string } }>(
      `/${host.base}/${path}`,
      { schema: { body: saveBody } },
      (request): ChecklistSaveAnswer => ({ success: true, checklist: saveByForm(host, request) }),
    )
  }
  app.post<{ Body: QuestRespondRequest }>(
    `/${host.base}/respond`,
    { schema: { body: respondBody } },
    (request): QuestRespondAnswer => answerQuest(host, request),
  )
  app.post<{ Body: SetIncompleteRequest }>(
    `/${host.base}/setIncomplete`,
    { schema: { body: objectSchema<SetIncompleteRequest>({ checklistID: idSchema, item }) } },
    (request): SetIncompleteAnswer => revokeAllAnswers(host, request),
  )
}

/** Stores a checklist from its form. If only the tags of checkpoints have changed, no new checklist is created. */
function saveByForm(host: ChecklistHost, request: SaveRequest): StoredChecklist {
  const { db } = request.server
  const quorlID = host.requireEdit(request, request.body)
  const quests = request.body.quests.map(item => ({ ...item, quest: cleanHtml(item.quest ?? '') }))
  const previousID = Number(request.params.checklistID ?? 0) || null
  const { userID } = sessionOf(request)
  const requested: ChecklistSaveRequest = { ...request.body, quests }
  if (previousID && requested.copyList === false && host.isChecklistOf(db, previousID, request.body)) {
    const checklist = db.transaction(() => {
      const stored = storeTags(db, previousID, requested)
      if (stored) host.noteChange?.(request, request.body)
      return stored
    })
    if (checklist) return checklist
  }

  requested.quests = quests.map(item => withCurrentAsset(db, item, { userID, quorlID }))
  const isUsedBesides = (ID: number) => host.isUsedElsewhere(db, ID, request.body)
  return saveChecklist(db, userID, previousID, requested, isUsedBesides)
}

/** Returns answers as the API sends them. */
const toRecords = (db: Database, use: ChecklistUse, rows: ResponseRow[]) =>
  toAnswerRecords(db, use, rows, use.showFollowUp)

/** Stores the answer to a checklist item, with its files. */
function answerQuest(host: ChecklistHost, request: FastifyRequest<{ Body: QuestRespondRequest }>): QuestRespondAnswer {
  const { db } = request.server
  const { item, createTime, ticket } = request.body
  const use = host.use(request, item, createTime ?? undefined)
  const { userID } = sessionOf(request)
  try {
    const { changed, ...news } = db.transaction(() => {
      const outcome = respond(db, use, userID, request.body)
      const [response] = outcome.changed
      if (response && ticket) applyUploads(db, { ticket, userID }, use, filesOfResponse(response))
      return outcome
    })
    return { success: true, changes: { new: toRecords(db, use, changed) }, ...news }
  } catch (error) {
    if (!(error instanceof AnswerRejected)) throw error
    const { key, questID, existing } = error
    const existingResponse = existing && toRecords(db, use, [existing])[0]
    throw new HttpError(409, key, { errors: [{ key, data: { questID, existingResponse } }] })
  }
}

/** Revokes the answers of all users, and returns them. */
function revokeAllAnswers(
  host: ChecklistHost,
  request: FastifyRequest<{ Body: SetIncompleteRequest }>,
): SetIncompleteAnswer {
  const { db } = request.server
  const use = host.use(request, request.body.item)
  const { userID } = sessionOf(request)
  const checklist = use.checklistID && readChecklist(db, use.checklistID)
  if (!checklist || !use.isManager) throw new HttpError(403, 'NOT_ALLOWED_TO_CHECK')
  const rows = db.transaction(() => resetResponses(db, use, userID))
  return { success: true, changes: { new: toRecords(db, use, rows) } }
}
