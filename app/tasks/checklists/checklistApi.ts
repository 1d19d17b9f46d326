import type { Checklist, ChecklistSubject, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'

export type ChecklistRole = 'recipient' | 'creater' | 'admin'

/** What each user may do with a checklist, by user ID. */
export type ChecklistRoleMap = Record<string, { roles: ChecklistRole[] }>

/**
 * All that a checklist component needs to know. Plain data, recreated whenever the entry is loaded; unsent answers are
 * in `answerStore`, and override these.
 */
export interface ChecklistApi {
  /** Beginning of the request paths: "tm2/checklists", "handover/checklists" or "housekeeping/checklists". */
  apiBase: string
  /** Identifies the entry in requests, and its answers on the device. */
  subject: ChecklistSubject
  checklist: Checklist
  /** The answers, as last loaded from the server. */
  responses: QuestResponse[]
  /** Whether the user may see neither the answers nor how many there are. */
  isPrivate?: boolean
  recipients: ChecklistRoleMap
  /** Whether the work has ended: then no open item is marked as the next one. */
  isOver?: boolean
  /** Whether the work is still in progress: then even answers of days ago can be changed without confirmation. */
  isInProgress?: boolean
  /** The data by which follow-up entries refer to the entry. Default: `subject`. */
  origin?: object
  /** Location of the entry, for follow-up entries. */
  locationID?: Id
  /** Location without an ID of its own, such as a machine. */
  locExtra?: string
  /** Whether files of answers can be renamed and removed. */
  mayEditFiles?: boolean
  /** Page on which tags are assigned to checkpoints, if the user may do that. */
  setupUrl?: string
  /**
   * Tells the user what they have to do before answering. Undefined if there is nothing. Until then, answers stay on
   * the device.
   */
  showRequirement?: () => void
}
