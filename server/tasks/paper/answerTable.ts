import type { StoredChecklist, StoredQuest } from '../../checklists/checklists.ts'
import type { ResponseRow } from '../../checklists/responses.ts'
import type { Names } from '../../core/names.ts'
import type { Cell } from '../../core/spreadsheet.ts'
import type { Texts } from '../../core/texts.ts'
import { optionsOf, type DayRow } from '../reading/rows.ts'
import { questTitle, responseValue } from './quests.ts'

interface Row {
  day: DayRow
  place: string
  /** The subheading above the item. */
  section: string
  title: string
  quest: StoredQuest
  answer?: ResponseRow
  names: Names
  texts: Texts
}

interface Column {
  label: (texts: Texts) => string
  width?: number
  cell: (row: Row) => Cell
}

const columns: Column[] = [
  {
    label: ({ t }) => t('Date', 'tasks'),
    width: 18,
    cell: ({ day, names }) => names.clock(day.deadline || day.createTime),
  },
  { label: ({ t }) => t('Title', 'tasks'), width: 30, cell: ({ day }) => day.title },
  { label: ({ t }) => t('Location', 'tasks'), cell: ({ place }) => place },
  { label: ({ t }) => t('Section', 'checklist'), width: 20, cell: ({ section }) => section },
  { label: ({ t }) => t('Item', 'checklist'), width: 50, cell: ({ title }) => title },
  {
    label: ({ t }) => t('State', 'tasks'),
    cell: ({ answer, texts }) => texts.t(`checklist_state_${answer?.state ?? 'unset'}`, 'checklist'),
  },
  {
    label: ({ t }) => t('Answer', 'checklist'),
    width: 20,
    cell: ({ quest, answer }) => responseValue(quest, answer?.response),
  },
  { label: ({ t }) => t('Unit', 'checklist'), width: 9, cell: ({ quest }) => quest.asset?.unit ?? '' },
  { label: ({ t }) => t('Note', 'checklist'), width: 40, cell: ({ answer }) => answer?.comment ?? '' },
  {
    // Only where each recipient answers does it matter whose answer it is.
    label: ({ t }) => t('Recipient', 'tasks'),
    width: 22,
    cell: ({ day, answer, names }) =>
      answer && optionsOf(day).finishType === 'all' ? names.person(answer.userID) : '',
  },
  {
    label: ({ t }) => t('Answered by', 'checklist'),
    width: 22,
    cell: ({ answer, names }) => (isGiven(answer) ? names.person(answer.activeUserID) : ''),
  },
  {
    label: ({ t }) => t('Answered on', 'checklist'),
    width: 18,
    cell: ({ answer, names }) => (isGiven(answer) ? names.clock(answer.createTime) : null),
  },
]

const isGiven = (answer?: ResponseRow): answer is ResponseRow => !!answer && answer.state !== 'unset'

export const answerHeads = (texts: Texts) => columns.map(({ label, width }) => ({ label: label(texts), width }))

/** The titles of items are markup: each is read once, however many days ask for it. */
export function answerTable(texts: Texts) {
  const titles = new Map<number, string>()
  const titleOf = (quest: StoredQuest) => {
    if (!titles.has(quest.ID)) titles.set(quest.ID, questTitle(quest))
    return titles.get(quest.ID)!
  }

  /** A row for each answer, and one for each item that has none. */
  return (
    { quests }: StoredChecklist,
    answers: ResponseRow[],
    common: Pick<Row, 'day' | 'place' | 'names'>,
  ): Cell[][] => {
    const given = Map.groupBy(answers, ({ questID }) => questID)
    let section = ''
    return quests.flatMap(quest => {
      const title = titleOf(quest)
      if (quest.questType === 'headline') {
        section = title
        return []
      }
      return (given.get(quest.ID) ?? [undefined]).map(answer =>
        columns.map(({ cell }) => cell({ ...common, section, title, quest, answer, texts })),
      )
    })
  }
}
