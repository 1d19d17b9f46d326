import type { Answer, Flag, Id } from '../common.ts'

/** Types of entries that can have custom fields. */
export type FieldModule = 'repair' | 'asset'

export interface CustomField {
  ID: Id
  name: string
  fieldType: 'string' | 'text' | 'number' | 'bool' | 'date' | 'datetime' | 'select' | 'radio'
  /** "Y" if the field is required. */
  isRequired?: string
  /** Overrides `isRequired`. */
  required?: boolean
  meta?: {
    min?: number
    max?: number
    steps?: number
    options?: { value: string; label: string }[]
    verticalOrient?: boolean
    hideDate?: boolean
    hideTime?: boolean
  }
}

/** Value of a custom field. Only the property for the field's type is set. */
export interface CustomFieldValue {
  customFieldID: Id
  numberValue?: number | null
  stringValue?: string | null
  textValue?: string | null
  /** "YYYY-MM-DD" */
  dateValue?: string | null
  datetimeValue?: number | null
  booleanValue?: Flag | null
}

/** A named set of custom fields, assigned to a type of entry. */
export interface DataType {
  ID: Id
  name: string
  quorlID?: Id
  customFields: CustomField[]
}

/** POST customField/dataTypeInfo/{dataTypeID} */
export interface DataTypeAnswer extends Answer {
  dataTypeInfo: { customFields: CustomField[] }
}

/** POST customField/listCustomFieldValues */
export interface CustomFieldValuesAnswer extends Answer {
  customFieldValuesList: CustomFieldValue[]
}

/** POST customField/listDataTypes */
export interface DataTypeList extends Answer {
  listDataTypes: DataType[]
}

export interface ManagedField extends CustomField {
  quorlID?: Id
  /** Number of entries with a value in this field. */
  useCount: number
}

/** POST customField/listCustomFields */
export interface CustomFieldList extends Answer {
  listCustomFields: ManagedField[]
}

/** POST repairTypes/saveDataType and assetManagement/saveDataType */
export interface DataTypeSaveRequest {
  /** Missing for a new data type. */
  dataTypeID?: Id | null
  name: string
  quorlID?: Id | null
  customFieldsList?: { customFieldID: Id }[] | null
}

/** POST …/createCustomField and …/editCustomField/{cfID} */
export interface CustomFieldSaveRequest extends Pick<CustomField, 'name' | 'fieldType' | 'isRequired'> {
  meta?: Omit<NonNullable<CustomField['meta']>, 'options'> & { options?: { value: string; label: string }[] | null }
  cfID?: Id
  quorlID?: Id
}
