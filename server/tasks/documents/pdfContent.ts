import type { Checklist, Quest, QuestResponse } from '../../../api/tasks/checklists.ts'
import type { Id } from '../../../api/common.ts'
import type { TmToolRecord } from '../../../api/org/directory.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { PdfOptions } from '../../../api/entries/pdf.ts'
import { isHeadline } from '../../../api/tasks/quests.ts'
import type { ActionBoxValue } from '../../../api/tasks/taskActions.ts'
import type { TaskPdfOptions } from '../../../api/tasks/taskPdf.ts'
import type { TaskEvent, TaskHistoryRow, TaskRecipient } from '../../../api/tasks/tasks.ts'
import { isOpen } from '../../../api/tasks/taskStates.ts'
import { hasDeadline } from '../../../api/tasks/creationRules.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import type { ListPage } from '../../core/documents/pdf.ts'
import type { Texts } from '../../core/texts.ts'
import { plainText } from '../../entries/richText.ts'
import { headlineSentence } from '../../entries/notifications/actionTypes.ts'
import { actionTypeOf } from '../changing/statusActions.ts'
import type { TaskFormatter } from './taskFormatter.ts'
import { questTitle, responseValue } from '../reading/quests.ts'
import type { OccurrenceRow } from '../rows.ts'

export interface Words {
  texts: Texts
  formatter: TaskFormatter
}

/** Returns column widths in percent. With automatic widths, a long word could push other columns off the page. */
export function widths(...shares: number[]) {
  const total = shares.reduce((sum, share) => sum + share, 0)
  return shares.map(share => `${(100 * share) / total}%`)
}

export const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(', ')

export function titleOf(type: string, texts: Texts, tool?: TmToolRecord): string {
  const { t } = texts
  if (type === 'REPAIR') return t('Repairs', 'repairs')
  if (type === 'GUEST') return t('Guest requests', 'header')
  return tool ? translateDefaultNames(texts, tool.titleListing ?? tool.name) : t('Tasks', 'home')
}

/** Returns the text of a tool's field, if it contains text, a number or a time. */
function valueText({ type, value }: ActionBoxValue, formatter: TaskFormatter): string {
  if (type === 'time') return formatter.time(Number(value))
  if (type === 'text') return plainText(String(value))
  return type === 'string' || type === 'number' || type === 'select' ? String(value) : ''
}

/** Returns the state of a recipient. If another user marked them as done, the text names that user. */
function stageOf({ history }: TaskEvent, { recipientID, stateString, since = 0 }: TaskRecipient, words: Words) {
  const { texts, formatter } = words
  if (stateString === 'inactive') return texts.t('Not done', 'tasks')
  // Steps without a user concern all recipients.
  const concernsRecipient = ({ userID }: TaskHistoryRow) => [0, Number(recipientID)].includes(Number(userID))
  const steps = history.filter(step => step.createTime <= since && concernsRecipient(step))
  const lastReopened = steps.findLastIndex(({ action = '' }) => ['reopen', 'regress'].includes(action))
  // If the recipient was done already, a later "done for all" doesn't count.
  const completion = steps.slice(lastReopened + 1).find(({ action }) => action === 'do')
  const isDone = completion && !isOpen({ state: stateString })
  if (isDone && Number(completion.createrID) !== Number(recipientID)) {
    return headlineSentence('do', texts, formatter.person(completion.createrID))
  }
  return texts.t(`${stateString}TaskState`, 'tasks')
}

/** Returns the recipients grouped by state, if each of them has to do the task separately. */
function progressOfEach(event: TaskEvent, words: Words): [label: string, people: string][] {
  const { options, recipients } = event
  if (options.finishType !== 'all' || recipients.length < 2) return []
  const recipientsByState = Map.groupBy(recipients, recipient => stageOf(event, recipient, words))
  return [...recipientsByState].map(([state, sameState]) => {
    const names = sameState.map(({ recipientID }) => words.formatter.person(recipientID))
    return [state, names.join(', ')]
  })
}

