import { sendsMails } from '@/core/org/quorlGlobals.ts'
import { range } from '@/core/text.ts'
import { everyText } from '@/entries/repeats/everyText.ts'
import { lang } from '@/i18n/lang.ts'
import type { FormEntry, FormField, FormSection } from '@/ui/forms/formFields.ts'
import { periodOrderError, periodText } from '@/ui/inputs/periodText.ts'
import { isEmailAddress } from '@api/account/emailAddress.ts'
import type { CoveredDays, RepeatBasis, ReportTypeInfo } from '@api/entries/reports.ts'
import AddressesField from './AddressesField.vue'
import ArticleField from './ArticleField.vue'
import { filterDetails, filterFields } from './filterFields.ts'
import type { ReportOptions, ScheduleValues } from './scheduleForm.ts'
import WeekdaysField from './WeekdaysField.vue'

type Field = FormField<ScheduleValues>

// List past periods first, since most reports cover one.
const periods = [
  'yesterday',
  'lastWeek',
  'lastMonth',
  'lastQuarter',
  'lastYear',
  'last7Days',
  'last30Days',
  'today',
  'thisWeek',
  'thisMonth',
  'thisQuarter',
  'thisYear',
]

function periodFields({ duration, fromDate, toDate }: ScheduleValues, covers: CoveredDays): (Field | false)[] {
  if (covers === 'none') return []
  const offeredPeriods = covers === 'any' ? [...periods, 'overall', 'custom'] : [...periods, 'custom']
  // Schedules may have other periods, such as the last 14 days. They keep them until the user selects another one.
  const isUnknown = duration && !offeredPeriods.includes(duration)
  const names = isUnknown ? [duration, ...offeredPeriods] : offeredPeriods
  const day = (name: 'fromDate' | 'toDate', label: string): Field => ({ name, type: 'date', label, required: true })
  return [
    {
      name: 'duration',
      type: 'choice',
      label: lang.t('Period', 'report'),
      required: lang.t('Please choose a period', 'report'),
      options: names.map(value => ({ value, label: periodText(value) })),
    },
    duration === 'custom' && day('fromDate', lang.t('From', 'calendar')),
    duration === 'custom' && {
      ...day('toDate', lang.t('To', 'calendar')),
      check: () => periodOrderError(fromDate, toDate),
    },
  ]
}

const dayChoices = () => range(1, 31).map(value => ({ value, label: String(value) }))

const dayFields: Record<RepeatBasis, (values: ScheduleValues) => (Field | false)[]> = {
  daily: () => [],
  weekly: () => [
    {
      name: 'weekdays',
      type: 'own',
      component: WeekdaysField,
      label: lang.t('Week days', 'report'),
      check: days => !(days as boolean[]).includes(true) && lang.t('Please choose a weekday', 'report'),
    },
  ],
  monthly: ({ monthMode }) => [
    {
      name: 'monthMode',
      type: 'radio',
      label: lang.t('Mode', 'report'),
      options: [
        { value: 'fixedDay', label: lang.t('Fixed day', 'report') },
        { value: 'weekDay', label: lang.t('Week day', 'report') },
      ],
    },
    monthMode === 'fixedDay' && {
      name: 'repeatDate',
      type: 'choice',
      label: lang.t('Day', 'report'),
      options: dayChoices(),
    },
    monthMode === 'weekDay' && {
      name: 'reportWeek',
      type: 'choice',
      label: lang.t('Week', 'report'),
      options: [
        lang.t('First', 'report'),
        lang.t('Second', 'report'),
        lang.t('Third', 'report'),
        lang.t('Fourth', 'report'),
        // The last such weekday, also in months with five of them.
        lang.t('Last', 'report'),
      ].map((label, at) => ({ value: at + 1, label })),
    },
    monthMode === 'weekDay' && {
      name: 'reportWeekDay',
      type: 'choice',
      label: lang.t('Week day', 'report'),
      options: range(1, 7).map(value => ({ value, label: lang.day(value % 7) ?? '' })),
    },
  ],
  yearly: () => [
    { name: 'reportDay', type: 'choice', label: lang.t('Day', 'report'), options: dayChoices() },
    {
      name: 'reportMonth',
      type: 'choice',
      label: lang.t('Month', 'report'),
      options: lang.monthList().map((label, at) => ({ value: at + 1, label })),
    },
  ],
}

const plannedDate = { type: 'date', isPlanned: true, required: true } as const

const maxSteps = 12
const stepText = (basis: RepeatBasis, step: number) => everyText(basis === 'yearly' ? 'annual' : basis, step)

/** Returns the date and time fields for the selected interval, such as the weekday for "weekly". */
function timeFields(values: ScheduleValues, isOver: boolean): (Field | false)[] {
  const { basis } = values
  return [
    {
      name: 'basis',
      type: 'radio',
      label: lang.t('Interval', 'report'),
      options: [
        { value: 'once', label: lang.t('Only once', 'report') },
        { value: 'daily', label: lang.t('Daily', 'report') },
        { value: 'weekly', label: lang.t('Weekly', 'report') },
        { value: 'monthly', label: lang.t('Monthly', 'report') },
        { value: 'yearly', label: lang.t('Yearly', 'report') },
      ],
    },
    ...(basis === 'once' ? [singleDateField(isOver)] : repeatFields(values, basis)),
    { name: 'time', type: 'time', label: lang.t('Time', 'report'), required: true },
  ]
}

