import type { Answer, Id } from '../common.ts'
import type { ItemRef } from '../entries/notifications.ts'
import type { AppointmentRow } from './calendar.ts'
import type { TaskEvent } from './tasks.ts'

/** POST sphinxSearch.json */
export interface SearchRequest {
  /** Absent while nothing was typed; then nothing is found. */
  q?: string
  /**
   * 1 handovers, 2 ideas, 3 news, 4 and 13 articles, 5 members, 9 tasks, 10 repairs, 11 appointments,
   * 12 guest requests, 14 or a tool's own number for the entries of a tool. Everything when absent.
   */
  type?: number | string
  quorlID?: Id
  sort?: 'relevance' | 'time'
  /** "DD.MM.YYYY" */
  periodStart?: string
  periodEnd?: string
  /** Whole list records of one type instead of hits. */
  listingObj?: boolean
  first?: Id
}

/** Of a task there is also how far it has come, of an appointment when it is. */
export interface SearchHit
  extends
    ItemRef,
    Partial<Pick<TaskEvent, 'deadline' | 'stateString' | 'repeat'>>,
    Partial<Pick<AppointmentRow, 'startTime' | 'endTime' | 'isAllDay'>> {
  itemType: string
  ID: Id
  headline: string
  /** Where the words stand, with `<b>` around them. */
  excerpt?: string
  /** One of the words isn't there: nothing has them all. */
  isGuess?: boolean
  userID?: Id
  quorlID?: Id
  /** When it was made; people have none. */
  timestamp?: number
  /** Of an article. */
  categoryID?: Id
  lang?: string
  langGroup?: Id
  curentVersion?: { title: string }
}

export interface SearchAnswer extends Answer {
  /** Lists read it along with `results`; all hits stand there. */
  texts: []
  results: SearchHit[]
  next?: Id
  showMore: boolean
}

/** With `listingObj` the results are the records of the list itself. */
export interface ListSearchAnswer extends Omit<SearchAnswer, 'results' | 'texts'> {
  results: object[]
}
