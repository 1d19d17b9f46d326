import type { UploadTicket } from '@api/entries/attachments.ts'
import type { PendingFile } from './fileStore.ts'

/** Files to upload before their change is sent, and how many of them the server already has. */
export interface PendingFiles {
  path: string
  subject: Record<string, unknown>
  kept: PendingFile[]
  ticket?: UploadTicket
  uploaded?: number
  /**
   * IDs of the uploaded files that still belong to the change, if the form has already uploaded files under this
   * ticket. The server removes the others.
   */
  shown?: number[]
}

/**
 * A change that the server has not accepted yet, such as a minibar charge or a new status of a room. Users make these
 * changes on their rounds, where they are often offline.
 */
export interface PendingChange {
  /** Idempotency key of the request. */
  key: string
  path: string
  /** Body of the request. Includes the time of the tap as `createTime`. */
  body: object
  /** Description of the change for the user who made it, including any text they typed. */
  title: string
  /** Name of the entry, unless `title` contains it. Pages other than the entry's own need it. */
  entryName?: string
  /** The room or machine whose page shows the change while it is pending, such as "asset 7". */
  about: string
  /**
   * The resource that the change applies to, if several pages can change it: a room has one page for its cleaning, and
   * one for the inspection.
   */
  thing?: string
  /** Checklists whose pending answers must be sent before this change. */
  after?: string[]
  files?: PendingFiles
  /** Whether this change is a step of a room or machine, such as "done". */
  isStep?: boolean
  /** URL of the form in which the user can enter the change again, if it conflicts with the current state. */
  formUrl?: string
  /** The server's reason for rejecting the change. Without a reason, the change is queued. */
  refusal?: string
  /** Whether the change conflicts with the current state (status 409), so that sending it again won't help. */
  isOutdated?: boolean
}

/** A step that the server has accepted, and the time from which it applies there (Unix seconds). */
export interface ConfirmedStep extends Pick<PendingChange, 'about' | 'body'> {
  since: number
}

/**
 * The changes of one user that this device knows, but a loaded page may not contain. Never rename these fields, or those
 * of a change: devices have stored them.
 */
export interface LocalChanges {
  /** Queued changes in the order they were made, and rejected ones until the user retries or discards them. */
  changes: PendingChange[]
  /** The steps that the server has accepted recently. Pages from the cache don't contain them yet. */
  taken: ConfirmedStep[]
}

export const noLocalChanges: LocalChanges = { changes: [], taken: [] }

const maxConfirmedSteps = 100

export const queuedChanges = ({ changes }: LocalChanges) => changes.filter(({ refusal }) => !refusal)
export const rejectedChanges = ({ changes }: LocalChanges) => changes.filter(({ refusal }) => refusal)
export const isQueued = (local: LocalChanges, key: string) => queuedChanges(local).some(change => change.key === key)

/** Whether a change has left the queue since `previous`. New changes may have been added meanwhile. */
export function hasLeftQueue(local: LocalChanges, previous: LocalChanges): boolean {
  const queuedKeys = new Set(queuedChanges(local).map(({ key }) => key))
  return queuedChanges(previous).some(({ key }) => !queuedKeys.has(key))
}

/** Adds a change. A step removes the rejected changes of its page, since the user has seen them. */
export function add(local: LocalChanges, added: PendingChange): LocalChanges {
  const isReplaced = ({ refusal, about }: PendingChange) => added.isStep && refusal && about === added.about
  return { ...local, changes: [...local.changes.filter(change => !isReplaced(change)), added] }
}

export const update = (local: LocalChanges, { key }: PendingChange, fields: Partial<PendingChange>): LocalChanges => ({
  ...local,
  changes: local.changes.map(change => (change.key === key ? { ...change, ...fields } : change)),
})

export const remove = (local: LocalChanges, { key }: PendingChange): LocalChanges => ({
  ...local,
  changes: local.changes.filter(change => change.key !== key),
})

/** Removes a change that the server has accepted. If it was a step, the server has returned `since`. */
export function confirm(local: LocalChanges, accepted: PendingChange, since?: number): LocalChanges {
  const { about, body } = accepted
  const steps = since === undefined ? [] : [{ about, body, since }]
  return { ...remove(local, accepted), taken: [...local.taken, ...steps].slice(-maxConfirmedSteps) }
}

/**
 * Keeps a rejected change with the reason, or removes it if there is none, because a screen shows the error.
 *
 * The server's state isn't what this device assumed. So forget the steps that it accepted earlier for this page, since
 * they may no longer apply.
 */
export const reject = (
  local: LocalChanges,
  rejected: PendingChange,
  reason?: Pick<PendingChange, 'refusal' | 'isOutdated'>,
): LocalChanges => ({
  ...(reason ? update(local, rejected, reason) : remove(local, rejected)),
  taken: local.taken.filter(({ about }) => about !== rejected.about),
})
