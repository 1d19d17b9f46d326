import { expect, test } from 'vitest'
import { placeOfText, type Situation } from './placement.ts'
import { articleRights, seesVersion, type ArticlePart } from './rights.ts'

const reader: ArticlePart = {
  isCreater: false,
  isAdmin: false,
  isApprover: false,
  isEditor: false,
  administrates: false,
  writesPrivately: false,
  editsTemplate: false,
}

test.for<[who: string, part: Partial<ArticlePart>, may: string]>([
  ['a reader', {}, ''],
  ['who wrote it', { isCreater: true }, 'edit delete'],
  ['who wrote it and may choose readers', { isCreater: true, writesPrivately: true }, 'edit delete administrate'],
  ['who chooses readers of her own articles alone', { writesPrivately: true }, ''],
  ['an editor', { isEditor: true }, 'edit'],
  ['an approver', { isApprover: true }, 'approve'],
  ['who looks after rights', { administrates: true }, 'administrate'],
  ['who looks after the template', { editsTemplate: true }, 'edit'],
  ['an administrator', { isAdmin: true, isApprover: true }, 'approve edit delete administrate'],
])('%s may do this with an article', ([, part, may]) => {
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
])('a version that is %s, for an approver (%s) or person %s', ([approval, isApprover, userID, sees]) =>
  expect(seesVersion({ approval, createrID: 1 }, { isApprover }, userID)).toBe(sees),
)

test.for<[what: string, situation: Partial<Situation>, place: ReturnType<typeof placeOfText>]>([
  ['a new version', { isNew: true }, 'new'],
  ['a small change', {}, 'small'],
  ['a small change that waits', { waits: true }, 'new'],
  [
    'her own changes that wait',
    { waits: true, pending: { approval: 'pending', isSeen: true, isOwn: true } },
    'pending',
  ],
  [
    'her own that were declined',
    { waits: true, pending: { approval: 'declined', isSeen: true, isOwn: true } },
    'pending',
  ],
  ['what an approver changes of others', { pending: { approval: 'pending', isSeen: true, isOwn: false } }, 'new'],
  [
    'while others wait',
    { waits: true, isNew: true, pending: { approval: 'pending', isSeen: false, isOwn: false } },
    'taken',
  ],
  [
    'after others were declined',
    { waits: true, pending: { approval: 'declined', isSeen: false, isOwn: false } },
    'new',
  ],
  ['a template', { isTemplate: true, isNew: true }, 'same'],
])('puts a text in its place: %s', ([, situation, place]) =>
  expect(placeOfText({ isTemplate: false, waits: false, isNew: false, ...situation })).toBe(place),
)
