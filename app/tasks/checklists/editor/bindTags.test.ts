/*
 * Covers the path of a scanned tag: `nextToBind` finds the open checkpoint, and `problemWith`
 * accepts the tag or explains the refusal. Refusals have an order: no open checkpoint comes first,
 * then an unusable tag, then one that a neighbour has.
 */
import type { ScannedTag } from '@/device/tags.ts'
import type { Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { expect, test } from 'vitest'
import { nextToBind, problemWith } from './bindTags.ts'

const stop = (meta: QuestMeta): Quest => ({ questType: 'checkpoint', response: 'none', meta })
const nfc = (nfcID?: string) => stop({ nfcRequired: true, nfcID })
const any = (smartTagID?: string) => stop({ tagRequired: true, smartTagID })
const task: Quest = { questType: 'quest', response: 'none' }

// `toBe` compares identity, so the very object from the list must come back, not an equal copy.
test.each<[string, Quest[], number]>([
  ['the first without a tag', [task, nfc('04'), any(), nfc()], 2],
  ['one whose code is no NFC tag', [stop({ nfcRequired: true, smartTagID: 'a' }), any()], 0],
  ['none, where nothing is required', [stop({}), any('a'), nfc('04')], -1],
])('the next to be bound is %s', (_, quests, at) => expect(nextToBind(quests)).toBe(quests[at]))

// In "a place further on", the open checkpoint is at index 2 and '04' at index 0, so the item
// between them makes the repeated tag acceptable. 'pool/1' contains 'pool', which counts as the
// same code.
test.each<[string, Quest[], ScannedTag, RegExp | undefined]>([
  ['a new tag', [nfc('04'), nfc(), nfc()], { nfcID: '05' }, undefined],
  ['the tag of the place before', [nfc('04'), nfc()], { nfcID: '04' }, /neighbouring/],
  ['the tag of the place behind', [task, nfc(), nfc('04')], { nfcID: '04' }, /neighbouring/],
  ['the tag of a place further on', [nfc('04'), task, nfc()], { nfcID: '04' }, undefined],
  ['a code within the one before', [any('pool/1'), any()], { smartTagID: 'pool' }, /neighbouring/],
  [
    'a tag without a code beside others without',
    [stop({ nfcRequired: true, nfcID: '04', smartTagID: '' }), any()],
    {
      nfcID: '05',
      smartTagID: '',
    },
    undefined,
  ],
  ['an empty tag', [any()], {}, /no nfcID/],
  ['a code where NFC is required', [nfc()], { smartTagID: 'pool' }, /no nfcID/],
  ['any tag when all are bound', [nfc('04')], { nfcID: '05' }, /no empty checkpoint/],
])('%s is bound or refused', (_, quests, tag, expected) => {
  // With every checkpoint bound, `nextToBind` returns undefined, which `problemWith` must handle
  // before it looks at the tag.
  const problem = problemWith(quests, nextToBind(quests), tag)
  if (expected) expect(problem).toMatch(expected)
  else expect(problem).toBeUndefined()
})
