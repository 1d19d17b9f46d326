/*
 * Checks which items of a checklist can be answered, which one comes next, and how the checkpoint
 * that blocks an item is named. A short text becomes quests with answers, the function under test
 * picks some of them, and `names` turns these back into words. Expected results can therefore use
 * the same notation, without the times.
 */
import type { Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import {
  getNextCheckpoint,
  getNextQuest,
  getPossibleQuests,
  orderMessage,
  type AnsweredChecklist,
} from './questOrder.ts'
import type { ShownAnswer } from './shownAnswers.ts'

const place = (name: string) => [{ type: 'tag' as const, name }]
const tag = (smartTagID: string): QuestMeta => ({ tagRequired: true, smartTagID })

/**
 * Creates a checklist from a text with one word per item: "a" is an item, "#" a subheading, "@pool" a checkpoint,
 * "!pool" a checkpoint with a tag. "=3" means answered at time 3.
 */
function createChecklist(
  text: string,
  fields: Partial<AnsweredChecklist> = {},
): AnsweredChecklist & { names: (quests: Iterable<Quest>) => string } {
  const answers = new Map<Quest, ShownAnswer>()
  const words = new Map<Quest, string>()
  const quests = text.split(' ').map((word): Quest => {
    const [name = '', time] = word.split('=')
    const questType = name === '#' ? 'headline' : /^[@!]/.test(name) ? 'checkpoint' : 'quest'
    const meta = { location: place(name.slice(1)), ...(name.startsWith('!') && tag(name.slice(1))) }
    const quest: Quest = { questType, response: 'none', meta: questType === 'checkpoint' ? meta : null }
    words.set(quest, name)
    // User 5 is also the viewer in the tests of the next item. With another ID, `getNextQuest`
    // would ignore these answers when it looks for the latest one.
    answers.set(quest, time ? { state: 'done', createTime: Number(time), activeUserID: 5 } : { state: 'unset' })
    return quest
  })
  const names = (selected: Iterable<Quest>) => [...selected].map(quest => words.get(quest)).join(' ')
  return { quests, isWalk: false, answerOf: quest => answers.get(quest)!, names, ...fields }
}

it.each<[string, string, Partial<AnsweredChecklist>, string]>([
  ['free: all', 'a # b', {}, 'a # b'],
  ['fixed: the first', 'a # b c', { fixedOrder: true }, 'a'],
  ['fixed: the next one, whatever subheadings come before', 'a=1 # b c', { fixedOrder: true }, 'a # b'],
  ['a task with a checkpoint is no walk', 'a !pool b', {}, 'a !pool b'],
  [
    'a walk: items before the first checkpoint, and all checkpoints',
    'a !pool b @bar c',
    { isWalk: true },
    'a !pool @bar',
  ],
  ['a walk: items of the current checkpoint', 'a !pool=2 b !bar=1 c @desk d', { isWalk: true }, 'a !pool b !bar @desk'],
  [
    'a walk: items that were left out at a checkpoint that is reached again',
    '!pool=1 b !bar=2 c !pool=3 d !pool e',
    { isWalk: true },
    '!pool b !bar !pool d !pool',
  ],
  [
    'a walk: also items of an earlier checkpoint without a tag',
    'a !pool=2 b @bar=1 c',
    { isWalk: true },
    'a !pool b @bar c',
  ],
])('items that can be answered, %s', (_, text, fields, expected) => {
  const checklist = createChecklist(text, fields)
  expect(checklist.names(getPossibleQuests(checklist))).toBe(expected)
})

// With "a b=2 c d=1 e", time 2 makes b the latest answer, and c is the first open item below it.
// In "a b=1" nothing follows b, so the search falls back to the first open item, a.
it.each<[string, string, Partial<AnsweredChecklist>, string]>([
  ['the first one', '# a b', {}, 'a'],
  ['the one after the last answer', 'a b=1 c', {}, 'c'],
  ['the one after the latest answer, not after the last one in the list', 'a b=2 c d=1 e', {}, 'c'],
  ['at the end, the one that was left out', 'a b=1', {}, 'a'],
  ['the first open one if the order is fixed', 'a b=1 c', { fixedOrder: true }, 'a'],
  ['none if all are done', 'a=1 #', {}, ''],
])('next item: %s', (_, text, fields, expected) => {
  const checklist = createChecklist(text, fields)
  const next = getNextQuest(checklist, 5)
  expect(next ? checklist.names([next]) : '').toBe(expected)
})

it('names the checkpoint that has to be scanned first', () => {
  const walk = createChecklist('!pool b', { isWalk: true })
  expect(orderMessage(walk, walk.quests[1]!)).toBe('The following checkpoint must be scanned: pool')
  const untagged = createChecklist('@pool b', { isWalk: true })
  expect(orderMessage(untagged, untagged.quests[1]!)).toBe('The previous checkpoint must be completed')
  // Pool is done and desk needs no tag, which leaves bar as the first tag to scan.
  const fixed = createChecklist('a=1 !pool=1 @desk !bar', { fixedOrder: true })
  expect(fixed.names([getNextCheckpoint(fixed)!])).toBe('!bar')
  expect(getNextCheckpoint(walk)).toBeUndefined()
})