/** Returns the fields of a tool. Each value has the user who set it, and the time. */
function toolFacts({ boxes = [] }: TaskEvent, formatter: TaskFormatter): [label: string, value: string][] {
  return boxes.flatMap(({ values = [], user = 0, time = 0 }) =>
    values.map((field): [string, string] => {
      const value = valueText(field, formatter)
      // The value may be outdated: lost property may have been brought back since.
      return [field.label ?? '', value && joined(value, formatter.person(user), formatter.time(time))]
    }),
  )
}

/** Returns the table with the state, the recipients and other properties of a task. */
export function factsOf(event: TaskEvent, words: Words): Content {
  const { texts, formatter } = words
  const facts: [label: string, value: string][] = [
    ['State', formatter.progress(event)],
    ['Due', formatter.time(event.deadline, event.quorlID)],
    ['Priority', formatter.priority(event.priority)],
    ['Location', joined(event.locName, event.locExtra)],
    ['Category', joined(event.catName, event.catExtra)],
    ...toolFacts(event, formatter),
    ['Ticket', event.ticket ?? ''],
    ['Creator', joined(formatter.person(event.createrID), formatter.time(event.createTime))],
    ['Recipients', formatter.chosen(event.realRecipients)],
  ]
  const translatedFacts = facts.map(([label, value]): [string, string] => [texts.t(label, 'tasks'), value])
  return factTable([...translatedFacts, ...progressOfEach(event, words)])
}

/** Returns a table of labels and values. Empty values are left out. */
export function factTable(facts: [label: string, value: string][]): Content {
  const filledFacts = facts.filter(([, value]) => value)
  const body = filledFacts.map(([label, value]): TableCell[] => [{ text: label, style: 'quiet' }, value])
  return { table: { widths: widths(1, 4), body }, layout: 'rows', margin: [0, 0, 0, 12] }
}

/** A checklist item as text. */
interface PrintedQuest {
  title: string
  isHeadline: boolean
  mark: string
  answers: string[]
}

/**
 * Returns the checkbox of a checklist item. If every recipient does the task separately, it is ticked when all of them
 * have answered. Until then, it shows how many have.
 */
function markOf(allAnswers: QuestResponse[], recipients: Id[] | undefined): string {
  const answers = recipients ? allAnswers.filter(({ userID }) => recipients.includes(userID)) : allAnswers
  if (answers.some(({ state }) => state === 'problem')) return '☒'
  const doneCount = answers.filter(({ state }) => state === 'done').length
  if (!doneCount) return '☐'

  const neededCount = recipients?.length || 1
  const finishedCount = answers.filter(({ state }) => state !== 'process').length
  if (finishedCount >= neededCount) return '☑'
  return neededCount > 1 ? `☐ ${doneCount}/${neededCount}` : '☐'
}

/**
 * Returns the answer to a checklist item as text. Numbers are formatted for the reader's language, and measurements
 * have their unit.
 */
function responseText(quest: Quest, response: unknown, { locale }: Texts): string {
  const value = responseValue(quest, response)
  if (value === null) return ''
  const text = typeof value === 'number' ? value.toLocaleString(locale, { maximumFractionDigits: 10 }) : value
  return [text, quest.asset?.unit].filter(Boolean).join(' ')
}

/** Returns the title and state of the entry that was created from an answer, and when it was done. */
export function followUpOf({ item }: Pick<QuestResponse, 'item'>, { texts: { t }, formatter }: ChecklistWords): string {
  if (!item) return ''
  const { title, stateString, history = [] } = item.value as Partial<TaskEvent>
  const doneTime = (stateString === 'done' && history.at(-1)?.createTime) || 0
  return joined(title, stateString && t(`${stateString}TaskState`, 'tasks'), formatter.time(doneTime))
}

interface AnsweredChecklist extends Pick<Checklist, 'quests'> {
  /** Undefined if the user may not read the answers. The checklist is then printed without checkboxes. */
  responses?: QuestResponse[]
  /** The recipients, if each of them has to answer all items. */
  recipients?: Id[]
}