const singleDateField = (isOver: boolean): Field => ({
  ...plannedDate,
  name: 'reportDate',
  label: lang.t('Date', 'report'),
  check: () => isOver && lang.t('Please choose a date in the future', 'errorHandler'),
})

const repeatFields = (values: ScheduleValues, basis: RepeatBasis): (Field | false)[] => [
  ...dayFields[basis](values),
  {
    name: 'step',
    type: 'choice',
    label: lang.t('Step', 'report'),
    options: range(1, Math.max(maxSteps, values.step)).map(value => ({ value, label: stepText(basis, value) })),
  },
  { ...plannedDate, name: 'reportStartDate', label: lang.t('Start date', 'report') },
]

/** Returns the fields for where the report is sent or stored. */
function outputFields({ outputAs }: ScheduleValues): (Field | false)[] {
  const options = [
    { value: 'article', label: lang.t('Article', 'report') },
    { value: 'analytics', label: lang.t('Analytics - reports section', 'report') },
  ]
  // Offer emails also if they were selected before the mail server was removed.
  const offersEmail = sendsMails() || outputAs === 'email'
  if (offersEmail) options.unshift({ value: 'email', label: lang.t('Email attachment', 'report') })
  return [
    { name: 'outputAs', type: 'radio', label: lang.t('Report output', 'report'), options },
    outputAs === 'email' && addressesField(),
    outputAs === 'article' && articleField(),
  ]
}

const addressesField = (): Field => ({
  name: 'recipients',
  type: 'own',
  component: AddressesField,
  label: lang.t('Email address', 'report'),
  required: lang.t('Please enter an e-mail address', 'report'),
  check(addresses) {
    const areValid = (addresses as string[]).every(isEmailAddress)
    return !areValid && lang.t('Please enter a valid e-mail address', 'errorHandler')
  },
})

function articleField(): Field {
  const notAllowed = lang.t('You may not change this article.', 'report')
  return {
    name: 'article',
    type: 'own',
    component: ArticleField,
    label: lang.t('Article', 'report'),
    required: lang.t('Please choose an article', 'report'),
    reasons: { 'You may not change this article.': notAllowed, 'Read accesss denied': notAllowed },
  }
}

/** Returns the field to choose between PDF and table, if the report exists as both. */
function formatField({ reportType }: ScheduleValues, types: Record<string, ReportTypeInfo>): Field | false {
  const area = reportType.replace(/(PDF|Export)$/, '')
  const pdfType = `${area}PDF`
  const tableType = `${area}Export`
  // The user can choose between PDF and table only if both contain the same data. Equal names aren't enough: a single
  // task as PDF differs from the table of its checklist.
  const haveSameData = pdfType in types && types[pdfType]?.caption === types[tableType]?.caption
  if (!haveSameData) return false
  return {
    name: 'reportType',
    type: 'radio',
    label: lang.t('Format', 'pdf'),
    options: [
      { value: pdfType, label: lang.t('PDF', 'tasks') },
      { value: tableType, label: lang.t('Table', 'report') },
    ],
  }
}

function columnsSection(
  { columns: selectedColumns }: ScheduleValues,
  { columns }: ReportOptions,
): FormSection<ScheduleValues> | false {
  if (!columns) return false
  const { options } = columns
  return {
    section: lang.t('Columns', 'tasks'),
    summary: lang.t('%count of %total', 'report', { '%count': selectedColumns.length, '%total': options.length }),
    fields: [
      {
        name: 'columns',
        type: 'choices',
        label: lang.t('What the table shows', 'ideas'),
        required: lang.t('Please choose at least one column', 'asset'),
        options,
      },
    ],
  }
}

function filtersSection(values: ScheduleValues, { reportFilters }: ReportOptions): FormSection<ScheduleValues> | false {
  const fields = filterFields(reportFilters, values)
  if (!fields.length) return false
  const activeCount = filterDetails(reportFilters, values).length
  return {
    section: lang.t('Filters', 'report'),
    summary: String(activeCount || lang.t('None', 'report')),
    // The names of these fields depend on the type of the report, so TypeScript can't know them.
    fields: fields as FormField<ScheduleValues>[],
  }
}

interface ScheduleContext {
  types: Record<string, ReportTypeInfo>
  offered: ReportOptions
  /** Whether the current settings would never produce a report. */
  isOver: boolean
}

export const scheduleFields = (
  values: ScheduleValues,
  { types, offered, isOver }: ScheduleContext,
): FormEntry<ScheduleValues>[] => [
  {
    name: 'reportName',
    type: 'text',
    maxlength: 500,
    label: lang.t('Name', 'report'),
    required: lang.t('Please enter a name', 'statistic'),
  },
  ...periodFields(values, types[values.reportType]?.covers ?? 'some'),
  ...timeFields(values, isOver),
  ...outputFields(values),
  formatField(values, types),
  columnsSection(values, offered),
  filtersSection(values, offered),
]
