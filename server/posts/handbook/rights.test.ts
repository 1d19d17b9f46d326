import { expect, test } from 'vitest'
import { choosePlacement, type Situation } from './choosePlacement.ts'
import { articleRights, seesVersion, type ArticleRelation } from './rights.ts'

const reader: ArticleRelation = {
  isCreater: false,
  isAdmin: false,
  isApprover: false,
  isEditor: false,
  canManageRights: false,
  canRestrictReaders: false,
  canEditTemplate: false,
}

test.for<[who: string, part: Partial<ArticleRelation>, may: string]>([
  ['a reader', {}, ''],
  ['the author', { isCreater: true }, 'edit delete'],
  ['an author who may choose readers', { isCreater: true, canRestrictReaders: true }, 'edit delete administrate'],
  ['a user who may choose readers of their own articles', { canRestrictReaders: true }, ''],
  ['an editor', { isEditor: true }, 'edit'],
  ['an approver', { isApprover: true }, 'approve'],
  ['a user who manages rights', { canManageRights: true }, 'administrate'],
  ['an editor of the template', { canEditTemplate: true }, 'edit'],
  ['an administrator', { isAdmin: true, isApprover: true }, 'approve edit delete administrate'],
])('rights on an article: %s', ([, part, may]) => {
  const { read, ignore, extract, ...rights } = articleRights({ ...reader, ...part })
  expect([read, ignore, extract]).toEqual([true, true, true])
  expect(
    Object.entries(rights)
      .flatMap(([right, has]) => (has ? right : []))
      .join(' '),
  ).toBe(may)
})

test.for<[approval: 'approved' | 'pending' | 'declined', isApprover: boolean, userID: number, sees: boolean]>([
  ['approved', false, 2, true],
  ['pending', false, 2, false],
  ['pending', false, 1, true],
  ['pending', true, 2, true],
  ['declined', false, 2, false],
  ['declined', false, 1, true],
])('a version that is %s, for an approver (%s) or user %s', ([approval, isApprover, userID, sees]) =>
  expect(seesVersion({ approval, createrID: 1 }, { isApprover }, userID)).toBe(sees),
)

test.for<[what: string, situation: Partial<Situation>, place: ReturnType<typeof choosePlacement>]>([
  ['a new version', { getsNewNumber: true }, 'new'],
  ['a small change', {}, 'small'],
  ['a small change that needs approval', { needsApproval: true }, 'new'],
  [
    'more changes to own pending ones',
    { needsApproval: true, pending: { approval: 'pending', isContinued: true, isOwn: true } },
    'pending',
  ],
  [
    'more changes to own declined ones',
    { needsApproval: true, pending: { approval: 'declined', isContinued: true, isOwn: true } },
    'pending',
  ],
  [
    'an edit of a pending version by an approver',
    { pending: { approval: 'pending', isContinued: true, isOwn: false } },
    'new',
  ],
  [
    'changes while those of somebody else are pending',
    { needsApproval: true, getsNewNumber: true, pending: { approval: 'pending', isContinued: false, isOwn: false } },
    'taken',
  ],
  [
    'changes after those of somebody else were declined',
    { needsApproval: true, pending: { approval: 'declined', isContinued: false, isOwn: false } },
    'new',
  ],
  ['a template', { isTemplate: true, getsNewNumber: true }, 'same'],
])('where a text is stored: %s', ([, situation, place]) =>
  expect(choosePlacement({ isTemplate: false, needsApproval: false, getsNewNumber: false, ...situation })).toBe(place),
)
