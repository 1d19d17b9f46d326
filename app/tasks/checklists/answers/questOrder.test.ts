import type { Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import { getNextCheckpoint, getNextQuest, getPossibleQuests, orderMessage, type Round } from './questOrder.ts'
import type { ShownAnswer } from './shownAnswers.ts'

const place = (name: string) => [{ type: 'tag' as const, name }]
const tag = (smartTagID: string): QuestMeta => ({ tagRequired: true, smartTagID })

/**
 * One item a word: "a" an item, "#" a subheading, "@pool" a checkpoint, "!pool" one with a tag; with "=3" answered at
 * that time.
 */
function round(text: string, fields: Partial<Round> = {}): Round & { names: (quests: Iterable<Quest>) => string } {
  const answers = new Map<Quest, ShownAnswer>()
  const words = new Map<Quest, string>()
  const quests = text.split(' ').map((word): Quest => {
    const [name = '', time] = word.split('=')
    const questType = name === '#' ? 'headline' : /^[@!]/.test(name) ? 'checkpoint' : 'quest'
    const meta = { location: place(name.slice(1)), ...(name.startsWith('!') && tag(name.slice(1))) }
    const quest: Quest = { questType, response: 'none', meta: questType === 'checkpoint' ? meta : null }
    words.set(quest, name)
    answers.set(quest, time ? { state: 'done', createTime: Number(time), activeUserID: 5 } : { state: 'unset' })
    return quest
  })
  const names = (some: Iterable<Quest>) => [...some].map(quest => words.get(quest)).join(' ')
  return { quests, isWalk: false, answerOf: quest => answers.get(quest)!, names, ...fields }
}

it.each<[string, string, Partial<Round>, string]>([
  ['free: all', 'a # b', {}, 'a # b'],
  ['fixed: the first', 'a # b c', { fixedOrder: true }, 'a'],
  ['fixed: a subheading holds nobody up', 'a=1 # b c', { fixedOrder: true }, 'a # b'],
  ['a task with a checkpoint is no walk', 'a !pool b', {}, 'a !pool b'],
  [
    'a walk: what stands before the first checkpoint, and every checkpoint',
    'a !pool b @bar c',
    { isWalk: true },
    'a !pool @bar',
  ],
  ['a walk: where one is', 'a !pool=2 b !bar=1 c @desk d', { isWalk: true }, 'a !pool b !bar @desk'],
  [
    'a walk: what was left out where one has come by again',
    '!pool=1 b !bar=2 c !pool=3 d !pool e',
    { isWalk: true },
    '!pool b !bar !pool d !pool',
  ],
  ['a walk: places without a tag stay open', 'a !pool=2 b @bar=1 c', { isWalk: true }, 'a !pool b @bar c'],
])('may be answered, %s', (_, text, fields, expected) => {
  const made = round(text, fields)
  expect(made.names(getPossibleQuests(made))).toBe(expected)
})

it.each<[string, string, Partial<Round>, string]>([
  ['from the top', '# a b', {}, 'a'],
  ['behind the last answer', 'a b=1 c', {}, 'c'],
  ['behind the last one that was given, not the lowest', 'a b=2 c d=1 e', {}, 'c'],
  ['what was left out, at the end', 'a b=1', {}, 'a'],
  ['the first open one where the order is fixed', 'a b=1 c', { fixedOrder: true }, 'a'],
  ['nothing when all is done', 'a=1 #', {}, ''],
])('goes on %s', (_, text, fields, expected) => {
  const made = round(text, fields)
  const next = getNextQuest(made, 5)
  expect(next ? made.names([next]) : '').toBe(expected)
})

it('names the checkpoint that comes first', () => {
  const walk = round('!pool b', { isWalk: true })
  expect(orderMessage(walk, walk.quests[1]!)).toBe('The following checkpoint must be scanned: pool')
  const untagged = round('@pool b', { isWalk: true })
  expect(orderMessage(untagged, untagged.quests[1]!)).toBe('The previous checkpoint must be completed')
  const fixed = round('a=1 !pool=1 @desk !bar', { fixedOrder: true })
  expect(fixed.names([getNextCheckpoint(fixed)!])).toBe('!bar')
  expect(getNextCheckpoint(walk)).toBeUndefined()
})
