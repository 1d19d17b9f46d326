import type { LookUp } from './catalog.ts'
import type { Answer, Id } from './common.ts'
import type { IdeaColor, PostListRequest } from './posts.ts'

const stateTexts: Record<IdeaColor, (lang: LookUp) => string> = {
  yellow: ({ t }) => t('In progress', 'ideas'),
  blue: ({ t }) => t('Implementation', 'ideas'),
  orange: ({ t }) => t('For later', 'ideas'),
  red: ({ t }) => t('Discarded', 'ideas'),
  green: ({ t }) => t('Accomplished', 'ideas'),
}

export const ideaStateText = (state: IdeaColor, lang: LookUp): string => stateTexts[state](lang)

export interface IdeaCategory {
  ID: Id
  quorlID: Id
  name: string
  children: IdeaCategory[]
}

/** GET ideas/categories.json */
export interface IdeaCategoriesAnswer extends Answer {
  categories: IdeaCategory[]
}

/** GET ideas/getIdeaCountsOfCategories */
export interface IdeaCountsAnswer extends Answer {
  ideaCounts: Record<string, number>
}

/** POST ideas/saveCategories: one that has ideas can't be deleted. */
export interface SaveIdeaCategoriesRequest {
  editedCategories: { ID: Id; newName: string }[]
  deletedCategories: { ID: Id; name: string }[]
  newCategories: { quorlID: Id; name: string }[]
}

/** POST ideas/submitNewStatus */
export interface NewIdeaStatusRequest {
  ideaID: Id
  newStatus: IdeaColor
  /** Markup. */
  reason: string
}

/** A step of an idea on its way, with what was said about it. */
export interface IdeaStatus {
  status: IdeaColor
  /** Markup. */
  reason: string
  createrID: Id
  createTime: number
}

const exportLabels = {
  title: ({ t }: LookUp) => t('Title', 'tasks'),
  text: ({ t }: LookUp) => t('Text', 'tasks'),
  creator: ({ t }: LookUp) => t('Creator', 'tasks'),
  createTime: ({ t }: LookUp) => t('Created on', 'tasks'),
  lastChangeTime: ({ t }: LookUp) => t('Last action', 'news'),
  currentStatus: ({ t }: LookUp) => t('State', 'ideas'),
  currentStatusText: ({ t }: LookUp) => t('Reason', 'ideas'),
  currentStatusTime: ({ t }: LookUp) => t('When the state changed', 'tasks'),
  currentStatusUser: ({ t }: LookUp) => t('Who changed the state', 'tasks'),
  category: ({ t }: LookUp) => t('Category', 'tasks'),
  tags: ({ t }: LookUp) => t('Tags', 'ideas'),
  likeCount: ({ t }: LookUp) => t('Likes', 'news'),
  recipientsCount: ({ t }: LookUp) => t('Recipients', 'tasks'),
  recipientsReadCount: ({ t }: LookUp) => t('Have read it', 'ideas'),
  recipientsReadPercent: ({ t }: LookUp) => t('Have read it, in percent', 'ideas'),
  commentsCount: ({ t }: LookUp) => t('Comments', 'comments'),
}

export type IdeaExportField = keyof typeof exportLabels

export const ideaExportFields = Object.keys(exportLabels) as IdeaExportField[]

export const ideaExportLabel = (field: IdeaExportField, lang: LookUp): string => exportLabels[field](lang)

/** POST ideas/export: what the list is filtered by, and the columns. A CSV file comes as {csv}, an XLSX file as base64. */
export interface IdeaExportRequest extends PostListRequest {
  reportFields: IdeaExportField[]
  format?: 'csv' | 'xlsx'
}
