import { getAreaURL } from '@/core/org/entryTypes.ts'
import type { Id } from '@api/common.ts'
import type { PostKind } from '@api/posts/posts.ts'

export const withQuery = (path: string, query: Record<string, string>) => {
  const text = new URLSearchParams(query).toString()
  return text ? `${path}?${text}` : path
}

/** URL of the form for a new post. The query may contain initial values. */
export const createUrl = (kind: PostKind | 'article', quorlID: Id, query: Record<string, string> = {}): string =>
  withQuery(`${getAreaURL(kind)}/create/${quorlID}`, query)

export const editUrl = (kind: PostKind, ID: Id, query: Record<string, string> = {}): string =>
  withQuery(`${getAreaURL(kind)}/edit/${ID}`, query)
