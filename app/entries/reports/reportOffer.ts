import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { rights } from '@/core/house/rights.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { AnyValues, FormEntry } from '@/ui/forms/formFields.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { Id } from '@api/common.ts'
import type { PrintedKind, PrintedPart } from './pdfKinds.ts'
import type { ReportRequest } from './report.ts'

export type ReportFormat = 'pdf' | 'xlsx' | 'csv'

/** How something is printed. */
export interface Print {
  kind: PrintedKind
  /** Whose usual options it begins with; the app's own hotel without it. */
  quorlID?: Id
  /** What stands at the head of each page in place of a hotel's name, where it tells of several. */
  place?: string
  /** Parts that this one hasn't. */
  lacks?: PrintedPart[]
}

interface FileRequest {
  path: string
  body?: object
  /** Of the file; the server names what it prints. */
  name?: string
}

type Scheduled<Chosen> = (chosen: Chosen, format: ReportFormat) => ReportRequest

/** A file that somebody can take away: what she chooses for it, and who makes it. */
export interface ReportOffer<Chosen extends object = AnyValues> {
  headline: string
  /** The first is the usual one. */
  formats: ReportFormat[]
  /** For what can be a PDF. */
  print?: Print
  chosen: Chosen
  fields(chosen: Chosen): FormEntry<Chosen>[]
  request(chosen: Chosen, format: ReportFormat): FileRequest
  /** How the same file comes by itself, for those who may have that. What is said of paper is added. */
  schedule?: Scheduled<Chosen>
  /** One file is often followed by the next. */
  staysOpen?: true
}

export const noPeriod: ChosenPeriod = { name: null, from: null, to: null }

/** Whoever chooses the days herself has to name both. */
export const needsDays = ({ name, from, to }: ChosenPeriod) =>
  name !== 'overall' && !(from && to) && lang.t('Please choose the first and the last day.', 'tasks')

/** A period as most files are asked for. */
export const daysOf = ({ name, from, to }: ChosenPeriod) => ({
  duration: name ?? 'custom',
  fromDate: getDateText(from, '', true),
  toDate: getDateText(to, '', true),
})

/** Whether somebody may have the files of a module come by themselves; in the running hotel, unless another is named. */
export const mayReport = (module: string, quorlID: Id = currentGlobals.value?.ID ?? '') =>
  rights.hasAccess(quorlID, module, 'report')

/** The same for a file that comes again and again: whoever has chosen no period is asked for one then. */
export const daysToCome = (period: ChosenPeriod) => ({ ...daysOf(period), duration: period.name })
