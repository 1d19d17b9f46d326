/*
 * Pins down how `threeWayMerge` combines two edits of an entry with the values both began from:
 * which fields it decides alone, which it reports as conflicts, and which versions it then offers.
 * The merge cases feed it `former` with a few fields replaced, under the same `rules`. Text and
 * checklist use the real block formats, so their cases also cover splitting and rebuilding.
 * `markDifferences` is tested on its own at the end.
 */
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { describe, expect, test } from 'vitest'
import { markDifferences } from './differences.ts'
import { threeWayMerge, type MergeRules } from './threeWayMerge.ts'
import { checklistFormat, textFormat } from './blockFormats.ts'

const person = (ID: number, name = `Person ${ID}`) => ({ type: 'user' as const, ID, name })
const [ann, ben, cem] = [person(1), person(2), person(3)]

/** A checklist as the server sends it: every save gives its questions new IDs. */
const points = (texts: string[], first = 1, formerID?: number) => ({
  ID: first,
  quests: texts.map((quest, at) => ({
    ID: first + at,
    ...(formerID && { formerQuestID: formerID + at }),
    quest,
    questType: 'quest',
    response: 'none',
  })),
})

/**
 * A topic ties fields together: a new audience on one side and new readers on the other end in one
 * conflict, while readers changed by both with the audience untouched are merged.
 */
const rules: MergeRules = {
  topics: [{ leads: ['public'], rest: ['readers'] }, { leads: ['start', 'end'] }, { leads: ['kind'], rest: ['extra'] }],
  needsDecision: name => name === 'title',
  isSingle: name => name === 'place',
  blockFormatOf: name => ({ text: textFormat, list: checklistFormat })[name],
  // Reads `place[0]`, so an entry in these tests needs at least one place. For `former` it gives
  // 'Tap · Person 1', which differs from its title 'Pool'.
  derivedValues: ({ type, place }) => ({ title: `${type} · ${place[0].name}` }),
}
const former: AnyValues = {
  title: 'Pool',
  text: '<p>one</p><p>two</p>',
  priority: 'low',
  place: [ann],
  type: 'Tap',
  public: true,
  readers: [ann, ben],
  start: 1,
  end: 2,
  kind: 'Pool',
  extra: '',
  list: points(['a', 'b']),
}

/**
 * `ours` and `theirs` hold only the changed fields. Leaving out `asked` means that no conflict is
 * expected.
 */
type Case = [what: string, ours: AnyValues, theirs: AnyValues, joined: AnyValues, asked?: string[]]

