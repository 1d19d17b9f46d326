import type { AnyValues } from '@/ui/inputs/formFields.ts'
import { describe, expect, test } from 'vitest'
import { markDifferences } from './differences.ts'
import { join, type Rules } from './joining.ts'

const person = (ID: number, name = `Person ${ID}`) => ({ type: 'user' as const, ID, name })
const [ann, ben, cem] = [person(1), person(2), person(3)]

const rules: Rules = {
  topics: [{ leads: ['public'], rest: ['readers'] }, { leads: ['start', 'end'] }],
  matters: name => name === 'title',
  isSingle: name => name === 'place',
  blocksOf: (name, text) => (name === 'text' ? String(text).match(/<p>.*?<\/p>/g)! : undefined),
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
}

type Case = [what: string, hers: AnyValues, theirs: AnyValues, joined: AnyValues, asked?: string[]]

describe('what two have made of an entry', () => {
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
    ['both mend the same paragraph', { text: '<p>1</p>' }, { text: '<p>uno</p>' }, { text: '<p>1</p>' }, ['text']],
  ])('%s', (_, hers, theirs, joined, asked = []) => {
    const { values, questions } = join(former, { ...former, ...hers }, { ...former, ...theirs }, rules)
    expect(values).toMatchObject(joined)
    expect(questions.map(({ names }) => names.join())).toEqual(asked)
  })

  test('a title that the app has made is nobody’s, and follows from what was joined', () => {
    const auto = { ...former, title: 'Tap · Person 1' }
    const hers = { ...auto, type: 'Shower', title: 'Shower · Person 1' }
    const theirs = { ...auto, place: [ben], title: 'Tap · Person 2' }
    expect(join(auto, hers, theirs, rules)).toMatchObject({ values: { title: 'Shower · Person 2' }, questions: [] })
  })

  test('where nobody knows any more what stood there, both words are kept in sight', () => {
    const { place, type } = former
    const { questions } = join(
      { place, type, title: 'Pool' },
      { ...former, text: '<p>1</p>' },
      { ...former, text: '<p>2</p>' },
      rules,
    )
    expect(questions).toEqual([{ names: ['text'], both: { text: '<p>1</p><p>2</p>' } }])
  })
})

test('what differs is marked in both', () => {
  expect(markDifferences('<p>The pool is cold</p>', '<p>The lake is cold</p>')).toEqual([
    '<p>The <mark>pool</mark> is cold</p>',
    '<p>The <mark>lake</mark> is cold</p>',
  ])
})
