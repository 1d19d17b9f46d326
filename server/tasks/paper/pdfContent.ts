/*
 * Builds the pdfmake content for printed tasks: the facts, the checklist and the history of a
 * single event, and a table for whole lists. Each builder gets the event together with Words,
 * which hold the translations and the names read beforehand, so nothing here asks the database.
 * Parts without content come back as an empty array, which lets a caller spread them into a page.
 * The tables share one layout and take their widths as shares.
 */
import type { Checklist, Quest, QuestResponse } from '../../../api/checklists.ts'
import type { ActionBoxValue, TaskEvent, TaskPdfOptions } from '../../../api/tasks.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import type { Texts } from '../../core/texts.ts'
import { plainText } from '../../entries/richText.ts'
import type { Names } from './names.ts'
import type { Section } from '../lists/sections.ts'

export interface Words {
  texts: Texts
  names: Names
}

/** Shares of the page's width: a column that suits its longest word could push the others off the paper. */
function widths(...shares: number[]) {
  // Shares need not add up to 100: 1 and 4 become 20% and 80%.
  const all = shares.reduce((sum, share) => sum + share, 0)
  return shares.map(share => `${(100 * share) / all}%`)
}

const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(', ')

/**
 * Repairs and guest requests have fixed titles, even if a tool's title is given; the general word
 * for tasks is the last resort.
 */
export function titleOf(type: string, { t }: Texts, ofTool?: string): string {
  if (type === 'REPAIR') return t('Repairs', 'repairs')
  if (type === 'GUEST') return t('Guest requests', 'header')
  return ofTool ?? t('Tasks', 'home')
}

/** Lines between the rows only, and room around the words. */
const layout = {
  paddingLeft: () => 3,
  paddingRight: () => 3,
  hLineWidth: (at: number) => (at ? 0.5 : 0),
  vLineWidth: () => 0,
  hLineColor: () => '#dfe3e8',
  paddingTop: () => 4,
  paddingBottom: () => 4,
}

/** What a tool's fields hold, as far as it is words, a number or a time. */
function valueText({ type, value }: ActionBoxValue, names: Names): string {
  // Values of other types give an empty text, which makes factsOf drop their line.
  if (type === 'time') return names.time(Number(value))
  if (type === 'text') return plainText(String(value))
  return type === 'string' || type === 'number' || type === 'select' ? String(value) : ''
}

export function factsOf(event: TaskEvent, { texts: { t }, names }: Words): Content {
  // Lines without a value are removed at the end, so an entry without a deadline shows no empty
  // "Deadline". A number 0 in a tool's field stays, because it has become the text "0" by then.
  const facts = [
    ['State', names.state(event.stateString)],
    ['Deadline', names.time(event.deadline)],
    ['Priority', names.priority(event.priority)],
    ['Location', joined(event.locName, event.locExtra)],
    ['Category', joined(event.catName, event.catExtra)],
    ...Object.values(event.boxes ?? [])
      .flatMap(({ values = [] }) => values)
      .map(value => [value.label ?? '', valueText(value, names)]),
    ['Creator', joined(names.person(event.createrID), names.time(event.createTime))],
    ['Recipients', names.chosen(event.realRecipients)],
  ].filter(([, value]) => value)
  // Labels are translated only here, those of a tool's own fields included.
  const body: TableCell[][] = facts.map(([label, value]) => [{ text: t(label!, 'tasks'), style: 'quiet' }, value!])
  return { table: { widths: widths(1, 4), body }, layout, margin: [0, 0, 0, 12] }
}

const stateMarks: Record<string, string> = { done: '☑', problem: '☒', skipped: '☐', process: '☐', unset: '☐' }

export function checklistOf(event: TaskEvent, words: Words, { checklistDetails }: TaskPdfOptions): Content[] {
  const { item } = event.attachements.find(({ role }) => role === 'checklist') ?? {}
  // An event without a checklist prints no heading either.
  if (!item) return []
  const { t } = words.texts
  // Grouped once by item, so that each row finds its answers directly. Both sides are made
  // numbers, since a Map would not match "7" with 7.
  const answers = Map.groupBy(event.clResponses ?? [], ({ questID }) => Number(questID))
  const rows = (item as Checklist).quests.map(quest =>
    questRow(quest, answers.get(Number(quest.ID)) ?? [], words, checklistDetails),
  )
  return [
    { text: t('Checklist', 'checklist'), style: 'heading' },
    { table: { widths: widths(1, 10, 10), body: rows }, layout },
  ]
}

