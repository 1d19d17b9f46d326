import type { HandbookCategory } from '@api/posts/articles.ts'
import { expect, test } from 'vitest'
import { approvalSettings, categoryForm, categoryRequest } from './categoryManager.ts'

const { none, own, above } = approvalSettings

test.each<[Partial<HandbookCategory>, boolean, number]>([
  [{}, true, none],
  [{}, false, above],
  [{ approvalPermission: 0 }, false, none],
  [{ approvalPermission: { user: [1] } }, false, own],
])('approval setting for %o, root: %s', (said, isRoot, approve) => {
  expect(categoryForm({ ID: 2, name: 'Kitchen', ...said }, isRoot).approve).toBe(approve)
})

const ann = { type: 'user', ID: 1, name: 'Ann' } as const
const ben = { type: 'user', ID: 2, name: 'Ben' } as const

test.each([
  [
    { approve: own, approvers: [ann, ben], approveCount: 2 },
    { approvalBy: { user: [1, 2] }, approveCount: 2 },
  ],
  [
    { approve: own, approvers: [ann], approveCount: 2 },
    { approvalBy: { user: [1] }, approveCount: 1 },
  ],
  [
    { approve: none, approvers: [ann] },
    { approvalBy: null, approveCount: null },
  ],
  [
    { approve: above, approvers: [ann] },
    { approvalBy: { user: [] }, approveCount: 1 },
  ],
])('%o is sent as %o', (changed, sent) => {
  const form = { ...categoryForm({ ID: 2, name: 'Kitchen' }, false), ...changed }
  expect(categoryRequest(form as typeof form & { approvers: [] })).toMatchObject(sent)
})
