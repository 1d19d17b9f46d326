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
import type { Names } from './names.ts'
import { questTitle, responseValue } from '../reading/quests.ts'
import type { OccurrenceRow } from '../rows.ts'

export interface Words {
  texts: Texts
  names: Names
}

/** Returns column widths in percent. With automatic widths, a long word could push other columns off the page. */
export function widths(...shares: number[]) {
  const all = shares.reduce((sum, share) => sum + share, 0)
  return shares.map(share => `${(100 * share) / all}%`)
}

export const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(', ')

export function titleOf(type: string, texts: Texts, tool?: TmToolRecord): string {
  const { t } = texts
  if (type === 'REPAIR') return t('Repairs', 'repairs')
  if (type === 'GUEST') return t('Guest requests', 'header')
  return tool ? translateDefaultNames(texts, tool.titleListing ?? tool.name) : t('Tasks', 'home')
}

/** Returns the text of a tool's field, if it contains text, a number or a time. */
function valueText({ type, value }: ActionBoxValue, names: Names): string {
  if (type === 'time') return names.time(Number(value))
  if (type === 'text') return plainText(String(value))
  return type === 'string' || type === 'number' || type === 'select' ? String(value) : ''
}

/** Returns the state of a recipient. If another user marked them as done, the text names that user. */
function stageOf({ history }: TaskEvent, { recipientID, stateString, since = 0 }: TaskRecipient, words: Words) {
  const { texts, names } = words
  if (stateString === 'inactive') return texts.t('Not done', 'tasks')
  const isAbout = ({ userID }: TaskHistoryRow) => [0, Number(recipientID)].includes(Number(userID))
  const steps = history.filter(row => row.createTime <= since && isAbout(row))
  // If the recipient was done already, a later "done for all" doesn't count.
  const lastReopened = steps.findLastIndex(({ action = '' }) => ['reopen', 'regress'].includes(action))
  const completion = steps.slice(lastReopened + 1).find(({ action }) => action === 'do')
  const isDoneByOther =
    completion && !isOpen({ state: stateString }) && Number(completion.createrID) !== Number(recipientID)
  return isDoneByOther
    ? headlineSentence('do', texts, names.person(completion.createrID))
    : texts.t(`${stateString}TaskState`, 'tasks')
}

/** Returns the recipients grouped by state, if each of them has to do the task separately. */
function progressOfEach(event: TaskEvent, words: Words): [label: string, people: string][] {
  const { options, recipients } = event
  if (options.finishType !== 'all' || recipients.length < 2) return []
  const groups = Map.groupBy(recipients, recipient => stageOf(event, recipient, words))
  return Array.from(groups, ([label, people]) => [
    label,
    people.map(({ recipientID }) => words.names.person(recipientID)).join(', '),
  ])
}

export function factsOf(event: TaskEvent, words: Words): Content {
  const { texts, names } = words
  const facts = [
    ['State', names.progress(event)],
    ['Due', names.time(event.deadline, event.quorlID)],
    ['Priority', names.priority(event.priority)],
    ['Location', joined(event.locName, event.locExtra)],
    ['Category', joined(event.catName, event.catExtra)],
    // Print who set each value, and when, since it may be outdated: lost property may have been brought back since.
    ...Object.values(event.boxes ?? []).flatMap(({ values = [], user = 0, time = 0 }) =>
      values.map(value => {
        const text = valueText(value, names)
        return [value.label ?? '', text && joined(text, names.person(user), names.time(time))]
      }),
    ),
    ['Ticket', event.ticket ?? ''],
    ['Creator', joined(names.person(event.createrID), names.time(event.createTime))],
    ['Recipients', names.chosen(event.realRecipients)],
  ]
  const translated = facts.map(([label, value]): [string, string] => [texts.t(label!, 'tasks'), value!])
  return factTable([...translated, ...progressOfEach(event, words)])
}

