import type { Answer, Id } from '../common.ts'
import type { ItemRef } from '../entries/notifications.ts'

/** The state of a list that a person saved: a named set of filters, a list style, colours. */
export interface SavedListSetting {
  ID: Id
  userID: Id
  quorlID: Id | null
  /** The list it belongs to, such as "tasks" for filters and "taskList" for the style. */
  module: string
  title: string
  settings: Record<string, unknown>
  default: 0 | 1
}

/** GET user/getUserSettings. The default of each module stands first. */
export interface SavedListSettings extends Answer {
  settings: Record<string, SavedListSetting[]>
}

/** POST user/saveUserSettings */
export interface SaveListSettingRequest {
  /** null for a new one. */
  settingID?: Id | null
  userID?: Id | null
  quorlID?: Id | null
  module: string
  title: string
  settings: Record<string, unknown>
  /** 1 makes it the default; 2 also puts it in the place of the former default, which is gone then. */
  default: 0 | 1 | 2
}

export interface SavedListSettingAnswer extends Answer {
  /** The setting that was created or changed. */
  ID?: Id
}

/** Unix seconds. */
export interface AbsenceRecord {
  startTime: number
  endTime: number
  /** Of a colleague: that of her hotel, by whose days it is meant. It may be none of the reader's. */
  timezone?: string
}

/** GET user/absence.json: by user id, only those who are absent now. */
export interface AbsenceList extends Answer {
  absence: Record<string, AbsenceRecord>
}

/** A field that entries can carry. */
export interface MetaType {
  type: 'tag' | 'text' | 'select' | 'mselect'
  name: string
  /** The choices of the two select types. */
  select?: { ID: Id; name: string }[]
}

/** GET meta/getMetaTypes.json: by the id of the type. */
export interface MetaTypes extends Answer {
  types: Record<string, MetaType>
}
/** GET {module}/getTagCloud */
export interface TagCloud extends Answer {
  tagCloud: Record<string, number>
}

/** POST meta/getListObjects.json: the entries of a live table in a text. */
export interface ListedObjects extends Answer {
  objects: (ItemRef & { curentVersion: { title: string } })[]
  /** By object type, object ID and meta type. */
  metaData: Record<string, Record<string, Record<string, string[]>>>
}
