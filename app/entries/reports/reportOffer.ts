import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { rights } from '@/core/org/rights.ts'
import { fixedDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { AnyValues, FormEntry } from '@/ui/forms/formFields.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { Id } from '@api/common.ts'
import type { PrintedKind, PrintedPart } from './pdfKinds.ts'
import type { ReportRequest } from './report.ts'

export type ReportFormat = 'pdf' | 'xlsx' | 'csv'

/** The content of a PDF, with its default options. */
export interface Print {
  kind: PrintedKind
  /** The hotel whose PDF settings are used as defaults. By default, the current hotel. */
  quorlID?: Id
  /** Text in the page header instead of the hotel's name, if the content is about several hotels. */
  pageHeaderText?: string
  /** Parts that this content doesn't have, so that no options are offered for them. */
  missingParts?: PrintedPart[]
}

interface FileRequest {
  path: string
  body?: object
  /** Name of the file. PDFs are named by the server. */
  name?: string
}

type Scheduled<Chosen> = (chosen: Chosen, format: ReportFormat) => ReportRequest

/** Describes a file to download: its options, and the request that creates it. */
export interface ReportOffer<Chosen extends object = AnyValues> {
  headline: string
  /** File formats that the user can select. The first one is the default. */
  formats: ReportFormat[]
  /** Set if the file can be a PDF. */
  print?: Print
  chosen: Chosen
  fields(chosen: Chosen): FormEntry<Chosen>[]
  request(chosen: Chosen, format: ReportFormat): FileRequest
  /**
   * Returns the settings for creating the same file by schedule. Missing if the user may not do that. PDF options are
   * added to them.
   */
  schedule?: Scheduled<Chosen>
  /** Keeps the dialog open after the download, for further files. */
  staysOpen?: true
}

export const noPeriod: ChosenPeriod = { name: null, from: null, to: null }

/** Returns an error text if the first or the last day of a custom period is missing. */
export const needsDays = ({ name, from, to }: ChosenPeriod) =>
  name !== 'overall' && !(from && to) && lang.t('Please choose the first and last day.', 'tasks')

/** Converts a period to the parameters that most requests expect. */
export const daysOf = ({ name, from, to }: ChosenPeriod) => ({
  duration: name ?? 'custom',
  fromDate: fixedDateText(from),
  toDate: fixedDateText(to),
})

/** Whether the user may schedule reports of a module. Default: in the current hotel. */
export const canScheduleReports = (module: string, quorlID: Id = currentGlobals.value?.ID ?? '') =>
  rights.hasAccess(quorlID, module, 'report')

/** Like `daysOf()`, for scheduled reports. If no period is selected, the schedule form asks for it. */
export const scheduledDaysOf = (period: ChosenPeriod) => ({ ...daysOf(period), duration: period.name })
