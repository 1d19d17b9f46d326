import { expect, test } from 'vitest'
import type { ArticleAnswer } from '@api/posts/articles.ts'
import { versionToShow } from './versionToShow.ts'

test.each([
  ['nothing new', undefined, true, 1, 1],
  ['pending, for a reader', 'pending', false, 1, 1],
  ['pending, for an approver', 'pending', true, 1, 2],
  ['pending, for its author', 'pending', false, 7, 2],
  ['declined, for an approver', 'declined', true, 1, 1],
  ['declined, for its author', 'declined', false, 7, 2],
  ['declined, but a newer version is published, for its author', 'declined', false, 7, 1, 9],
])('selects the version to show: %s', (_, approval, approve, me, version, since = 1) => {
  const article = {
    curentVersion: { version: 1, createrID: 3, createTime: since },
    pendingVersion: approval ? { version: 2, createrID: 7, createTime: 5, approval } : null,
  }
  const answer = { article, currentUserRights: { approve } } as unknown as ArticleAnswer
  expect(versionToShow(answer, me).version).toBe(version)
})
