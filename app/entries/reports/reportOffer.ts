import { getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { AnyValues, FormEntry } from '@/ui/inputs/formFields.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { Id } from '@api/common.ts'
import type { PrintedKind, PrintedPart } from './pdfKinds.ts'

export type ReportFormat = 'pdf' | 'xlsx' | 'csv'

/** How something is printed. */
export interface Print {
  kind: PrintedKind
  /** Whose usual options it begins with; the app's own hotel without it. */
  quorlID?: Id
  /** Parts that this one hasn't. */
  lacks?: PrintedPart[]
}

interface ReportRequest {
  path: string
  body?: object
  /** Of the file; the server names what it prints. */
  name?: string
}

/** A file that somebody can take away: what she chooses for it, and who makes it. */
export interface ReportOffer<Chosen extends object = AnyValues> {
  headline: string
  /** The first is the usual one. */
  formats: ReportFormat[]
  /** For what can be a PDF. */
  print?: Print
  chosen: Chosen
  fields(chosen: Chosen): FormEntry<Chosen>[]
  request(chosen: Chosen, format: ReportFormat): ReportRequest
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
