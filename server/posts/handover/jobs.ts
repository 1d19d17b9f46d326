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
export function shownActions(post: PostRow): ApiAction[] {
  if (!isConnected(post)) return []
  return partnerOf(post)!.actions.map(action => {
    const shownFields = action.fields?.filter(field => !isHidden(field))
    return { ...action, fields: shownFields?.length ? shownFields : undefined }
  })
}

/** Returns the results of all actions that users took with a partner's post, the oldest first. */
export function jobResults(db: Database, postID: number): ApiActionResult[] {
  const jobs = db.all<JobRow>('SELECT * FROM partnerJobs WHERE postID = ? ORDER BY ID', postID)
  return jobs.map(({ ID, label, status, createrID, createTime, results }) => ({
    label,
    actionType: status === 'done' ? 'success' : undefined,
    job: { ID, status },
    createrID,
    createTime,
    fields: JSON.parse(results),
  }))
}

type FieldValues = Record<string, unknown>

const isFilled = (value: unknown) =>
  typeof value === 'string' ? hasContent(value) : value !== null && value !== undefined

/**
 * Returns the values for the fields that an action of the partner requires, and no others. Throws if one is missing.
 * Hidden fields have the value that the partner has given them.
 */
function requestedFields({ fields = [] }: ApiAction, sentValues: FieldValues): FieldValues {
  const values: FieldValues = {}
  for (const field of fields) {
    const key = 'name' in field ? field.name : field.field
    const value = Object.hasOwn(sentValues, key) ? sentValues[key] : undefined
    if (isHidden(field)) {
      values[key] = { name: key, value: (field as { value?: unknown }).value }
    } else if (isFilled(value)) {
      values[key] = typeof value === 'string' ? cleanHtml(value) : value
    } else if (!field.optional) {
      throw new HttpError(400, 'Something the partner needs is missing')
    }
  }
  return values
}

/** Creates a job for a partner, and returns its ID. While it is pending, identical requests return the same job. */
export function createJob(
  db: Database,
  postID: number,
  userID: number,
  { actionType: actionName, fields: sentValues, lastJobID }: DoActionRequest,
): number {
  const post = postRow(db, postID)!
  const actions = isConnected(post) ? partnerOf(post)!.actions : []
  const action = actions.find(({ action }) => action === actionName)
  if (!action) throw new HttpError(404, 'This no longer exists.')
  const fields = JSON.stringify(requestedFields(action, { ...sentValues }))
  const pending = db.get<JobRow>(
    "SELECT * FROM partnerJobs WHERE postID = ? AND action = ? AND status = 'pending'",
    postID,
    actionName,
  )
  if (pending && pending.fields !== fields) {
    throw new HttpError(409, 'Someone has just started this. Please wait for the result.')
  }
  // Two users who read a guest's review at the same time must not both answer it.
  const isDone = db.get(
    "SELECT 1 FROM partnerJobs WHERE postID = ? AND action = ? AND status = 'done' AND ID > ?",
    postID,
    actionName,
    Number(lastJobID ?? Number.MAX_SAFE_INTEGER),
  )
  if (isDone) throw outdatedVersionError()
  if (pending) return pending.ID
  const { label } = action
  const createTime = unixNow()
  return db.insert('partnerJobs', { postID, action: actionName, label, fields, createrID: userID, createTime })
}

export const findJob = (db: Database, ID: number) => db.get<JobRow>('SELECT * FROM partnerJobs WHERE ID = ?', ID)
