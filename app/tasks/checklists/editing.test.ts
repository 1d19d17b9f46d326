import { ajax } from '@/core/requests/ajax.ts'
import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import { metaOf } from '@api/tasks/quests.ts'
import { expect, it, vi } from 'vitest'
import { addQuest, insertQuestAfterCheckpoint, newChecklist, submitChecklist, validateChecklist } from './editing.ts'

const quest = (fields: Partial<Quest> = {}): Quest => ({
  questType: 'quest',
  response: 'none',
  quest: '<p>Look</p>',
  ...fields,
})
const list = (...quests: Quest[]): Checklist => ({ mode: 'alone', quests })
const pool = [{ type: 'tag' as const, name: 'Pool' }]

it.each<[string, Quest, string[]]>([
  ['a text', quest(), []],
  ['empty paragraphs', quest({ quest: '<p></p><br />' }), ['NO_QUESTS']],
  ['a checkpoint with a place', quest({ quest: '', questType: 'checkpoint', meta: { location: pool } }), []],
  ['a measurement', quest({ quest: '', questType: 'measurement', response: 'number' }), []],
  ['an option twice', quest({ response: 'select', meta: { selectOptions: ['a', 'b', 'a'] } }), ['DOUBLE_SELECT_ENTRY']],
  ['an empty option', quest({ response: 'select', meta: { selectOptions: ['a', ' ', 'b'] } }), ['EMPTY_SELECT_ENTRY']],
  ['a limit that is no number', quest({ response: 'number', meta: { numberMax: 'many' } }), ['MIN_MAX_ERR']],
  [
    'a minimum above the maximum',
    quest({ response: 'number', meta: { numberMin: '2,5', numberMax: '1' } }),
    ['MIN_MAX_ERR'],
  ],
])('a checklist with %s', (_, item, expected) => {
  expect(validateChecklist(list(item)).errors).toEqual(expected)
})

it('new items copy settings of their neighbours, and are inserted in the right place', () => {
  const checklist = newChecklist('WALK')
  const first = addQuest(checklist, { questType: 'checkpoint', quest: 'first' })
  addQuest(checklist, { questType: 'status', meta: { statusOption: 'o/n' }, quest: 'look' })
  addQuest(checklist, { questType: 'checkpoint', quest: 'second' })
  const added = insertQuestAfterCheckpoint(checklist, first, 'status')
  expect(checklist.quests.map(item => item.quest)).toEqual(['first', 'look', '', 'second'])
  expect([added, first].map(metaOf)).toEqual([{ statusOption: 'o/n' }, { nfcRequired: true }])
  expect(checklist.fixedOrder).toBe(true)
})

it('after a save every item has its ID, so that the next save adds nothing twice', async () => {
  const sent: unknown[] = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    sent.push([address.replace(/.*checklists/, ''), JSON.parse(String(body))])
    const quests = [
      { ID: 21, checklistID: 2, formerQuestID: 11 },
      { ID: 22, checklistID: 2 },
    ]
    return new Response(JSON.stringify({ success: true, checklist: { ID: 2, quests } }))
  })
  ajax.setSI('session')
  const checklist = { ...list(quest({ ID: 11 }), quest()), ID: 1 }
  const saved = await submitChecklist(checklist, {
    apiBase: 'tm2/checklists',
    subject: { taskID: 5, title: 'Tap' },
    transferResponses: true,
  })
  expect(sent).toMatchObject([['/save/1', { taskID: 5, title: 'Tap', transferResponses: true }]])
  expect(saved.ID).toBe(2)
  expect(saved.quests.map(({ ID }) => ID)).toEqual([21, 22])
})
