import type { ApiAction, ApiActionResult, ApiField, DoActionRequest, JobStatus } from '../../../api/posts/handovers.ts'
import type { Database } from '../../core/data/database.ts'
import { outdated, Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import { cleanHtml, hasContent } from '../../entries/richText.ts'
import { optionsOf, postRow, type PostRow } from '../rows.ts'
import { outside, type HandoverOptions } from './outside.ts'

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

const isConnected = (post: PostRow) => outside.partners.has(partnerOf(post)?.apiType ?? '')

const isHidden = (field: ApiField) => field.type === 'hidden'

/** What can be done with it now. Fields that nobody fills in stay here: they are between the partner and this server. */
export const shownActions = (post: PostRow): ApiAction[] =>
  isConnected(post)
    ? partnerOf(post)!.actions.map(({ fields = [], ...action }) => {
        const shown = fields.filter(field => !isHidden(field))
        return shown.length ? { ...action, fields: shown } : action
      })
    : []

/** The newest last. */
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

type Given = Record<string, unknown>

const isFilled = (value: unknown) =>
  typeof value === 'string' ? hasContent(value) : value !== null && value !== undefined

/** What the partner asked for, and nothing else. */
function givenFields({ fields = [] }: ApiAction, sent: Given): Given {
  return Object.fromEntries(
    fields.flatMap(field => {
      const key = 'name' in field ? field.name : field.field
      if (isHidden(field)) return [[key, { name: key, value: (field as { value?: unknown }).value }]]
      const value = Object.hasOwn(sent, key) ? sent[key] : undefined
      if (isFilled(value)) return [[key, typeof value === 'string' ? cleanHtml(value) : value]]
      if (!field.optional) throw new Refusal(400, 'Something that the partner needs is missing')
      return []
    }),
  )
}

/** Writes down what a partner is to do. As long as that isn't over, the same wish is the same job. */
export function orderJob(
  db: Database,
  postID: number,
  userID: number,
  { actionType: wanted, fields: sent, lastJobID }: DoActionRequest,
): number {
  const post = postRow(db, postID)!
  const action = isConnected(post) && partnerOf(post)!.actions.find(one => one.action === wanted)
  if (!action) throw new Refusal(404, 'This no longer exists.')
  const fields = JSON.stringify(givenFields(action, { ...sent }))
  const open = db.get<JobRow>(
    "SELECT * FROM partnerJobs WHERE postID = ? AND action = ? AND status = 'pending'",
    postID,
    wanted,
  )
  if (open && open.fields !== fields)
    throw new Refusal(409, 'Somebody has just started this. Please wait for the result.')
  // A guest's review is answered once, also by two people who read it at the same time.
  const isDone = db.get(
    "SELECT 1 FROM partnerJobs WHERE postID = ? AND action = ? AND status = 'done' AND ID > ?",
    postID,
    wanted,
    Number(lastJobID ?? Number.MAX_SAFE_INTEGER),
  )
  if (isDone) throw outdated()
  const { label } = action
  return (
    open?.ID ??
    db.insert('partnerJobs', { postID, action: wanted, label, fields, createrID: userID, createTime: unixNow() })
  )
}

export const findJob = (db: Database, ID: number) => db.get<JobRow>('SELECT * FROM partnerJobs WHERE ID = ?', ID)
