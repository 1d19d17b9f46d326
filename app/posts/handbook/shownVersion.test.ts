import { expect, test } from 'vitest'
import type { ArticleAnswer } from '@api/posts/articles.ts'
import { versionFor } from './shownVersion.ts'

test.each([
  ['nothing new', undefined, true, 1, 1],
  ['waits, for a reader', 'pending', false, 1, 1],
  ['waits, for who may approve', 'pending', true, 1, 2],
  ['waits, for its author', 'pending', false, 7, 2],
  ['declined, for who may approve', 'declined', true, 1, 1],
  ['declined, for its author', 'declined', false, 7, 2],
  ['declined before another was in force, for its author', 'declined', false, 7, 1, 9],
])('shows the version that matters: %s', (_, approval, approve, me, version, since = 1) => {
  const article = {
    curentVersion: { version: 1, createrID: 3, createTime: since },
    pendingVersion: approval ? { version: 2, createrID: 7, createTime: 5, approval } : null,
  }
  const answer = { article, currentUserRights: { approve } } as unknown as ArticleAnswer
  expect(versionFor(answer, me).version).toBe(version)
})
