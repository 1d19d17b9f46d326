import type { Checklist, ChecklistSubject, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'

export type ChecklistRole = 'recipient' | 'creater' | 'admin'

/** By user ID. */
export type ChecklistRoleMap = Record<string, { roles: ChecklistRole[] }>

/**
 * All that a checklist component needs to know. Plain data, recreated whenever the entry is loaded; unsent answers are
 * in `answerStore`, and override these.
 */
export interface ChecklistApi {
  /** "tm2/checklists", "handover/checklists" or "housekeeping/checklists" */
  apiBase: string
  /** Identifies the entry in requests, and its answers on the device. */
  subject: ChecklistSubject
  checklist: Checklist
  /** As last loaded from the server. */
  responses: QuestResponse[]
  /** Whether the user may see neither the answers nor how many there are. */
  isPrivate?: boolean
  recipients: ChecklistRoleMap
  /** Whether the work has ended: then no open item is marked as the next one. */
  isOver?: boolean
  /** Whether the work is still in progress: then even answers of days ago can be changed without confirmation. */
  isInProgress?: boolean
  /** How follow-up entries refer to the entry, if not by `subject`. */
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
   * Set if something has to be done before answering: tells the user what. Answers written meanwhile are held on the
   * device.
   */
  showRequirement?: () => void
}
