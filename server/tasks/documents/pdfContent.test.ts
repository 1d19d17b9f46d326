import type { QuestResponse } from '../../../api/tasks/checklists.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import type { FinishType } from '../../../api/tasks/taskStates.ts'
import { expect, test } from 'vitest'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { textsOf } from '../../core/texts.ts'
import { reportContext } from '../../entries/reports/report.ts'
import { ann, ben, dora, openTaskHotel } from '../fixture.ts'
import type { TaskFormatter } from './taskFormatter.ts'
import { checklistOf, factsOf, historyOf } from './pdfContent.ts'
import { taskListPdf, taskPdf } from './pdfs.ts'

const words = {
  texts: textsOf('de_DE.utf8.stavora'),
  formatter: { person: () => '', time: () => '' } as unknown as TaskFormatter,
}
const quest = { ID: 1, quest: 'Cold store', questType: 'measurement', response: 'number', asset: { unit: '°C' } }
const answer = (state: string, response?: string, userID = 1) =>
  ({ questID: 1, state, response, userID }) as unknown as QuestResponse
const creater = 9
const problem = { ...answer('problem'), item: { type: 'tmEvent', value: { title: 'Motor', stateString: 'done' } } }

test.each<[finishType: FinishType, answers: QuestResponse[] | undefined, mark: string, told: string]>([
  ['one', [], '☐', ''],
  ['one', [answer('done', '3.2')], '☑', 'Erledigt, 3,2 °C'],
  ['coop', [answer('unset')], '☐', ''],
  ['all', [answer('done', '3')], '☐ 1/3', 'Erledigt, 3 °C'],
  ['all', [answer('done'), answer('done'), answer('skipped')], '☑', 'Erledigt\nErledigt\nNicht nötig'],
  ['all', [answer('done'), answer('problem')], '☒', 'Erledigt\nProblem'],
  ['all', [answer('done', '3', creater)], '☐', 'Erledigt, 3 °C'],
  ['one', [problem as QuestResponse], '☒', 'Problem, Folgeauftrag: Motor, Erledigt'],
  // The user may not read the answers.
  ['all', undefined, '', ''],
])('the PDF shows an item for finishType "%s" with the answers %j as %s', (finishType, clResponses, mark, told) => {
  const attachements = [{ role: 'checklist', item: { quests: [quest] } }]
  const recipients = [1, 2, 3].map(recipientID => ({ recipientID, stateString: 'inProgress' }))
  const event = { attachements, clResponses, recipients, options: { finishType } } as unknown as TaskEvent
  const [, printed] = checklistOf(event, words, { checklistDetails: false } as never)
  expect(printed).toMatchObject({ table: { body: [[mark, 'Cold store', { text: told }]] } })
})

test('the PDF shows who has done the task, who was marked as done by others, and who still has to do it', () => {
  const named = { person: (ID: number) => ['', 'Ann', 'Ben', 'Cem'][ID], time: () => '', chosen: () => 'Kitchen' }
  const formatter = { ...named, progress: () => '', priority: () => '' } as unknown as TaskFormatter
  const completion = { action: 'do', createrID: 1, createTime: 5, stateString: 'inProcess' }
  const event = {
    options: { finishType: 'all' },
    recipients: [1, 2, 3].map(ID => ({ recipientID: ID, stateString: ID < 3 ? 'done' : 'inProgress', since: 5 })),
    history: [1, 2].map(userID => ({ ...completion, userID })),
  } as unknown as TaskEvent
  const facts = [['Kitchen'], ['Ann'], ['Ben'], ['Cem']].map(([people]) => [expect.anything(), people])
  expect(factsOf(event, { ...words, formatter })).toMatchObject({ table: { body: facts } })
  const [, history] = historyOf(event, { list: 'tasks' }, { ...words, formatter })
  const rows = ['Erledigt von Ann', 'Erledigt von Ann · Ben'].map(sentence => [expect.anything(), sentence, ''])
  expect(history).toMatchObject({ table: { body: rows } })
})

test('the PDF shows that a task was edited after somebody had done it', async () => {
  const { act, app, create, edit } = await openTaskHotel()
  const rules = await create('Use the stairs')
  await act(ben, rules, 'do')
  await edit(ann, 'Use the ladder', { editOptions: { ...rules, type: 'TASK' } })
  const reader = reportContext({ server: app, session: backgroundSession(app.db, ann) })
  const content = await taskPdf.content(reader, { ...rules, pdfOption: {} })
  expect(JSON.stringify(content)).toMatch(/Done by Ben Bo.*Changed by Ann Lee/)
})

test('a list that is too long for a PDF is rejected, and never cut off', async () => {
  const { app, create } = await openTaskHotel()
  await create('Measure the pool')
  const copyTo = (most: number) =>
    app.db.run(
      `WITH RECURSIVE days(day) AS (SELECT 1 UNION ALL SELECT day + 1 FROM days WHERE day < ?)
       INSERT OR IGNORE INTO taskDays (taskID, dayID, versionID, deadline, state, stateTime, quorlID, list, type, createrID,
         createTime, priority, isPublic)
       SELECT taskID, day, versionID, deadline, state, stateTime, quorlID, list, type, createrID, createTime, priority, isPublic
       FROM days, taskDays WHERE dayID = 0`,
      most,
    )
  const reader = reportContext({ server: app, session: backgroundSession(app.db, ann) })
  const print = async () => taskListPdf.content(reader, { filters: { filter: 'all' }, pdfOption: {} })
  copyTo(999)
  expect(await print()).toMatchObject({ title: 'Tasks' })
  copyTo(1000)
  await expect(print()).rejects.toThrow('too much at once')
})

test('the PDF shows recipients as done by themselves, even if all others were marked as done later', async () => {
  const { act, app, create } = await openTaskHotel()
  const stateOptions = { finishType: 'all', needsEvaluation: 1 } as const
  const recipe = await create('Write down a recipe', { recipients: { user: [ben, dora] }, stateOptions })
  await act(ben, recipe, 'do')
  await act(ann, recipe, 'do', { userID: 'global' })
  await act(ann, recipe, 'finish', { userID: ben })
  const reader = reportContext({ server: app, session: backgroundSession(app.db, ann) })
  const content = await taskPdf.content(reader, { ...recipe, pdfOption: {} })
  expect(JSON.stringify(content)).toMatch(/"Done"[^[]*"Ben Bo"\].*"Done by Ann Lee"[^[]*"Dora Fox"\]/)
})