type ChecklistWords = Pick<Words, 'texts'> & { formatter: Pick<TaskFormatter, 'person' | 'time'> }

function checklistIn(event: TaskEvent): AnsweredChecklist | undefined {
  const file = event.attachements.find(({ role }) => role === 'checklist')
  if (!file?.item) return undefined
  const { quests } = file.item as Checklist
  const { finishType, privateResult } = event.options
  // Users who may only read their own answers see their own progress.
  const mayReadAll = !privateResult || event.rights.delete
  if (finishType !== 'all' || !mayReadAll) return { quests, responses: event.clResponses }

  const active = event.recipients.filter(({ stateString }) => stateString !== 'inactive')
  const recipients = active.map(({ recipientID }) => recipientID)
  return { quests, responses: event.clResponses, recipients }
}

/** Returns the items of a checklist as text. */
function printedQuests(
  answered: AnsweredChecklist | undefined,
  words: ChecklistWords,
  options: PdfOptions,
): PrintedQuest[] {
  if (!answered || options.checklist === false) return []
  const { quests, responses, recipients } = answered
  const answersByQuest = Map.groupBy(responses ?? [], ({ questID }) => Number(questID))
  return quests.map(quest => {
    const allAnswers = answersByQuest.get(Number(quest.ID)) ?? []
    const answers = allAnswers.filter(({ state }) => state !== 'unset')
    return {
      title: questTitle(quest),
      isHeadline: isHeadline(quest),
      mark: responses ? markOf(answers, recipients) : '',
      answers: answers.map(answer => answerText(quest, answer, words, options)),
    }
  })
}

/** Returns an answer as text and, in a second line, who gave it and when. */
function answerText(
  quest: Quest,
  answer: QuestResponse,
  { texts, formatter }: ChecklistWords,
  { checklistDetails = true }: PdfOptions,
): string {
  const followUp = followUpOf(answer, { texts, formatter })
  const text = joined(
    texts.t(`checklist_state_${answer.state}`, 'checklist'),
    responseText(quest, answer.response, texts),
    answer.comment ?? '',
    followUp && texts.labelled(texts.t('Follow-up', 'checklist'), followUp),
  )
  if (!checklistDetails) return text
  const authorAndTime = joined(formatter.person(answer.activeUserID), formatter.time(answer.createTime ?? 0))
  return `${text}\n${authorAndTime}`
}

export const checklistOf = (event: TaskEvent, words: Words, options: TaskPdfOptions): Content[] =>
  checklistTable(checklistIn(event), words, options)

/** Returns a checklist with its heading as a table, or nothing if there is none to print. */
export function checklistTable(
  answered: AnsweredChecklist | undefined,
  words: ChecklistWords,
  options: PdfOptions,
): Content[] {
  const rows = printedQuests(answered, words, options).map(({ title, isHeadline, mark, answers }): TableCell[] => {
    if (isHeadline) return [{ text: title, bold: true, colSpan: 3 }, '', '']
    return [mark, title, { text: answers.join('\n'), style: 'quiet' }]
  })
  if (!rows.length) return []
  return [
    { text: words.texts.t('Checklist', 'checklist'), style: 'heading' },
    { table: { widths: widths(1.6, 8, 8), body: rows }, layout: 'rows' },
  ]
}

/** Returns the history of a task: who did what and when, and for whom if that was another user. */
export function historyOf(
  { history }: TaskEvent,
  occurrence: Pick<OccurrenceRow, 'list'>,
  { texts, formatter }: Words,
): Content[] {
  if (!history.length) return []
  const body = history.map(({ createTime, createrID, userID, action = '', result, reason = result }): TableCell[] => {
    const sentence = headlineSentence(actionTypeOf(action, occurrence), texts, formatter.person(createrID))
    const isAboutAnother = Number(userID) && Number(userID) !== Number(createrID)
    return [
      { text: formatter.time(createTime), style: 'quiet' },
      isAboutAnother ? `${sentence} · ${formatter.person(userID!)}` : sentence,
      reason ? plainText(reason) : '',
    ]
  })
  return [
    { text: texts.t('History', 'tasks'), style: 'heading' },
    { table: { widths: widths(2, 3, 4), body }, layout: 'rows' },
  ]
}

