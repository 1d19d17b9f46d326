/*
 * Runs `nextWithoutTag` and `tagError` together, as a scan does: the first picks the checkpoint,
 * the second says why the tag can't go there. Each case gives a list of items whose order matters,
 * since only direct neighbours are compared.
 */
import type { ScannedTag } from '@/device/tags.ts'
import type { Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { expect, test } from 'vitest'
import { nextWithoutTag, tagError } from './assignTags.ts'

const stop = (meta: QuestMeta): Quest => ({ questType: 'checkpoint', response: 'none', meta })
const nfc = (nfcID?: string) => stop({ nfcRequired: true, nfcID })
const any = (smartTagID?: string) => stop({ tagRequired: true, smartTagID })
const task: Quest = { questType: 'quest', response: 'none' }

// An index of -1 reads `quests[-1]`, which is undefined, just what `find` returns when nothing
// matches.
test.each<[string, Quest[], number]>([
  ['the first without a tag', [task, nfc('04'), any(), nfc()], 2],
  ['one that has a code, but needs an NFC tag', [stop({ nfcRequired: true, smartTagID: 'a' }), any()], 0],
  ['none if no tags are missing', [stop({}), any('a'), nfc('04')], -1],
])('the next checkpoint to get a tag is %s', (_, quests, at) => expect(nextWithoutTag(quests)).toBe(quests[at]))

// The checkpoint under test is the first without a tag: for "a new tag" that is index 1, between
// '04' and one without a tag. Two empty codes must not count as equal, although every string
// includes ''.
test.each<[string, Quest[], ScannedTag, RegExp | undefined]>([
  ['a new tag', [nfc('04'), nfc(), nfc()], { nfcID: '05' }, undefined],
  ['the tag of the checkpoint before', [nfc('04'), nfc()], { nfcID: '04' }, /neighbouring/],
  ['the tag of the checkpoint after', [task, nfc(), nfc('04')], { nfcID: '04' }, /neighbouring/],
  ['the tag of a distant checkpoint', [nfc('04'), task, nfc()], { nfcID: '04' }, undefined],
  ['a code that is part of the previous one', [any('pool/1'), any()], { smartTagID: 'pool' }, /neighbouring/],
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
  ['any tag if all checkpoints have one', [nfc('04')], { nfcID: '05' }, /no empty checkpoint/],
])('%s is assigned or rejected', (_, quests, tag, expected) => {
  const problem = tagError(quests, nextWithoutTag(quests), tag)
  // The patterns match parts of the displayed messages, so rewording a message means changing them
  // too.
  if (expected) expect(problem).toMatch(expected)
  else expect(problem).toBeUndefined()
})
