import type { LookUp } from '../texts/catalog.ts'
import type { PostListRequest } from './posts.ts'

const exportLabels = {
  title: ({ t }: LookUp) => t('Title', 'tasks'),
  text: ({ t }: LookUp) => t('Text', 'tasks'),
  creator: ({ t }: LookUp) => t('Creator', 'tasks'),
  createTime: ({ t }: LookUp) => t('Created on', 'tasks'),
  lastChangeTime: ({ t }: LookUp) => t('Last action', 'news'),
  currentStatus: ({ t }: LookUp) => t('State', 'ideas'),
  currentStatusText: ({ t }: LookUp) => t('Reason', 'ideas'),
  currentStatusTime: ({ t }: LookUp) => t('State changed on', 'tasks'),
  currentStatusUser: ({ t }: LookUp) => t('State changed by', 'tasks'),
  category: ({ t }: LookUp) => t('Category', 'tasks'),
  tags: ({ t }: LookUp) => t('Tags', 'ideas'),
  likeCount: ({ t }: LookUp) => t('Likes', 'news'),
  recipientsCount: ({ t }: LookUp) => t('Recipients', 'tasks'),
  recipientsReadCount: ({ t }: LookUp) => t('Readers', 'ideas'),
  recipientsReadPercent: ({ t }: LookUp) => t('Readers (%)', 'ideas'),
  commentsCount: ({ t }: LookUp) => t('Comments', 'comments'),
}

export type IdeaExportField = keyof typeof exportLabels

export const ideaExportFields = Object.keys(exportLabels) as IdeaExportField[]

export const ideaExportLabel = (field: IdeaExportField, lang: LookUp): string => exportLabels[field](lang)

/**
 * POST ideas/export: filters of the list and columns. The response is {csv} for a CSV file, or an XLSX file as base64.
 */
export interface IdeaExportRequest extends PostListRequest {
  reportFields: IdeaExportField[]
  format?: 'csv' | 'xlsx'
}