/** Returns a table of labels and values. Empty values are left out. */
export function factTable(facts: [label: string, value: string][]): Content {
  const body = facts.filter(([, value]) => value).map(([text, value]): TableCell[] => [{ text, style: 'quiet' }, value])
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
function markOf(given: QuestResponse[], recipients: Id[] | undefined): string {
  const answers = recipients ? given.filter(({ userID }) => recipients.includes(userID)) : given
  const needed = recipients?.length || 1
  if (answers.some(({ state }) => state === 'problem')) return '☒'
  const done = answers.filter(({ state }) => state === 'done').length
  const isOver = answers.filter(({ state }) => state !== 'process').length >= needed
  if (done && isOver) return '☑'
  return done && needed > 1 ? `☐ ${done}/${needed}` : '☐'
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
export function followUpOf({ item }: Pick<QuestResponse, 'item'>, { texts: { t }, names }: ChecklistWords): string {
  if (!item) return ''
  const { title, stateString, history = [] } = item.value as Partial<TaskEvent>
  const doneTime = (stateString === 'done' && history.at(-1)?.createTime) || 0
  return joined(title, stateString && t(`${stateString}TaskState`, 'tasks'), names.time(doneTime))
}

interface AnsweredChecklist extends Pick<Checklist, 'quests'> {
  /** Undefined if the user may not read the answers. The checklist is then printed without checkboxes. */
  responses?: QuestResponse[]
  /** The recipients, if each of them has to answer all items. */
  recipients?: Id[]
}

type ChecklistWords = Pick<Words, 'texts'> & { names: Pick<Names, 'person' | 'time'> }

function checklistIn(event: TaskEvent): AnsweredChecklist | undefined {
  const { item } = event.attachements.find(({ role }) => role === 'checklist') ?? {}
  if (!item) return undefined
  const { finishType, privateResult } = event.options
  const active = event.recipients.filter(({ stateString }) => stateString !== 'inactive')
  // Users who may only read their own answers see their own progress.
  const showsAllRecipients = finishType === 'all' && (!privateResult || event.rights.delete)
  return {
    quests: (item as Checklist).quests,
    responses: event.clResponses,
    recipients: showsAllRecipients ? active.map(({ recipientID }) => recipientID) : undefined,
  }
}

function printedQuests(
  answered: AnsweredChecklist | undefined,
  { texts, names }: ChecklistWords,
  { checklist, checklistDetails = true }: PdfOptions,
): PrintedQuest[] {
  if (!answered || checklist === false) return []
  const { quests, responses, recipients } = answered
  const answers = Map.groupBy(responses ?? [], ({ questID }) => Number(questID))
  return quests.map(quest => {
    const given = (answers.get(Number(quest.ID)) ?? []).filter(({ state }) => state !== 'unset')
    return {
      title: questTitle(quest),
      isHeadline: isHeadline(quest),
      mark: responses ? markOf(given, recipients) : '',
      answers: given.map(answer => {
        const followUp = followUpOf(answer, { texts, names })
        const value = joined(
          texts.t(`checklist_state_${answer.state}`, 'checklist'),
          responseText(quest, answer.response, texts),
          answer.comment ?? '',
          followUp && texts.labelled(texts.t('Follow-up', 'checklist'), followUp),
        )
        const by = joined(names.person(answer.activeUserID), names.time(answer.createTime ?? 0))
        return checklistDetails ? `${value}\n${by}` : value
      }),
    }
  })
}

export const checklistOf = (event: TaskEvent, words: Words, options: TaskPdfOptions): Content[] =>
  checklistTable(checklistIn(event), words, options)

export function checklistTable(
  answered: AnsweredChecklist | undefined,
  words: ChecklistWords,
  options: PdfOptions,
): Content[] {
  const rows = printedQuests(answered, words, options).map(({ title, isHeadline, mark, answers }): TableCell[] =>
    isHeadline
      ? [{ text: title, bold: true, colSpan: 3 }, '', '']
      : [mark, title, { text: answers.join('\n'), style: 'quiet' }],
  )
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
  { texts, names }: Words,
): Content[] {
  if (!history.length) return []
  const body = history.map(({ createTime, createrID, userID, action = '', result, reason = result }): TableCell[] => {
    const sentence = headlineSentence(actionTypeOf(action, occurrence), texts, names.person(createrID))
    const isAboutAnother = Number(userID) && Number(userID) !== Number(createrID)
    return [
      { text: names.time(createTime), style: 'quiet' },
      isAboutAnother ? `${sentence} · ${names.person(userID!)}` : sentence,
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
  cell(event: TaskEvent, names: Names, options: TaskPdfOptions): TableCell
}

const listColumns: ListColumn[] = [
  {
    key: 'title',
    label: 'Title',
    width: 20.3,
    cell(event, _names, { description }) {
      const words = description ? plainText(event.text) : ''
      const title = [event.ticket, event.title].filter(Boolean).join(' ')
      return [{ text: title, bold: true }, ...(words ? [{ text: words, style: 'quiet' }] : [])]
    },
  },
  { key: 'location', label: 'Location', width: 12.5, cell: event => joined(event.locName, event.locExtra) },
  { key: 'type', label: 'Category', width: 14, cell: event => joined(event.catName, event.catExtra) },
  {
    key: 'deadline',
    label: 'Due',
    width: 13,
    cell: ({ type, deadline, createTime, quorlID }, names) =>
      hasDeadline(type) ? names.time(deadline, quorlID) : names.time(createTime),
  },
  { key: 'priority', label: 'Priority', width: 12, cell: (event, names) => names.priority(event.priority) },
  { label: 'State', width: 14.7, cell: (event, names) => names.progress(event) },
  { label: 'Recipients', width: 13, cell: (event, names) => names.chosen(event.realRecipients) },
]

const shownColumns = ({ table = {} }: TaskPdfOptions) =>
  listColumns.filter(({ key }) => key === undefined || table[key] !== false)

/**
 * Returns the table header. In lists without deadlines, the column for the deadline shows when the entry was created.
 */
export function listHead({ t }: Texts, options: TaskPdfOptions, type: string): Pick<ListPage, 'head' | 'widths'> {
  const columns = shownColumns(options)
  return {
    head: columns.map(({ key, label }) => t(key === 'deadline' && !hasDeadline(type) ? 'Created on' : label, 'tasks')),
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
  const row = shownColumns(options).map(({ cell }) => cell(event, words.names, options))
  const text = printedQuests(checklistIn(event), words, options).flatMap(
    ({ title, isHeadline, mark, answers }): object[] =>
      isHeadline
        ? [{ text: `${title}\n`, bold: true }]
        : [
            { text: `${mark} ${title}` },
            { text: `${['', ...answers].join(' · ').replaceAll('\n', ', ')}\n`, style: 'quiet' },
          ],
  )
  return text.length ? [row, wholeRow({ text, margin: [12, 0, 0, 4] }, options)] : [row]
}
