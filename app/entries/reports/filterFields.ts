import { people } from '@/core/people/people.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { assetTypes, roomLocations } from '@/core/org/trees.ts'
import { fixedDateText, getTimeStamp } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { AnyValues, FormField } from '@/ui/forms/formFields.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import { periodOrderError } from '@/ui/inputs/periodText.ts'
import type { Id } from '@api/common.ts'
import type {
  ReportFilterDefinition,
  ReportFilterDetail,
  ReportFiltersAnswer,
  ReportMeta,
} from '@api/entries/reports.ts'

type Filters = ReportFiltersAnswer['reportFilters']

const trees = { assetTypes, locations: roomLocations }
const anyPeriod: ChosenPeriod = { name: 'anyTime', from: null, to: null }
const periods = [
  'anyTime',
  'today',
  'thisWeek',
  'thisMonth',
  'thisYear',
  'next7Days',
  'next30Days',
  'yesterday',
  'lastWeek',
  'lastMonth',
  'lastYear',
  'custom',
]

/** Name of a filter's form field. */
const nameOf = (key: string) => `filter-${key}`

const emptyValue = ({ detail }: ReportFilterDefinition): unknown =>
  ({ choice: '', text: '', tree: [], user: [], group: [], date: anyPeriod })[detail.inputType]

function itemOf({ detail: { inputType, tree } }: ReportFilterDefinition, ID: Id): TagInputItem {
  if (inputType === 'user') return { type: 'user', ID, name: people.fromName(ID) }
  if (inputType === 'group') return { type: 'group', ID, name: people.getGroupName(ID) }
  // A deleted node still filters the report until it is removed here.
  const name = String(ID)
  return trees[tree!].getSearchInputValue(ID) ?? { type: 'category', ID, name, shortName: name }
}

/** Converts a stored filter to a form value. */
function valueOf(filter: ReportFilterDefinition, detail: ReportFilterDetail): unknown {
  const { value } = detail
  switch (filter.detail.inputType) {
    case 'date':
      return periodOf(detail)
    case 'choice':
    case 'text':
      return String(value ?? '')
    default:
      return value ? [itemOf(filter, value)] : []
  }
}

/** Converts a stored filter for dates. See `dateOperators`. */
function periodOf({ operator, value, valueTo }: ReportFilterDetail): ChosenPeriod {
  if (operator === 'timeDuration') return { name: String(value), from: null, to: null }
  const parseDate = (text: unknown) => getTimeStamp(String(text ?? '')) || null
  if (operator === 'to') return { name: 'custom', from: null, to: parseDate(value) }
  return { name: 'custom', from: parseDate(value), to: parseDate(valueTo) }
}

/** Converts a form value to the filter in a request. Undefined if it is not set. */
function detailOf(key: string, { detail }: ReportFilterDefinition, value: unknown): ReportFilterDetail | undefined {
  if (detail.inputType === 'date') return dateDetailOf(key, value as ChosenPeriod)
  const filterValue = Array.isArray(value) ? (value as TagInputItem[])[0]?.ID : String(value).trim()
  return filterValue ? { key, value: filterValue } : undefined
}

/** Like `detailOf()`, for dates. See `dateOperators`. */
function dateDetailOf(key: string, { name, from, to }: ChosenPeriod): ReportFilterDetail | undefined {
  if (!name || name === anyPeriod.name) return undefined
  if (name !== 'custom') return { key, operator: 'timeDuration', value: name }
  if (from && to) return { key, operator: 'custom', value: fixedDateText(from), valueTo: fixedDateText(to) }
  return { key, operator: from ? 'from' : 'to', value: fixedDateText(from ?? to) }
}

/** Initial form values of a report's filters, including those of the list from which the report was opened. */
export function filterValues(
  filters: Filters,
  { filters: listFilters = {}, reportFilterDetails = [] }: ReportMeta,
): AnyValues {
  const values: AnyValues = {}
  for (const [key, filter] of Object.entries(filters)) {
    const storedDetail = reportFilterDetails.find(detail => detail.key === key)
    const detail = storedDetail ?? { key, value: listFilters[key] as Id | undefined }
    values[nameOf(key)] = detail.value ? valueOf(filter, detail) : emptyValue(filter)
  }
  return values
}

export const filterDetails = (filters: Filters, values: AnyValues): ReportFilterDetail[] =>
  Object.entries(filters).flatMap(([key, filter]) => detailOf(key, filter, values[nameOf(key)]) ?? [])

function daysError({ name, from, to }: ChosenPeriod) {
  if (name !== 'custom') return undefined
  if (!from && !to) return lang.t('Please choose the first and last day.', 'tasks')
  return periodOrderError(from, to)
}

function fieldOf(key: string, { caption: label, detail }: ReportFilterDefinition, value: unknown): FormField {
  const common = { name: nameOf(key), label }
  const { inputType, options = [], none = lang.t('All', 'tasks'), tree } = detail
  switch (inputType) {
    case 'text':
      return { ...common, type: 'text', maxlength: 250 }
    case 'choice': {
      const allOptions = [{ value: '', label: none }, ...options]
      const isKnown = !value || options.some(option => option.value === value)
      // An option that no longer exists stays selected until the user chooses another one.
      if (!isKnown) allOptions.push({ value: String(value), label: String(value) })
      return { ...common, type: 'choice', options: allOptions }
    }
    case 'tree':
      return { ...common, type: 'tree', tree: trees[tree!] }
    case 'user':
      return { ...common, type: 'people', max: 1, groups: false, includeInactive: true, hideExternalUserHint: true }
    case 'group':
      return { ...common, type: 'people', max: 1, users: false, groupsWithoutUsers: true, hideExternalUserHint: true }
    case 'date':
      return { ...common, type: 'period', names: periods, check: daysError }
  }
}

/** Returns the form fields for the filters of a report. Empty fields don't filter. */
export const filterFields = (filters: Filters, values: AnyValues): FormField[] =>
  Object.entries(filters).map(([key, filter]) => fieldOf(key, filter, values[nameOf(key)]))

/** Loads the category trees that the filters refer to, since the form shows the names of their nodes. */
export function readTrees(filters: Filters) {
  const treeNames = Object.values(filters).flatMap(({ detail }) => detail.tree ?? [])
  return Promise.allSettled(treeNames.map(name => trees[name].ready?.()))
}