describe('three-way merge of an entry', () => {
  // In a conflict `joined` holds the user's own values: with `start` 0 here and `end` 3 there, the
  // result is 0 and 2, not 0 and 3.
  test.each<Case>([
    [
      'fields changed only by the other user are taken over',
      {},
      { title: 'Lake', priority: 'high' },
      { title: 'Lake', priority: 'high' },
    ],
    ['fields changed only by this user stay', { title: 'Sea' }, { priority: 'max' }, { title: 'Sea', priority: 'max' }],
    ['the same change by both is no conflict', { title: 'Sea' }, { title: 'Sea' }, { title: 'Sea' }],
    ['two titles are a conflict', { title: 'Sea' }, { title: 'Lake' }, { title: 'Sea' }, ['title']],
    ['the later of two priorities wins', { priority: 'max' }, { priority: 'high' }, { priority: 'max' }],
    ['the later of two places wins', { place: [ben] }, { place: [cem] }, { place: [ben] }],
    ['added readers stay, removed ones go', { readers: [ann, cem] }, { readers: [ben] }, { readers: [cem] }],
    [
      'a renamed user is no change',
      {},
      { readers: [person(1, 'Ann Lee'), ben] },
      { readers: [person(1, 'Ann Lee'), ben] },
    ],
    [
      'the audience and its readers are one conflict',
      { public: false },
      { readers: [ann] },
      { public: false },
      ['public,readers'],
    ],
    ['start and end are one conflict', { start: 0 }, { end: 3 }, { start: 0, end: 2 }, ['start,end']],
    [
      'both change different paragraphs',
      { text: '<p>1</p><p>two</p>' },
      { text: '<p>one</p><p>2</p>' },
      { text: '<p>1</p><p>2</p>' },
    ],
    [
      'both add at the end',
      { text: '<p>one</p><p>two</p><p>hers</p>' },
      { text: '<p>one</p><p>two</p><p>theirs</p>' },
      { text: '<p>one</p><p>two</p><p>theirs</p><p>hers</p>' },
    ],
    [
      'a new type and a change of a field that depends on the type are one conflict',
      { extra: 'Too cold' },
      { kind: 'Lift', extra: undefined },
      { kind: 'Pool', extra: 'Too cold' },
      ['kind,extra'],
    ],
  ])('%s', (_, ours, theirs, joined, asked = []) => {
    const { values, conflicts } = threeWayMerge(former, { ...former, ...ours }, { ...former, ...theirs }, rules)
    // Fields missing from `joined` go unchecked, but an array must match in length, so one reader
    // too many fails the case.
    expect(values).toMatchObject(joined)
    expect(conflicts.map(({ names }) => names.join())).toEqual(asked)
  })

  test('a generated title is no conflict, and is generated again after the merge', () => {
    const auto = { ...former, title: 'Tap · Person 1' }
    const ours = { ...auto, type: 'Shower', title: 'Shower · Person 1' }
    const theirs = { ...auto, place: [ben], title: 'Tap · Person 2' }
    // Neither side's title is expected: the type comes from one and the place from the other, and
    // the title is made from these two.
    expect(threeWayMerge(auto, ours, theirs, rules)).toMatchObject({
      values: { title: 'Shower · Person 2' },
      conflicts: [],
    })
  })

  test.each([
    {
      what: 'only the paragraph that both have changed is a conflict',
      texts: ['<p>one</p><p>two</p>', '<p>one A</p><p>two</p>', '<p>one B</p><p>two</p><p>three</p>'],
      mine: '<p>one A</p><p>two</p><p>three</p>',
      theirs: '<p>one B</p><p>two</p><p>three</p>',
      both: '<p>one A</p><p>one B</p><p>two</p><p>three</p>',
      conflicting: ['<p>one A</p>', '<p>one B</p>'],
    },
    {
      what: 'a paragraph that one has deleted and the other changed is a conflict, but keeping both is no option',
      texts: ['<p>one</p><p>two</p>', '<p>two</p>', '<p>1</p><p>two</p>'],
      mine: '<p>two</p>',
      theirs: '<p>1</p><p>two</p>',
      both: undefined,
      conflicting: ['', '<p>1</p>'],
    },
    {
      what: 'without a base version, every difference is a conflict',
      texts: [undefined, '<p>A</p><p>same</p>', '<p>B</p><p>same</p><p>C</p>'],
      mine: '<p>A</p><p>same</p>',
      theirs: '<p>B</p><p>same</p><p>C</p>',
      both: '<p>A</p><p>B</p><p>same</p><p>C</p>',
      conflicting: ['<p>A</p>', '<p>B</p><p>C</p>'],
    },
  ])('$what', ({ texts: [before, ours, theirs], mine, theirs: others, both, conflicting }) => {
    const known = { ...former, text: before }
    // An absent key, not an undefined value, stands for an unknown base here.
    if (before === undefined) delete known.text
    const { values, conflicts } = threeWayMerge(known, { ...former, text: ours }, { ...former, text: theirs }, rules)
    // Until the conflict is decided the user's text stays as it was, so in the first case the new
    // third paragraph is only in the versions.
    expect(values.text).toBe(ours)
    // `both` is expected only where each side still has a block to keep; a deleted paragraph
    // leaves '' on one side.
    expect(conflicts).toEqual([
      {
        names: ['text'],
        versions: { mine: { text: mine }, theirs: { text: others }, ...(both && { both: { text: both } }) },
        conflicting: { mine: { text: conflicting[0] }, theirs: { text: conflicting[1] } },
      },
    ])
  })

  test("both add a question to a checklist: all are kept, and the user's own keep their IDs", () => {
    const now = { ...former, list: { ...points(['a', 'b', 'hers']) } }
    const { values, conflicts } = threeWayMerge(
      former,
      now,
      { ...former, list: points(['a', 'b', 'theirs'], 11, 1) },
      rules,
    )
    expect(conflicts).toEqual([])
    // `checklistFormat` takes the user's own question wherever the text matches, so IDs 1, 2 and 3
    // survive and the 11 and 12 of the other save are dropped.
    expect(values.list.quests).toMatchObject([{ ID: 1 }, { ID: 2 }, { quest: 'theirs' }, { quest: 'hers', ID: 3 }])
  })
})

test('differences are marked in both texts', () => {
  // Words, spaces and tags are compared as separate pieces, so only the differing word is wrapped
  // and the paragraph tags stay bare.
  expect(markDifferences('<p>The pool is cold</p>', '<p>The lake is cold</p>')).toEqual([
    '<p>The <mark>pool</mark> is cold</p>',
    '<p>The <mark>lake</mark> is cold</p>',
  ])
})
