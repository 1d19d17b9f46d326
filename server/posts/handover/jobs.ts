import type { ApiAction, ApiActionResult, ApiField, DoActionRequest, JobStatus } from '../../../api/posts/handovers.ts'
import type { Database } from '../../core/data/database.ts'
import { outdatedVersionError, HttpError } from '../../core/httpError.ts'
import { unixNow } from '../../core/time/time.ts'
import { cleanHtml, hasContent } from '../../entries/richText.ts'
import { optionsOf, postRow, type PostRow } from '../rows.ts'
import { externalSystems, type HandoverOptions } from './partnerConnectors.ts'

export interface JobRow {
  ID: number
  postID: number
  action: string
  label: string
  fields: string
  createrID: number
  createTime: number
  status: JobStatus
  results: string
}

export const partnerOf = (post: PostRow) => (optionsOf(post) as HandoverOptions).partner

const isConnected = (post: PostRow) => externalSystems.partners.has(partnerOf(post)?.apiType ?? '')

const isHidden = (field: ApiField) => field.type === 'hidden'

/**
 * Returns the partner's actions that are possible now. Hidden fields are left out, since they are only for the partner.
 */
export const shownActions = (post: PostRow): ApiAction[] =>
  isConnected(post)
    ? partnerOf(post)!.actions.map(({ fields = [], ...action }) => {
        const shown = fields.filter(field => !isHidden(field))
        return shown.length ? { ...action, fields: shown } : action
      })
    : []

/** Returns the results of all actions that users took with a partner's post, the oldest first. */
export const jobResults = (db: Database, postID: number): ApiActionResult[] =>
  db
    .all<JobRow>('SELECT * FROM partnerJobs WHERE postID = ? ORDER BY ID', postID)
    .map(({ ID, label, status, createrID, createTime, results }) => ({
      label,
      ...(status === 'done' && { actionType: 'success' }),
      job: { ID, status },
      createrID,
      createTime,
      fields: JSON.parse(results),
    }))

type FieldValues = Record<string, unknown>

const isFilled = (value: unknown) =>
  typeof value === 'string' ? hasContent(value) : value !== null && value !== undefined

/**
 * Returns the values for the fields that an action of the partner requires, and no others. Throws if one is missing.
 */
function requestedFields({ fields = [] }: ApiAction, sent: FieldValues): FieldValues {
  return Object.fromEntries(
    fields.flatMap(field => {
      const key = 'name' in field ? field.name : field.field
      if (isHidden(field)) return [[key, { name: key, value: (field as { value?: unknown }).value }]]
      const value = Object.hasOwn(sent, key) ? sent[key] : undefined
      if (isFilled(value)) return [[key, typeof value === 'string' ? cleanHtml(value) : value]]
      if (!field.optional) throw new HttpError(400, 'Something that the partner needs is missing')
      return []
    }),
  )
}

/** Creates a job for a partner, and returns its ID. While it is pending, identical requests return the same job. */
export function createJob(
  db: Database,
  postID: number,
  userID: number,
  { actionType: actionName, fields: sent, lastJobID }: DoActionRequest,
): number {
  const post = postRow(db, postID)!
  const action = isConnected(post) && partnerOf(post)!.actions.find(one => one.action === actionName)
  if (!action) throw new HttpError(404, 'This no longer exists.')
  const fields = JSON.stringify(requestedFields(action, { ...sent }))
  const pending = db.get<JobRow>(
    "SELECT * FROM partnerJobs WHERE postID = ? AND action = ? AND status = 'pending'",
    postID,
    actionName,
  )
  if (pending && pending.fields !== fields)
    throw new HttpError(409, 'Somebody has just started this. Please wait for the result.')
  // Two users who read a guest's review at the same time must not both answer it.
  const isDone = db.get(
    "SELECT 1 FROM partnerJobs WHERE postID = ? AND action = ? AND status = 'done' AND ID > ?",
    postID,
    actionName,
    Number(lastJobID ?? Number.MAX_SAFE_INTEGER),
  )
  if (isDone) throw outdatedVersionError()
  const { label } = action
  return (
    pending?.ID ??
    db.insert('partnerJobs', { postID, action: actionName, label, fields, createrID: userID, createTime: unixNow() })
  )
}

export const findJob = (db: Database, ID: number) => db.get<JobRow>('SELECT * FROM partnerJobs WHERE ID = ?', ID)
