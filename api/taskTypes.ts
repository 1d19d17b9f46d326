import type { Answer, Flag, Id } from './common.ts'
import type { GenericFieldMeta } from './fields.ts'
import type { CustomField, RecipientsJson } from './tasks.ts'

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

/** The kinds of things that administrators give fields of their own. */
export type FieldModule = 'repair' | 'asset'

/** A named set of fields that the entries of a type carry. */
export interface DataType {
  ID: Id
  name: string
  quorlID?: Id
  customFields: CustomField[]
}

/** POST customField/listDataTypes */
export interface DataTypeList extends Answer {
  listDataTypes: DataType[]
}

/** POST customField/listCustomFields */
export interface CustomFieldList extends Answer {
  listCustomFields: (CustomField & { quorlID?: Id })[]
}

/** POST repairTypes/saveDataType and assetManagement/saveDataType */
export interface DataTypeSaveRequest {
  /** Empty for a new one. */
  dataTypeID?: Id | null
  name: string
  quorlID?: Id | null
  module?: FieldModule
  customFieldsList: { customFieldID: Id }[] | null
}

/** POST …/createCustomField and …/editCustomField/{cfID} */
export interface CustomFieldSaveRequest extends Pick<CustomField, 'name' | 'fieldType' | 'isRequired'> {
  meta?: Omit<NonNullable<CustomField['meta']>, 'options'> & { options?: { value: string; label: string }[] | null }
  cfID?: Id
  quorlID?: Id
  module?: FieldModule
}
