import type { AttachmentRecord } from './attachments.ts'
import type { Answer, Flag, Id } from '../common.ts'
import { areas, type Area, type RightsModule, type TemplateArea } from '../org/entryTypes.ts'
import type { TemplateKind } from '../org/trees.ts'

/** "tm" stands for tasks, walkthroughs and inspections. */
export type TemplateWord = TemplateKind | 'tm'

interface TemplateInfo {
  area: TemplateArea
  /** Product that enables the entries themselves. */
  product: string
  rights: RightsModule
}

export const templateKinds: Record<TemplateKind, TemplateInfo> = {
  handover: { area: 'handover', product: areas.handover.module, rights: 'handoverTemplate' },
  news: { area: 'news', product: areas.news.module, rights: 'newsTemplate' },
  idea: { area: 'idea', product: areas.idea.module, rights: 'ideaTemplate' },
  article: { area: 'article', product: areas.article.module, rights: 'articleTemplate' },
  task: { area: 'task', product: areas.task.module, rights: 'tmTemplate' },
  walk: { area: 'task', product: 'walkthroughs', rights: 'tmTemplate' },
  inspection: { area: 'task', product: 'inspections', rights: 'tmTemplate' },
  calendar: { area: 'calendar', product: areas.calendar.module, rights: 'calendarTemplate' },
}

/** Returns the kinds of templates that a word stands for: "tm" means tasks, walks and inspections. */
export const kindsOfWord = (word: TemplateWord): TemplateKind[] =>
  word === 'tm' ? ['task', 'walk', 'inspection'] : [word]

/** Fields of a template or draft that its hidden entry can't store. */
export interface TemplateOptions {
  /** The draft was saved automatically, not by the user. */
  isPeriodicSave?: boolean
  /** The draft contains changes to an existing entry. */
  isEdit?: boolean
  originalPostID?: Id | { taskID: Id; dayID?: Id }
  /** Names of the fields that the user has changed in a draft. */
  touched?: string[]
  /**
   * For drafts that change an existing entry: the version that the form was based on, and the previous values of the
   * changed fields as JSON.
   */
  editVersion?: Id
  former?: Record<string, string>
  /** Files that the user added and removed, by a name that all copies of a file share. */
  fileChange?: { added: string[]; takenOff: string[] }
  originalTemplateID?: Id
  isDraft?: boolean
  /** Form fields that the hidden entry can't store. */
  tmFields?: Record<string, unknown>
  [option: string]: unknown
}

/** A template or draft: a title and settings for a hidden entry, which holds the content. */
export interface TemplateRecord {
  ID: Id
  title: string
  description: string
  /** ID of a template category, or 0. */
  categoryID: Id
  itemType: string
  /** ID of the hidden entry. */
  itemID: Id
  quorlID: Id
  /**
   * Users and groups who may use or change the template, in addition to `base`. Only sent to users who may change it.
   */
  userRights: TemplateRights | null
  groupRights: TemplateRights | null
  /**
   * By default (null), all internal users of the hotel may use the template, and those with the right to write
   * templates may change it.
   */
  base: TemplateBase
  options: TemplateOptions
  currentUserRights?: { edit: boolean }
  createTime: number
}

/** Who may use a template. "named": only the users and groups in `userRights` and `groupRights`. */
export type TemplateBase = 'named' | null

/** By ID of the user or group. */
export type TemplateRights = Record<string, 'use' | 'edit'>

/** The hidden entry that stores a draft, as returned by the detail request of its kind. */
export interface DraftContent {
  ID?: Id
  taskID?: Id
  quorlID: Id
  categoryID?: Id
  title?: string
  /** Unix seconds of the last change to the entry that the draft changes. */
  originalLastChange?: number
  attachements?: AttachmentRecord[]
  [field: string]: unknown
}

export interface DraftRecord extends TemplateRecord {
  draft: DraftContent
}

/** POST templates/editTemplate_{type}: creates a template, or overwrites the one with `templateID`. */
export interface EditTemplateRequest extends Partial<
  Pick<TemplateRecord, 'userRights' | 'groupRights' | 'base' | 'options'>
> {
  templateID?: Id
  title: string
  description: string
  categoryID?: Id
  itemType: string
  itemID: Id
  quorlID: Id
  isDraft?: boolean
}

export interface TemplateAnswer extends Answer {
  template: TemplateRecord
}

/** POST templates/{type}.json */
export interface TemplateListRequest {
  quorlID: Id | null
  deliverRights?: boolean
  templateCategoryID?: Id | null
  search?: string
  count?: number
  first?: number
  orderBy?: 'titleAsc' | 'titleDesc' | 'createTimeAsc' | 'createTimeDesc'
  /** Return only templates that the user may change. */
  editMode?: boolean
  targetQuorlID?: Id
}

export interface TemplateListAnswer extends Answer {
  templates: TemplateRecord[]
  next?: number
  showMore: boolean
}

/** POST templates/saveCategory_{type}: without `categoryID`, creates a category below the parent. */
export interface SaveTemplateCategoryRequest {
  categoryID?: Id
  parentID?: Id
  name: string
}

/** POST templates/deleteCategory_{type}: its content moves to the parent category. */
export interface DeleteTemplateCategoryRequest {
  categoryID: Id
}

/** GET templates/recentlyUsed.json */
export interface RecentTemplatesAnswer extends Answer {
  recentlyUsed: TemplateRecord[]
}

/** GET templates/drafts.json: drafts by kind. */
export interface DraftsAnswer extends Answer {
  drafts: Record<string, DraftRecord[]> | DraftRecord[]
}

/** POST postWriteLock/lock, unlock and refreshLock */
export interface EditLock {
  itemType: Area
  itemID: Id
  quorlID: Id
}

/**
 * Part of the body when an entry is saved from a draft. The server then deletes the draft, unless it was changed on
 * another device.
 */
export interface SentDraft {
  draftID?: Id
  draftVersion?: Id
  /** Idempotency key of the form's own draft saves, which don't count as changes on another device. */
  draftKey?: string
}

/** Error 409: a new entry was sent from a draft that no longer exists. */
export interface DraftMissing extends Answer {
  isDraftGone: true
}

/** Data for the edit form. The server returns it when an entry is loaded or saved. */
export interface Editing {
  /** Another user is editing the entry. */
  isLocked?: Flag
  /** Sent back when saving, so that the server can detect concurrent changes. */
  editVersion?: Id
  /** The user may no longer read the entry, because they have just reassigned it. */
  isLost?: boolean
}

/** Error 409: saving the form would overwrite changes made since it was opened. */
export interface EditConflict extends Answer {
  changedBy: string[]
  /** The user made these changes on another device. */
  isOwn?: boolean
}