interface ListColumn {
  /** The option that shows the column. Columns without it are always visible. */
  key?: keyof NonNullable<TaskPdfOptions['table']>
  label: string
  width: number
  cell(event: TaskEvent, formatter: TaskFormatter, options: TaskPdfOptions): TableCell
}

const listColumns: ListColumn[] = [
  {
    key: 'title',
    label: 'Title',
    width: 20.3,
    cell(event, _names, { description }) {
      const title = [event.ticket, event.title].filter(Boolean).join(' ')
      const text = description ? plainText(event.text) : ''
      if (!text) return [{ text: title, bold: true }]
      return [
        { text: title, bold: true },
        { text, style: 'quiet' },
      ]
    },
  },
  { key: 'location', label: 'Location', width: 12.5, cell: event => joined(event.locName, event.locExtra) },
  { key: 'type', label: 'Category', width: 14, cell: event => joined(event.catName, event.catExtra) },
  {
    key: 'deadline',
    label: 'Due',
    width: 13,
    cell: ({ type, deadline, createTime, quorlID }, formatter) =>
      hasDeadline(type) ? formatter.time(deadline, quorlID) : formatter.time(createTime),
  },
  { key: 'priority', label: 'Priority', width: 12, cell: (event, formatter) => formatter.priority(event.priority) },
  { label: 'State', width: 14.7, cell: (event, formatter) => formatter.progress(event) },
  { label: 'Recipients', width: 13, cell: (event, formatter) => formatter.chosen(event.realRecipients) },
]

const shownColumns = ({ table = {} }: TaskPdfOptions) =>
  listColumns.filter(({ key }) => key === undefined || table[key] !== false)

/**
 * Returns the table header. In lists without deadlines, the column for the deadline shows when the entry was created.
 */
export function listHead({ t }: Texts, options: TaskPdfOptions, type: string): Pick<ListPage, 'head' | 'widths'> {
  const columns = shownColumns(options)
  return {
    head: columns.map(({ key, label }) => {
      const showsCreation = key === 'deadline' && !hasDeadline(type)
      return showsCreation ? t('Created on', 'tasks') : t(label, 'tasks')
    }),
    widths: widths(...columns.map(({ width }) => width)),
  }
}

/** Returns a row with a single cell across all columns. */
const wholeRow = (cell: object, options: TaskPdfOptions): TableCell[] => {
  const [, ...others] = shownColumns(options)
  return [{ ...cell, colSpan: others.length + 1 } as TableCell, ...others.map(() => '')]
}

export const sectionRow = (name: string, { t }: Texts, options: TaskPdfOptions) =>
  wholeRow({ text: t(name, 'tasks'), style: 'heading' }, options)

/** Returns the row of a task and, below it, its checklist. */
export function listRows(event: TaskEvent, words: Words, options: TaskPdfOptions): TableCell[][] {
  const row = shownColumns(options).map(({ cell }) => cell(event, words.formatter, options))
  const lines = printedQuests(checklistIn(event), words, options).flatMap(lineOfQuest)
  if (!lines.length) return [row]
  return [row, wholeRow({ text: lines, margin: [12, 0, 0, 4] }, options)]
}

/** Returns a checklist item and its answers in one line. */
function lineOfQuest({ title, isHeadline, mark, answers }: PrintedQuest): object[] {
  if (isHeadline) return [{ text: `${title}\n`, bold: true }]
  const answersText = answers.map(answer => ` · ${answer.replaceAll('\n', ', ')}`).join('')
  return [{ text: `${mark} ${title}` }, { text: `${answersText}\n`, style: 'quiet' }]
}