function questRow(
  quest: Quest,
  answers: QuestResponse[],
  { texts: { t }, names }: Words,
  withDetails = true,
): TableCell[] {
  // meta can be an array, which carries no location, or be missing; both lead to an item without
  // places.
  const { location } = Array.isArray(quest.meta) ? {} : (quest.meta ?? {})
  const places = Array.isArray(location) ? location.map(({ name }) => name).join(', ') : ''
  const title = joined(plainText(quest.quest ?? ''), places, quest.asset?.name)
  // pdfmake still wants a cell for each column a span covers, hence the two empty ones.
  if (quest.questType === 'headline') return [{ text: title, bold: true, colSpan: 3 }, '', '']
  // An unset answer says nothing worth printing, so it gets no line. If none is left, the item
  // shows the empty box.
  const given = answers.filter(({ state }) => state !== 'unset')
  const details = given.map(answer => {
    const value = joined(
      t(`checklist_state_${answer.state}`, 'checklist'),
      answer.response ? String(answer.response) : '',
      answer.comment ?? '',
    )
    // With details each answer takes two lines: the state with value and comment, then who gave it
    // and when.
    return withDetails
      ? `${value}\n${joined(names.person(answer.activeUserID), names.time(answer.createTime ?? 0))}`
      : value
  })
  return [{ text: stateMarks[given[0]?.state ?? 'unset']! }, title, { text: details.join('\n'), style: 'quiet' }]
}

/**
 * Keeps the order in which the event holds its history. A result is put behind the state in the
 * same cell, without its formatting.
 */
export function historyOf({ history }: TaskEvent, { texts: { t }, names }: Words): Content[] {
  if (!history.length) return []
  const body = history.map(({ createTime, createrID, stateString, result }): TableCell[] => [
    { text: names.time(createTime), style: 'quiet' },
    names.person(createrID),
    joined(names.state(stateString ?? ''), result && plainText(result)),
  ])
  return [
    { text: t('History', 'tasks'), style: 'heading' },
    { table: { widths: widths(2, 2, 5), body }, layout },
  ]
}

type ListColumn = { key: keyof NonNullable<TaskPdfOptions['table']>; label: string; width: number } & {
  cell(event: TaskEvent): TableCell
}

/**
 * Prints sections one below the other in a single table, so that their columns line up.
 */
export function listTable(
  sections: Section[],
  { texts: { t }, names }: Words,
  { table = {}, description }: TaskPdfOptions,
): Content {
  const columns: ListColumn[] = [
    {
      key: 'title',
      label: 'Title',
      width: 22,
      cell: event => {
        // The description goes below the title in the same cell, and only if there are words left
        // once the formatting is gone.
        const words = description ? plainText(event.text) : ''
        return [{ text: event.title, bold: true }, ...(words ? [{ text: words, style: 'quiet' }] : [])]
      },
    },
    { key: 'location', label: 'Location', width: 12.5, cell: event => joined(event.locName, event.locExtra) },
    { key: 'type', label: 'Category', width: 14, cell: event => joined(event.catName, event.catExtra) },
    { key: 'deadline', label: 'Deadline', width: 13, cell: event => names.time(event.deadline) },
    { key: 'priority', label: 'Priority', width: 12, cell: event => names.priority(event.priority) },
  ]
  // A column is hidden only by an explicit false; one the options do not mention is shown. State
  // and recipients cannot be hidden.
  const shown = columns.filter(({ key }) => table[key] !== false)
  const labels = [...shown.map(({ label }) => label), 'State', 'Recipients']
  const rowOf = (event: TaskEvent): TableCell[] => [
    ...shown.map(({ cell }) => cell(event)),
    names.state(event.stateString),
    names.chosen(event.realRecipients),
  ]
  // The name "-" marks a section without a heading. Other headings span the whole table, so with 7
  // columns 6 empty cells must follow.
  const headingOf = (name: string): TableCell[][] =>
    name === '-'
      ? []
      : [[{ text: t(name, 'tasks'), style: 'heading', colSpan: labels.length }, ...labels.slice(1).map(() => '')]]
  const rows = sections.flatMap(({ name, events }) => [...headingOf(name), ...events.map(rowOf)])
  // The header row is repeated on each page. Widths are worked out from the shown columns: with
  // the title alone the shares 22, 13 and 13 become about 46%, 27% and 27%, so the table fills the
  // page whatever is hidden.
  return {
    table: {
      headerRows: 1,
      widths: widths(...shown.map(({ width }) => width), 13, 13),
      body: [labels.map(label => ({ text: t(label, 'tasks'), bold: true })), ...rows],
    },
    layout,
  }
}
