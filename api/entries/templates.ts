import type { AttachmentRecord } from './attachments.ts'
import type { Answer, Flag, Id } from '../common.ts'
import { areas, type Area, type RightsModule, type TemplateArea } from '../house/entryTypes.ts'
import type { TemplateKind } from '../house/trees.ts'

/** "tm" stands for tasks, walks and inspections together. */
export type TemplateWord = TemplateKind | 'tm'

interface TemplateInfo {
  area: TemplateArea
  /** The product by which a quorl has the entries themselves. */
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

/** The kinds that a word stands for. */
export const kindsOfWord = (word: TemplateWord): TemplateKind[] =>
  word === 'tm' ? ['task', 'walk', 'inspection'] : [word]

/** What a form says besides the entry that holds the content. */
export interface TemplateOptions {
  /** Entries are made in this person's name. */
  createrID?: Id
  /** The draft was kept by itself, not because somebody asked for it. */
  isPeriodicSave?: boolean
  /** The draft holds changes to an entry that is there already. */
  isEdit?: boolean
  originalPostID?: Id | { taskID: Id; dayID?: Id }
  /** Of that entry, as far as the form knew it, with what she had changed, and what stood there before. */
  editVersion?: Id
  touched?: string[]
  former?: Record<string, string>
  /** What she has made of its files, by names that they have in common with their copies. */
  fileChange?: { added: string[]; takenOff: string[] }
  originalTemplateID?: Id
  isDraft?: boolean
  /** Fields of the form that its hidden entry can't hold. */
  tmFields?: Record<string, unknown>
  [option: string]: unknown
}

/** A title and settings for a hidden entry that holds what a new one begins with. */
export interface TemplateRecord {
  ID: Id
  title: string
  description: string
  /** A node of the kind's tree of template categories; 0 without one. */
  categoryID: Id
  itemType: string
  /** The hidden entry. */
  itemID: Id
  quorlID: Id
  /** Who may use it, and who may change it, besides those whom `base` lets. Only told to those who may change it. */
  userRights: TemplateRights | null
  groupRights: TemplateRights | null
  /** Usually everybody of the quorl may use it, and those who write templates may change it. */
  base: TemplateBase
  options: TemplateOptions
  currentUserRights?: { edit: boolean }
  createTime: number
}

/** "named": nobody else than those who have a right by name. */
export type TemplateBase = 'named' | null

/** By the id of a person or group. */
export type TemplateRights = Record<string, 'use' | 'edit'>

/** A hidden entry as its detail answers it, whatever its kind. */
export interface DraftContent {
  ID?: Id
  taskID?: Id
  quorlID: Id
  categoryID?: Id
  title?: string
  /** When the entry that the draft changes was changed last. */
  originalLastChange?: number
  attachements?: AttachmentRecord[]
  [field: string]: unknown
}

export interface DraftRecord extends TemplateRecord {
  draft: DraftContent
}

/** POST templates/editTemplate_{type}: with `templateID` that record is written over. */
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
  /** Only those that one may change. */
  editMode?: boolean
  targetQuorlID?: Id
}

export interface TemplateListAnswer extends Answer {
  templates: TemplateRecord[]
  next?: number
  showMore: boolean
}

/** POST templates/saveCategory_{type}: without a `categoryID` it is a new one below the parent. */
export interface SaveTemplateCategoryRequest {
  categoryID?: Id
  parentID?: Id
  name: string
}

/** POST templates/deleteCategory_{type}: what it holds moves up. */
export interface DeleteTemplateCategoryRequest {
  categoryID: Id
}

/** GET templates/recentlyUsed.json */
export interface RecentTemplatesAnswer extends Answer {
  recentlyUsed: TemplateRecord[]
}

/** GET templates/drafts.json: by kind. */
export interface DraftsAnswer extends Answer {
  drafts: Record<string, DraftRecord[]> | DraftRecord[]
}

/** POST postWriteLock/lock, unlock and refreshLock */
export interface EditLock {
  itemType: Area
  itemID: Id
  quorlID: Id
}

/** Comes at the top of the body with what is sent: the draft that ends with it, unless it has been changed elsewhere. */
export interface SentDraft {
  draftID?: Id
  draftVersion?: Id
  /** Under this key the sending form has kept it: its own saves are no changes elsewhere. */
  draftKey?: string
}

/** The refusal (409) of something new whose draft is gone already. */
export interface DraftGone extends Answer {
  isDraftGone: true
}

/** What the answer of an entry's detail tells its form, and that of a save. */
export interface Editing {
  /** Somebody else has it open. */
  isLocked?: Flag
  /** Comes back with the save of the form, at the top of its body: it tells which changes by others the form doesn't show. */
  editVersion?: Id
  /** Whoever has saved it has handed it on, and may no longer read it. */
  isLost?: boolean
}

/** The refusal (409) of a form that would go over what others have changed since it was opened. */
export interface EditConflict extends Answer {
  changedBy: string[]
  /** It was she herself, on another device. */
  isOwn?: boolean
}
