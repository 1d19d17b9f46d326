import type { Flag, Id, RecipientsJson } from '../common.ts'
import type { GenericFieldMeta } from '../fields.ts'

/** People may come as `group` or as `groups`. */
export type TypePeople = RecipientsJson & { groups?: Id[] }

/** `sendEscalation` off is the same as the time "no". */
export interface EscalationTimes {
  escalationType: string
  /** Minutes, or "no". */
  escalationTime: number | string
  sendEscalation?: boolean
}

/**
 * POST repairTypes/save, guestRequestTypes/save and tmToolTypes/save?key=. What is null, or names nobody, is left to the
 * types above.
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
  /** 0 each, 1 one, 2 together. */
  finishType?: number | string | null
  /** What people are told of. */
  notificationConfig?: string[] | null
  escalation?: EscalationTimes | null
  showNameOnChilds?: Flag | null
  dataTypeID?: Id | null
  /** The key of a tool's tree. */
  key?: string
  additionalFields?: Record<string, { name?: string; value?: unknown; meta?: GenericFieldMeta }> | null
}

/** POST repairTypes/deleteType, guestRequestTypes/deleteType and tmToolTypes/deleteType?key= */
export interface TypeDeleteRequest {
  typeID: Id
  /** The types below go, too; otherwise they move up. */
  recursive?: Flag | null
  key?: string
}
