import type { Answer, Flag, Id } from '../common.ts'

/** The kinds of things that administrators give fields of their own. */
export type FieldModule = 'repair' | 'asset'

export interface CustomField {
  ID: Id
  name: string
  fieldType: 'string' | 'text' | 'number' | 'bool' | 'date' | 'datetime' | 'select' | 'radio'
  /** "Y" for a field that must be filled. */
  isRequired?: string
  /** Wins over `isRequired`. */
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

/** One stored value of a custom field; only the column of the field's type is set. */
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

/** A named set of fields that the entries of a type carry. */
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
  /** So many entries hold something in it. */
  useCount: number
}

/** POST customField/listCustomFields */
export interface CustomFieldList extends Answer {
  listCustomFields: ManagedField[]
}

/** POST repairTypes/saveDataType and assetManagement/saveDataType */
export interface DataTypeSaveRequest {
  /** Empty for a new one. */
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
