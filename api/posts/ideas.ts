import type { LookUp } from '../texts/catalog.ts'
import type { Answer, Id } from '../common.ts'

/** Statuses of an idea, in their order. */
export const ideaColors = ['yellow', 'blue', 'orange', 'red', 'green'] as const
export type IdeaColor = (typeof ideaColors)[number]

const stateTexts: Record<IdeaColor, (lang: LookUp) => string> = {
  yellow: ({ t }) => t('Under discussion', 'ideas'),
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

/** POST ideas/saveCategories. Categories that contain ideas can't be deleted. */
export interface SaveIdeaCategoriesRequest {
  editedCategories: { ID: Id; newName: string }[]
  deletedCategories: { ID: Id; name: string }[]
  newCategories: { quorlID: Id; name: string }[]
}

/** POST ideas/submitNewStatus */
export interface NewIdeaStatusRequest {
  ideaID: Id
  newStatus: IdeaColor
  /** HTML. */
  reason: string
  /** Number of status changes that the user has seen. The server compares it to detect a concurrent change. */
  knownSteps?: number
}

/** A status change of an idea. */
export interface IdeaStatus {
  status: IdeaColor
  /** HTML. */
  reason: string
  createrID: Id
  createTime: number
}
