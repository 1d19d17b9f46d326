import type { Checklist, ChecklistSubject, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'

export type ChecklistRole = 'recipient' | 'creater' | 'admin'

/** By user id. */
export type ChecklistRoleMap = Record<string, { roles: ChecklistRole[] }>

/**
 * A checklist where it is used. Plain data, made anew from every reading of the entry that it belongs to: the answers
 * that this device still has to send stand in `answerLog` and are put over it.
 */
export interface ChecklistApi {
  /** "tm2/checklists", "handover/checklists" or "housekeeping/checklists" */
  apiBase: string
  /** Names the entry in every request. Its ids also say which answers on the device belong here. */
  subject: ChecklistSubject
  checklist: Checklist
  /** As the server told them last. */
  responses: QuestResponse[]
  /** She is told nothing of the answers, nor how many there are. */
  isPrivate?: boolean
  recipients: ChecklistRoleMap
  /** What was left out is no longer what comes next. */
  isOver?: boolean
  /** Its answers of days ago are still being worked on. */
  isUnderWay?: boolean
  /** How what is created from an answer names the entry, unless by the subject. */
  origin?: object
  /** Where the entry is, for what is created from an answer. */
  locationID?: Id
  /** What has no place of its own there, such as a machine. */
  locExtra?: string
  /** The files of answers can be renamed and taken off. */
  mayEditFiles?: boolean
  /** Where one tells which tags hang at the checkpoints, for those who may. */
  setupUrl?: string
  /** Something has to be done before one may answer: says what. What is written meanwhile waits for it on the device. */
  needsFirst?: () => void
}
