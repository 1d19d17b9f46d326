/*
 * Runs checklistOf on a single item in the different modes and compares the printed row with the
 * expected mark and words. The events are cut down to the few fields the function reads, hence the
 * casts.
 */
import type { Checklist, QuestResponse } from '../../../api/checklists.ts'
import type { TaskEvent } from '../../../api/tasks.ts'
import { expect, test } from 'vitest'
import { textsOf } from '../../core/texts.ts'
import type { Names } from './names.ts'
import { checklistOf } from './pdfContent.ts'

/**
 * The texts are German, so the expected words are too. Names and times are stubbed as empty, as no
 * case is about them.
 */
const words = {
  texts: textsOf('de_DE.utf8.stavora'),
  names: { person: () => '', time: () => '' } as unknown as Names,
}
const quest = { ID: 1, quest: 'Cold store', questType: 'measurement', response: 'number', asset: { unit: '°C' } }
const answer = (state: string, response?: string) => ({ questID: 1, state, response }) as unknown as QuestResponse

test.each<[mode: Checklist['mode'], answers: QuestResponse[], mark: string, told: string]>([
  ['alone', [], '☐', ''],
  ['alone', [answer('done', '3.2')], '☑', 'Erledigt, 3,2 °C'],
  ['cooperative', [answer('unset')], '☐', ''],
  ['each', [answer('done', '3')], '☐ 1/3', 'Erledigt, 3 °C'],
  ['each', [answer('done'), answer('done'), answer('skipped')], '☑', 'Erledigt\nErledigt\nNicht nötig'],
  ['each', [answer('done'), answer('problem')], '☒', 'Erledigt\nProblem'],
])('on paper, an item of the mode "%s" with %j is %s', (mode, clResponses, mark, told) => {
  // Three recipients, so a case with fewer than three answers stands for a checklist that is still
  // under way.
  const attachements = [{ role: 'checklist', item: { mode, quests: [quest] } }]
  const event = { attachements, clResponses, clMeta: { recipients: 3 } } as unknown as TaskEvent
  // The first part is the heading and is skipped. Details are off, so only state, value and
  // comment can appear.
  const [, printed] = checklistOf(event, words, { checklistDetails: false } as never)
  expect(printed).toMatchObject({ table: { body: [[mark, 'Cold store', { text: told }]] } })
})
