import type { Answer, Id } from '../common.ts'

export const repeatBases = ['daily', 'weekly', 'monthly', 'yearly'] as const
export type RepeatBasis = (typeof repeatBases)[number]

/** When a scheduled report is created, in the format of the requests. */
export interface ReportTime {
  timeZone: string
  isRepeat: 'Y' | 'N'
  /** Unit of the repetition. It is stored as selected, even if the report isn't repeated. */
  repeatBasis?: RepeatBasis | ''
  /** The report is created every `step` days, weeks, months or years. */
  step?: number
  /** "YYYY-MM-DD". Only for repeated reports. */
  reportStartDate?: string
  /**
   * When the report is created: "YYYY-MM-DD HH:mm:00" once, "0000-MM-DD HH:mm:00" yearly, otherwise "0000-00-00
   * HH:mm:00".
   */
  reportDateTime: string
  /**
   * Weekly: "1000100" for Monday and Friday. Monthly: a weekday, "1" for Monday, or nothing for a fixed day of the
   * month.
   */
  repeatDay?: string
  /** The day of the month, or which of its weekdays: "5" is the last one. */
  repeatDate?: string
}

/** Parameters of a scheduled report. They have the same fields as a request for the file. */
export interface ReportMeta {
  filters?: Record<string, unknown> & {
    /** Name of the period that each report covers, relative to its date; "custom" for two fixed dates. */
    duration?: string | null
    fromDate?: string | null
    toDate?: string | null
    reportColumns?: Id[]
  }
  reportFields?: string[]
  reportFilterDetails?: ReportFilterDetail[]
}

/**
 * How a date is filtered. A named period ("timeDuration") is relative to the date of the report, the others have fixed
 * dates.
 */
export const dateOperators = ['timeDuration', 'custom', 'from', 'to'] as const

/** A filter of a report, besides its period. */
export interface ReportFilterDetail {
  key: string
  /** Only for dates. */
  operator?: (typeof dateOperators)[number]
  /** An ID, a string, the name of a period, or a day as "DD.MM.YYYY". */
  value?: Id | null
  /** Last day, for the operator "custom". */
  valueTo?: string | null
}

/** A filter that a type of report supports. */
export interface ReportFilterDefinition {
  caption: string
  operators?: readonly string[]
  detail: {
    inputType: 'choice' | 'text' | 'tree' | 'user' | 'group' | 'date'
    options?: { value: string; label: string }[]
    /** Label of the option that doesn't filter. The default is "All". */
    none?: string
    tree?: 'assetTypes' | 'locations'
  }
}

/**
 * The columns that a type of report supports, in their order. `name` is the field of `ReportMeta`, or of its `filters`,
 * that contains the selected columns.
 */
export interface ReportColumns {
  name: 'reportFields' | 'reportColumns'
  options: { value: string | number; label: string }[]
}

/** POST report/reportFilters */
export interface ReportFiltersAnswer extends Answer {
  reportFilters: Record<string, ReportFilterDefinition>
  reportFiltersCount: number
  /** Missing if the columns are fixed. */
  columns?: ReportColumns
}

export type ReportOutput = 'email' | 'article' | 'analytics'

/** POST report/saveReportSchedule */
export interface ReportScheduleForm extends ReportTime {
  /** Missing for a new schedule. */
  reportSchedulerID?: Id
  /** `ReportSchedule.version` when the form was opened, so that the server can detect concurrent changes. */
  version?: string
  reportName: string
  reportType: string
  /** If empty, the schedule belongs to the current hotel, or stays in the one that it already has. */
  quorlID?: Id | ''
  outputAs: ReportOutput
  recipientEmails?: string[] | null
  /** ID of the article that the report is attached to. */
  outputObjectID?: Id
  meta?: ReportMeta
}

export interface ReportSchedule extends Omit<ReportScheduleForm, 'reportSchedulerID' | 'recipientEmails'> {
  ID: Id
  /** Changes whenever the schedule is edited. */
  version: string
  createrID: Id
  createTime: number
  /** Title of the article that the report is attached to, if the user may read it. */
  article?: string
  /** E-mail addresses, separated by ";". */
  recipientEmails: string
  reportStatus: 'active' | 'paused'
  /** Names of the hotels that the report covers. */
  hotels: string
  /** Whether the user may edit the schedule. Even its author may have lost the right. */
  mayEdit: boolean
  /** Why the server has paused the schedule. */
  pauseReason?: string
  /** When the next report is created, in Unix seconds. Missing if the schedule has ended or is paused. */
  nextTime?: number
}

export interface ReportScheduleAnswer extends Answer {
  reportSchedule: ReportSchedule
}

/** A report that was created, or that failed. */
export interface ReportRun {
  ID: Id
  schedulerID: Id
  reportName: string
  reportType: string
  /** "YYYY-MM-DD HH:mm:ss" in the time zone of the schedule. */
  reportDateTime: string
  /** The same time in Unix seconds, and its time zone. Missing in records that devices have cached for a long time. */
  time?: number
  timeZone?: string
  /** Names of the hotels that the report covers. */
  hotels: string
  /** Path of the file. Missing until it is created. */
  filePath?: string
  fileTitle?: string
  /** Why the report could not be created or delivered. */
  failure?: string
  /** Note for the reader, such as that hotels are missing. */
  remark?: string
}

/** Reports created for analytics, the latest first, and the titles of their schedules by ID. */
export interface ReportDocuments {
  scheduleQueue: ReportRun[]
  scheduleReports: Record<string, { reportName: string; fileTitle: string }>
}

/** Period that a type of report can cover: none, since it shows the current state; a limited one; or also all time. */
export type CoveredDays = 'none' | 'some' | 'any'

export interface ReportTypeInfo {
  caption: string
  moduleGroup: string
  /** Module whose right "report" gives access to this type of report. */
  accessedType: string
  covers: CoveredDays
}

/** POST report/reportTypesList */
export interface ReportTypesAnswer extends Answer {
  reportTypesList: Record<string, ReportTypeInfo>
}
