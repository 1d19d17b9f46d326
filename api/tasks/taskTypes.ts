import type { Flag, Id, RecipientsJson } from '../common.ts'
import type { GenericFieldMeta } from '../fields.ts'

/** Users and groups that a type defines for a role. Apps send the groups as `group` or as `groups`. */
export type TypePeople = RecipientsJson & { groups?: Id[] }

/** `sendEscalation: false` has the same effect as `escalationTime: 'no'`. */
export interface EscalationTimes {
  escalationType: string
  /** Minutes, or "no". */
  escalationTime: number | string
  sendEscalation?: boolean
}

/**
 * POST repairTypes/save, guestRequestTypes/save and tmToolTypes/save?key=. Fields that are null, or lists without users
 * and groups, are inherited from the parent types.
 */
export interface TypeSaveRequest {
  name: string
  /** Missing for a new type. */
  typeID?: Id
  parentID?: Id
  recipients?: TypePeople | null
  observer?: TypePeople | null
  dispatcher?: TypePeople | null
  priority?: string | null
  public?: 'yes' | 'no' | null
  needsEvaluation?: Flag | null
  needsResult?: Flag | null
  needsAcception?: Flag | null
  recipientEdit?: Flag | null
  /** Who has to do the task: 0 for every recipient, 1 for one of them, 2 for all together. */
  finishType?: number | string | null
  /** Events that trigger notifications. */
  notificationConfig?: string[] | null
  escalation?: EscalationTimes | null
  showNameOnChilds?: Flag | null
  dataTypeID?: Id | null
  /** Key of a tool's tree. */
  key?: string
  additionalFields?: Record<string, { name?: string; value?: unknown; meta?: GenericFieldMeta }> | null
}

/** POST repairTypes/deleteType, guestRequestTypes/deleteType and tmToolTypes/deleteType?key= */
export interface TypeDeleteRequest {
  typeID: Id
  /** Whether to delete the subtypes, too. Otherwise, they move to the parent type. */
  recursive?: Flag | null
  key?: string
}
