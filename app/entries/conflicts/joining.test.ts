/*
 * Checks how `join` merges two edits of an entry that began from the same `former` values: what it
 * settles by itself and what it turns into a question. The table cases state only what differs
 * from `former`, and the shared `rules` decide how each field is treated. Longer cases look at the
 * versions offered for a text, at a title the app works out, and at the numbers of checklist
 * points.
 */
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { describe, expect, test } from 'vitest'
import { markDifferences } from './differences.ts'
import { join, type Rules } from './joining.ts'
import { checklistPieces, textPieces } from './pieces.ts'

const person = (ID: number, name = `Person ${ID}`) => ({ type: 'user' as const, ID, name })
const [ann, ben, cem] = [person(1), person(2), person(3)]

/** As the server tells them: a list that was saved has new numbers. */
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
 * Title, text, priority, place, type and list belong to no topic, so `join` treats each of them
 * alone.
 */
const rules: Rules = {
  topics: [{ leads: ['public'], rest: ['readers'] }, { leads: ['start', 'end'] }, { leads: ['kind'], rest: ['extra'] }],
  matters: name => name === 'title',
  // Otherwise Person 2 and Person 3, each put in place of Person 1, would be joined as a list and
  // both would stay.
  isSingle: name => name === 'place',
  piecesOf: name => ({ text: textPieces, list: checklistPieces })[name],
  // `former.title` is 'Pool', not the 'Tap · Person 1' worked out here, so it counts as written by
  // someone. `place` must not be empty.
  workedOut: ({ type, place }) => ({ title: `${type} · ${place[0].name}` }),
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
 * `joined` names only the fields to check; without `asked` no question may come up.
 */
type Case = [what: string, hers: AnyValues, theirs: AnyValues, joined: AnyValues, asked?: string[]]

describe('what two have made of an entry', () => {
  // Readers [1, 2] became [1, 3] for her and [2] for them: 1 and 2 were each taken off by one
  // side, 3 was added, so [3] is left.
  test.each<Case>([
    ['what she hasn’t touched follows', {}, { title: 'Lake', priority: 'high' }, { title: 'Lake', priority: 'high' }],
    ['what they haven’t touched stays hers', { title: 'Sea' }, { priority: 'max' }, { title: 'Sea', priority: 'max' }],
    ['both the same is agreed', { title: 'Sea' }, { title: 'Sea' }, { title: 'Sea' }],
    ['two titles are a question', { title: 'Sea' }, { title: 'Lake' }, { title: 'Sea' }, ['title']],
    ['of two priorities the later holds', { priority: 'max' }, { priority: 'high' }, { priority: 'max' }],
    ['of two places, too', { place: [ben] }, { place: [cem] }, { place: [ben] }],
    ['who was added is in, who was taken off is out', { readers: [ann, cem] }, { readers: [ben] }, { readers: [cem] }],
    ['a new name is no change', {}, { readers: [person(1, 'Ann Lee'), ben] }, { readers: [person(1, 'Ann Lee'), ben] }],
    [
      'the audience and its people are one',
      { public: false },
      { readers: [ann] },
      { public: false },
      ['public,readers'],
    ],
    ['start and end are one', { start: 0 }, { end: 3 }, { start: 0, end: 2 }, ['start,end']],
    [
      'both mend other paragraphs',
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
      'what she has filled in for a type that is another one by now',
      { extra: 'Too cold' },
      { kind: 'Lift', extra: undefined },
      { kind: 'Pool', extra: 'Too cold' },
      ['kind,extra'],
    ],
  ])('%s', (_, hers, theirs, joined, asked = []) => {
    const { values, questions } = join(former, { ...former, ...hers }, { ...former, ...theirs }, rules)
    expect(values).toMatchObject(joined)
    expect(questions.map(({ names }) => names.join())).toEqual(asked)
  })

  test('a title that the app has made is nobody’s, and follows from what was joined', () => {
    const auto = { ...former, title: 'Tap · Person 1' }
    const hers = { ...auto, type: 'Shower', title: 'Shower · Person 1' }
    const theirs = { ...auto, place: [ben], title: 'Tap · Person 2' }
    // All three titles equal what the app works out, so they are blanked before comparing. The
    // joined type 'Shower' and place Person 2 then give the new title.
    expect(join(auto, hers, theirs, rules)).toMatchObject({ values: { title: 'Shower · Person 2' }, questions: [] })
  })

  test.each([
    {
      what: 'of a text that both have changed, only the paragraph is in question that says two things',
      texts: ['<p>one</p><p>two</p>', '<p>one A</p><p>two</p>', '<p>one B</p><p>two</p><p>three</p>'],
      mine: '<p>one A</p><p>two</p><p>three</p>',
      theirs: '<p>one B</p><p>two</p><p>three</p>',
      both: '<p>one A</p><p>one B</p><p>two</p><p>three</p>',
      rivals: ['<p>one A</p>', '<p>one B</p>'],
    },
    {
      what: 'what one has taken out, and the other changed, can’t be both',
      texts: ['<p>one</p><p>two</p>', '<p>two</p>', '<p>1</p><p>two</p>'],
      mine: '<p>two</p>',
      theirs: '<p>1</p><p>two</p>',
      both: undefined,
      rivals: ['', '<p>1</p>'],
    },
    {
      what: 'where nobody knows any more what stood there, all that differs',
      texts: [undefined, '<p>A</p><p>same</p>', '<p>B</p><p>same</p><p>C</p>'],
      mine: '<p>A</p><p>same</p>',
      theirs: '<p>B</p><p>same</p><p>C</p>',
      both: '<p>A</p><p>B</p><p>same</p><p>C</p>',
      rivals: ['<p>A</p>', '<p>B</p><p>C</p>'],
    },
  ])('$what', ({ texts: [before, hers, theirs], mine, theirs: others, both, rivals }) => {
    const known = { ...former, text: before }
    // `join` asks whether the name is in `former`: a key holding undefined would pass for an empty
    // text, and both versions would be kept as additions without a question.
    if (before === undefined) delete known.text
    const { values, questions } = join(known, { ...former, text: hers }, { ...former, text: theirs }, rules)
    // An open question leaves her own text untouched, even without the third paragraph that is
    // already joined into `versions.mine`.
    expect(values.text).toBe(hers)
    expect(questions).toEqual([
      {
        names: ['text'],
        versions: { mine: { text: mine }, theirs: { text: others }, ...(both && { both: { text: both } }) },
        rivals: { mine: { text: rivals[0] }, theirs: { text: rivals[1] } },
      },
    ])
  })

  test('both add a point to a checklist: all stand in it, and hers keep their numbers', () => {
    const now = { ...former, list: { ...points(['a', 'b', 'hers']) } }
    // Their save numbers the points 11 to 13. As `checklistPieces` compares points without their
    // numbers, 'a' and 'b' still match.
    const { values, questions } = join(former, now, { ...former, list: points(['a', 'b', 'theirs'], 11, 1) }, rules)
    expect(questions).toEqual([])
    // What they added comes before what she added. 'theirs' is read back from its text and so has
    // no ID, while 'hers' is her own object.
    expect(values.list.quests).toMatchObject([{ ID: 1 }, { ID: 2 }, { quest: 'theirs' }, { quest: 'hers', ID: 3 }])
  })
})

test('what differs is marked in both', () => {
  expect(markDifferences('<p>The pool is cold</p>', '<p>The lake is cold</p>')).toEqual([
    '<p>The <mark>pool</mark> is cold</p>',
    '<p>The <mark>lake</mark> is cold</p>',
  ])
})
