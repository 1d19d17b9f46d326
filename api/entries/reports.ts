import type { Answer, Id } from '../common.ts'

export const repeatBases = ['daily', 'weekly', 'monthly', 'yearly'] as const
export type RepeatBasis = (typeof repeatBases)[number]

/** When a report is made, as it travels. */
export interface ReportTime {
  timeZone: string
  isRepeat: 'Y' | 'N'
  /** Kept as chosen, also where nothing repeats. */
  repeatBasis?: RepeatBasis | ''
  /** Every n-th day, week, month or year. */
  step?: number
  /** "YYYY-MM-DD", where it repeats. */
  reportStartDate?: string
  /** "YYYY-MM-DD HH:mm:00" once, "0000-MM-DD HH:mm:00" yearly, else "0000-00-00 HH:mm:00". */
  reportDateTime: string
  /** Weekly "1000100" for Monday and Friday; in a month the weekday, Monday being "1", or nothing for a fixed day. */
  repeatDay?: string
  /** The day of the month, or which of its weekdays: "5" is the last. */
  repeatDate?: string
}

/** What a report is about: all that a request for the same file holds. */
export interface ReportMeta {
  filters?: Record<string, unknown> & {
    /** The name of the period that each report covers, counted from its day; "custom" has two days of its own. */
    duration?: string | null
    fromDate?: string | null
    toDate?: string | null
    reportColumns?: Id[]
  }
  reportFields?: string[]
  reportFilterDetails?: ReportFilterDetail[]
}

/** How a date can be narrowed: a period by its name moves with the days, all others are days that stay. */
export const dateOperators = ['timeDuration', 'custom', 'from', 'to'] as const

/** What a report is narrowed by, besides its days. */
export interface ReportFilterDetail {
  key: string
  /** Only of a date. */
  operator?: (typeof dateOperators)[number]
  /** An id, a word, the name of a period, or a day as "DD.MM.YYYY". */
  value?: Id | null
  /** The last day of "custom". */
  valueTo?: string | null
}

/** A filter that a type of report offers. */
export interface ReportFilterDefinition {
  caption: string
  operators?: readonly string[]
  detail: {
    inputType: 'choice' | 'text' | 'tree' | 'user' | 'group' | 'date'
    options?: { value: string; label: string }[]
    /** What it is called to choose none of them: "All" without it. */
    none?: string
    tree?: 'assetTypes' | 'locations'
  }
}

/** The columns that a type of report can have, in their order, and the list of `meta` or its `filters` that names them. */
export interface ReportColumns {
  name: 'reportFields' | 'reportColumns'
  options: { value: string | number; label: string }[]
}

/** POST report/reportFilters */
export interface ReportFiltersAnswer extends Answer {
  reportFilters: Record<string, ReportFilterDefinition>
  reportFiltersCount: number
  /** None where one can't choose. */
  columns?: ReportColumns
}

export type ReportOutput = 'email' | 'article' | 'analytics'

/** POST report/saveReportSchedule */
export interface ReportScheduleForm extends ReportTime {
  /** Only for one that there is already. */
  reportSchedulerID?: Id
  /** What it was when somebody began to change it: two people don't undo each other's changes. */
  version?: string
  reportName: string
  reportType: string
  /** Empty for the running hotel, or the one that it has already. */
  quorlID?: Id | ''
  outputAs: ReportOutput
  recipientEmails?: string[] | null
  /** The article that gets it. */
  outputObjectID?: Id
  meta?: ReportMeta
}

export interface ReportSchedule extends Omit<ReportScheduleForm, 'reportSchedulerID' | 'recipientEmails'> {
  ID: Id
  /** Another one after each change. */
  version: string
  createrID: Id
  createTime: number
  /** The title of the article that gets it, for whoever may read that. */
  article?: string
  /** With ";" between them. */
  recipientEmails: string
  reportStatus: 'active' | 'paused'
  /** Of which hotels it tells. */
  hotels: string
  /** Whoever made it may have lost the right to do so. */
  mayEdit: boolean
  /** Why the hotel itself has paused it. */
  pauseReason?: string
  /** Unix seconds; none when it is over or paused. */
  nextTime?: number
}

export interface ReportScheduleAnswer extends Answer {
  reportSchedule: ReportSchedule
}

/** A report that was made, or couldn't be. */
export interface ReportRun {
  ID: Id
  schedulerID: Id
  reportName: string
  reportType: string
  /** "YYYY-MM-DD HH:mm:ss", by the clocks of its schedule. */
  reportDateTime: string
  /** The same in Unix seconds, and whose clocks these are. What a phone has kept for long lacks them. */
  time?: number
  timeZone?: string
  /** What those of which it tells are called. */
  hotels: string
  /** Where its file lies; none before it is made. */
  filePath?: string
  fileTitle?: string
  /** Why there is none, or why it didn't arrive. */
  failure?: string
  /** What its reader should know about it: that hotels are left out. */
  remark?: string
}

/** What was made for analytics, the latest first, and the names of what made it by its numbers. */
export interface ReportDocuments {
  scheduleQueue: ReportRun[]
  scheduleReports: Record<string, { reportName: string; fileTitle: string }>
}

/** Which days a report can cover: it tells how things stand ("none"), needs some, or may tell of all time as well. */
export type CoveredDays = 'none' | 'some' | 'any'

export interface ReportTypeInfo {
  caption: string
  moduleGroup: string
  /** The module whose right "report" opens it. */
  accessedType: string
  covers: CoveredDays
}

/** POST report/reportTypesList */
export interface ReportTypesAnswer extends Answer {
  reportTypesList: Record<string, ReportTypeInfo>
}
