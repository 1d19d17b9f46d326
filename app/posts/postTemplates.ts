import { templateItems, templateQuery } from '@/entries/templates/templateItems.ts'
import type { PostKind } from '@api/posts/posts.ts'
import { createUrl } from './formUrls.ts'

export const postTemplates = (kind: PostKind | 'article') =>
  templateItems(kind, choice => createUrl(kind, choice.quorlID ?? '', templateQuery(choice)))
