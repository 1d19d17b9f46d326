import type { ListedArticle, ListedCategory } from '@api/posts/articles.ts'

export type HandbookItem = ListedCategory | ListedArticle

export const isArticle = (item: HandbookItem): item is ListedArticle => 'curentVersion' in item
