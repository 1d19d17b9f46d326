import type { ScannedTag } from '@/device/tags.ts'
import { smartTagHost } from '@/core/org/smartTags.ts'
import type { Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import { checkpointFor, parseTagCode } from './checkpointScan.ts'

const stop = (ID: number, meta: QuestMeta): Quest => ({ ID, questType: 'checkpoint', response: 'none', meta })
const quests = [
  stop(1, { nfcRequired: true, nfcID: '04:A1' }),
  stop(2, { tagRequired: true, smartTagID: '\u0004pool' }),
  stop(3, { tagRequired: true }),
]

it.each<[string, ScannedTag, Quest['ID'] | 'wrong' | undefined]>([
  ['an NFC tag', { nfcID: '04:A1' }, 1],
  ['a code', { smartTagID: 'pool' }, 2],
  ['a tag that also has a code', { nfcID: '04:FF', smartTagID: 'pool' }, 2],
  ['a tag of another place', { nfcID: '04:FF' }, 'wrong'],
  ['a tag without any ID', {}, 'wrong'],
])('free order: %s', (_, tag, expected) => {
  const found = checkpointFor(tag, { quests, isWalk: true, answerOf: () => ({ state: 'unset' }) })
  expect(typeof found === 'object' ? found.ID : found).toBe(expected)
})

it('free order: a place that is passed twice counts twice, but not a second scan on the spot', () => {
  const way = [quests[0]!, quests[1]!, stop(4, { nfcRequired: true, nfcID: '04:A1' })]
  const reached: Quest[] = []
  for (const tag of [{ nfcID: '04:A1' }, { nfcID: '04:A1' }, { smartTagID: 'pool' }, { nfcID: '04:A1' }]) {
    const answerOf = (quest: Quest) => {
      const at = reached.lastIndexOf(quest)
      return at < 0 ? { state: 'unset' as const } : { state: 'done' as const, createTime: at + 1 }
    }
    reached.push(checkpointFor(tag, { quests: way, isWalk: true, answerOf }) as Quest)
  }
  expect(reached.map(({ ID }) => ID)).toEqual([1, 1, 2, 4])
})

it.each([
  ['the next one', 1, '04:A1', 1],
  ['a later one', 1, '04:B2', 'wrong'],
  ['the right one, before its turn', 0, '04:A1', 'early'],
  ['the current one again', 2, '04:A1', undefined],
  ['any after the last item', 3, '04:A1', undefined],
])('fixed order: %s', (_, done, nfcID, expected) => {
  const item: Quest = { ID: 9, questType: 'quest', response: 'none' }
  const way = [item, quests[0]!, { ...item, ID: 10 }]
  const answerOf = (quest: Quest) => ({ state: way.indexOf(quest) < done ? ('done' as const) : ('unset' as const) })
  const found = checkpointFor({ nfcID }, { quests: way, fixedOrder: true, isWalk: true, answerOf })
  expect(typeof found === 'object' ? found.ID : found).toBe(expected)
})

it("accepts the hotel's codes with and without an address", () => {
  const codes = [`https://${smartTagHost()}/pool`, `${smartTagHost()}/pool`, 'pool', 'https://example.com/pool']
  expect(codes.map(code => parseTagCode(code)?.smartTagID)).toEqual(['pool', 'pool', 'pool', undefined])
})
