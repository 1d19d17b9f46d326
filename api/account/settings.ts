import type { Answer, Id } from '../common.ts'
import type { ItemRef } from '../entries/notifications.ts'

/** List settings that a user saved: a named set of filters, a list style, or colours. */
export interface SavedListSetting {
  ID: Id
  userID: Id
  quorlID: Id | null
  /** The list that the settings belong to, such as "tasks" for filters and "taskList" for the style. */
  module: string
  title: string
  settings: Record<string, unknown>
  default: 0 | 1
}

/** GET user/getUserSettings: the saved settings by module, beginning with the default one. */
export interface SavedListSettings extends Answer {
  settings: Record<string, SavedListSetting[]>
}

/** POST user/saveUserSettings */
export interface SaveListSettingRequest {
  /** null to save new settings. */
  settingID?: Id | null
  userID?: Id | null
  quorlID?: Id | null
  module: string
  title: string
  settings: Record<string, unknown>
  /** 1 makes this setting the default. 2 also deletes the previous default. */
  default: 0 | 1 | 2
}

export interface SavedListSettingAnswer extends Answer {
  /** ID of the setting that was created or changed. */
  ID?: Id
}

/** The absence of a user, in Unix seconds. */
export interface AbsenceRecord {
  startTime: number
  endTime: number
  /**
   * Time zone of the user's hotel, in which the absence is meant. Only set for a colleague, since the reader may not
   * belong to that hotel.
   */
  timezone?: string
}

/** GET user/absence.json: current absences by user ID. */
export interface AbsenceList extends Answer {
  absence: Record<string, AbsenceRecord>
}

/** A custom field of entries. */
export interface MetaType {
  type: 'tag' | 'text' | 'select' | 'mselect'
  name: string
  /** Options of the two select types. */
  select?: { ID: Id; name: string }[]
}

/** GET meta/getMetaTypes.json: the custom fields of entries, by ID. */
export interface MetaTypes extends Answer {
  types: Record<string, MetaType>
}
/** GET {module}/getTagCloud */
export interface TagCloud extends Answer {
  tagCloud: Record<string, number>
}

/** POST meta/getListObjects.json: the entries of a live table that is embedded in a text. */
export interface ListedObjects extends Answer {
  objects: (ItemRef & { curentVersion: { title: string } })[]
  /** Values of custom fields, by object type, object ID and meta type. */
  metaData: Record<string, Record<string, Record<string, string[]>>>
}
