import type { Answer, Id } from '../common.ts'
import type { ItemRef } from '../entries/notifications.ts'
import type { AppointmentRow } from './calendar.ts'
import type { TaskEvent } from './tasks.ts'

/** POST sphinxSearch.json */
export interface SearchRequest {
  /** The search text. Without it, the result is empty. */
  q?: string
  /**
   * The type of entries to find: 1 handovers, 2 ideas, 3 news, 4 and 13 articles, 5 users, 9 tasks, 10 repairs, 11
   * appointments, 12 guest requests, 14 or a tool's own number for entries of a custom tool. The default is everything.
   */
  type?: number | string
  quorlID?: Id
  sort?: 'relevance' | 'time'
  /** "DD.MM.YYYY" */
  periodStart?: string
  periodEnd?: string
  /** Return complete list records of one type, see `ListSearchAnswer`. */
  listingObj?: boolean
  first?: Id
}

/** A search result. Tasks also have their status, appointments their time. */
export interface SearchHit
  extends
    ItemRef,
    Partial<Pick<TaskEvent, 'deadline' | 'stateString' | 'repeat'>>,
    Partial<Pick<AppointmentRow, 'startTime' | 'endTime' | 'isAllDay'>> {
  itemType: string
  ID: Id
  headline: string
  /** Text around the search terms, which are marked with `<b>`. */
  excerpt?: string
  /**
   * Set for all results if no entry contains the search terms as typed: these contain similar words, or all terms
   * except for one.
   */
  isGuess?: boolean
  userID?: Id
  quorlID?: Id
  /** When the entry was created. Missing for users. */
  timestamp?: number
  /** This and the following fields are only set for articles. */
  categoryID?: Id
  lang?: string
  langGroup?: Id
  curentVersion?: { title: string }
}

export interface SearchAnswer extends Answer {
  /** Always empty. Lists read it together with `results`. */
  texts: []
  results: SearchHit[]
  next?: Id
  showMore: boolean
}

/** Response if `listingObj` was set: the results are list records of the requested type. */
export interface ListSearchAnswer extends Omit<SearchAnswer, 'results' | 'texts'> {
  results: object[]
}
