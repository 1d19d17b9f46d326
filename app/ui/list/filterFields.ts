import { fixedDateText, getDateFromText, getDateText, getTimeStamp, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { entryType } from '@/core/org/entryTypes.ts'
import { lazyComponent } from '@/core/pages/lazy.ts'
import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { today } from '@/core/timeZones/today.ts'
import type { CategoryTree } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormField } from '../forms/formFields.ts'

// Load this input together with the filter sheet, which renders it.
const TimespanInput = lazyComponent(() => import('./TimespanInput.vue'))

/** The filters of a list as URL parameters. The address and the request use the same ones. */
export type FilterParams = Record<string, string>

/** How the filter sheet shows a filter: a form field, its value, and what a new value changes. */
interface FilterInput<Value = unknown> {
  field: FormField
  value: Value
  /** Returns the new parameters, including those of other filters that depend on this one. */
  write(value: Value): FilterParams
}

/**
 * One filter of a list, declared once. From this follow its parameters in the address and in the request, its input in
 * the filter sheet, its part of the summary, and how it is saved.
 */
export interface FilterField {
  /** The URL parameters of the filter, with their default values. */
  params: FilterParams
  /**
   * Returns the input for the filter sheet, or undefined if the value is selected elsewhere on the page, or if there is
   * nothing to select.
   */
  input?(texts: FilterParams): FilterInput | undefined
  /** Describes the active filter in a few words. Returns undefined if it doesn't filter anything. */
  summary?(texts: FilterParams): string | undefined
  /** Whether a parameter in the address is valid. An invalid one is ignored. `name` is that of the parameter. */
  isReadable?(text: string, name: string): boolean
  /**
   * Whether this filter is separate from the others, such as a search term: it is neither saved nor reset with them.
   */
  isSeparate?: true
  /** Whether all other filters are ignored while this one has a value. */
  isExclusive?: true
  /** Formats a day for a parameter of this filter. In saved filters, such days are relative to today. */
  writeDay?(day: Date): string
}

/** Returns the other URL parameters that change together with a filter. */
type DependentParams<Value> = (value: Value, texts: FilterParams) => FilterParams

interface FieldNames {
  /** Name of the parameter in the address and in the request. */
  name: string
  label: string
}

interface ChoiceSettings extends FieldNames {
  options: FieldOption<string>[] | ((texts: FilterParams) => FieldOption<string>[])
  otherwise?: string
  /** Uses a drop-down list even if there are only a few options. */
  folded?: boolean
  /** Whether the summary contains the selected option. By default, only if it isn't the default one. */
  inSummary?: 'always' | 'never'
  also?: DependentParams<string>
}

const maxRadioOptions = 8

/** A filter that selects one option. Up to eight options are all visible. */
export function selectFilterField({
  name,
  label,
  options,
  otherwise = '',
  folded,
  inSummary,
  also,
}: ChoiceSettings): FilterField {
  const optionsFor = (texts: FilterParams) => (typeof options === 'function' ? options(texts) : options)
  return {
    params: { [name]: otherwise },
    input(texts) {
      const availableOptions = optionsFor(texts)
      if (availableOptions.length < 2) return undefined
      const isDropDown = folded || availableOptions.length > maxRadioOptions
      return {
        field: { name, type: isDropDown ? 'choice' : 'radio', label, options: availableOptions },
        value: texts[name],
        write: (value: string) => ({ [name]: value, ...also?.(value, texts) }),
      }
    },
    summary(texts) {
      const isDefault = texts[name] === otherwise
      if (inSummary === 'never' || (isDefault && inSummary !== 'always')) return undefined
      return optionsFor(texts).find(option => option.value === texts[name])?.label
    },
  }
}

/** A field for the sort order of a list. It filters nothing, so it isn't part of the summary. */
export const orderFilterField = (settings: Omit<ChoiceSettings, 'name' | 'told'>) =>
  selectFilterField({ ...settings, name: 'sort', inSummary: 'never' })

/** Clears all selected tree nodes, since each hotel has its own trees. */
export function withoutNodes(texts: FilterParams): FilterParams {
  const isNode = (name: string) => /ID$/i.test(name) && !/(user|group|quorl)ID$/i.test(name)
  const nodeNames = Object.keys(texts).filter(isNode)
  return Object.fromEntries(nodeNames.map(name => [name, '']))
}

/** A filter by one of the hotels that have enabled the product. Hidden if the user has only one hotel. */
export function quorlFilterField(product?: string): FilterField {
  const offeredQuorls = membership.getSortedQuorls().filter(({ ID }) => !product || membership.hasProduct(product, ID))
  const quorlOptions = offeredQuorls.map(({ ID, name }) => ({ value: String(ID), label: name }))
  const allOption = { value: '', label: lang.t('All', 'tasks') }
  return {
    ...selectFilterField({
      name: 'quorlID',
      label: lang.t('Quorl', 'home'),
      options: quorlOptions.length > 1 ? [allOption, ...quorlOptions] : [],
      // Each hotel has its own groups.
      also: (_, texts) => ({ ...withoutNodes(texts), groupID: '' }),
    }),
    isReadable: text => quorlOptions.some(({ value }) => value === text),
  }
}

/** A yes/no filter, which is "1" or "0" in the address. */
export const flagFilterField = ({
  name,
  label,
  otherwise = false,
}: FieldNames & { otherwise?: boolean }): FilterField => ({
  params: { [name]: otherwise ? '1' : '0' },
  input: texts => ({
    field: { name, type: 'flag', label },
    value: texts[name] === '1',
    write: (value: boolean) => ({ [name]: value ? '1' : '0' }),
  }),
  summary: texts => (texts[name] === '1' && !otherwise ? label : undefined),
})

export const textFilterField = ({ name, label }: FieldNames): FilterField => ({
  params: { [name]: '' },
  input: texts => ({
    field: { name, type: 'text', label },
    value: texts[name],
    write: (value: string | number | null) => ({ [name]: String(value ?? '') }),
  }),
  summary: texts => texts[name] && `${label} ${texts[name]}`,
})

/** The search within a list. It ignores all other filters. */
export const searchFilterField = (): FilterField => ({
  ...textFilterField({ name: 'search', label: lang.t('Search', 'tasks') }),
  summary: texts => texts.search && `${lang.t('Search', 'tasks')} "${texts.search}"`,
  isExclusive: true,
})

interface PeriodSettings {
  label?: string
  /** Default period: its first and last day, in days from today. */
  from?: number
  to?: number
  /** Whether the server expects "@" followed by Unix seconds, instead of "DD.MM.YYYY". */
  inSeconds?: boolean
}

/** A filter by a period from one day to another. Either day may be missing. */
export function periodFilterField({
  label = lang.t('Timespan:', 'tasks'),
  from,
  to,
  inSeconds,
}: PeriodSettings = {}): FilterField {
  const writeDay = (day: Date) => (inSeconds ? `@${toSeconds(day)}` : fixedDateText(day))
  const writeTime = (time?: number | null) => (time ? writeDay(toDate(time)!) : '')
  const readTime = (text?: string) => getTimeStamp(text) || null
  const writeRelativeDay = (daysFromToday?: number) =>
    daysFromToday === undefined ? '' : writeDay(dayToDate(today() + daysFromToday))
  const defaultDays = { periodStart: writeRelativeDay(from), periodEnd: writeRelativeDay(to) }
  return {
    params: defaultDays,
    writeDay,
    isReadable: text => !text || Boolean(getDateFromText(text)),
    input: ({ periodStart, periodEnd }) => ({
      field: { name: 'period', type: 'own', label, component: TimespanInput },
      value: [readTime(periodStart), readTime(periodEnd)],
      write: ([start, end]: (number | null)[]) => ({ periodStart: writeTime(start), periodEnd: writeTime(end) }),
    }),
    summary({ periodStart, periodEnd }) {
      const isDefault = periodStart === defaultDays.periodStart && periodEnd === defaultDays.periodEnd
      if (isDefault) return undefined
      if (!periodStart && !periodEnd) return lang.t('All days', 'tasks')
      // A missing day leaves "– 31.12.2026", for example.
      return `${getDateText(readTime(periodStart))} – ${getDateText(readTime(periodEnd))}`.trim()
    },
  }
}

interface PersonSettings {
  label: string
  /** The parameters for a user and for a group. */
  names?: [person: string, group: string]
  /** Type of the listed entries. Users who have no access to this type aren't offered. */
  type: string
  also?: DependentParams<TagInputItem | undefined>
}

/** A filter by a user or a group. A group that has been deleted is ignored: otherwise the list would be empty. */
export function personFilterField({ label, names = ['userID', 'groupID'], type, also }: PersonSettings): FilterField {
  const [userParam, groupParam] = names
  function selectedItems(texts: FilterParams): TagInputItem[] {
    const user = texts[userParam] && quorls.getUser(texts[userParam])
    if (user) return [{ type: 'user', ID: user.ID, name: user.name }]
    const group = texts[groupParam] && quorls.getGroup(texts[groupParam])
    return group ? [{ type: 'group', ID: group.ID, name: group.name }] : []
  }
  return {
    params: { [userParam]: '', [groupParam]: '' },
    isReadable(ID, name) {
      // Keep an unknown user. Without one, lists such as "By a colleague" would show the user's own entries.
      if (name === userParam) return true
      // Until the directory is loaded, every ID counts as valid.
      return !ID || !quorls.get() || Boolean(quorls.getGroup(ID))
    },
    input: texts => ({
      field: {
        name: userParam,
        type: 'people',
        label,
        max: 1,
        includeInactive: true,
        groupsWithoutUsers: true,
        exclusionStates: [entryType(type)?.exclusion ?? []].flat(),
        hideExternalUserHint: true,
      },
      value: selectedItems(texts),
      write: ([item]: TagInputItem[]) => ({
        [userParam]: item?.type === 'user' ? String(item.ID) : '',
        [groupParam]: item?.type === 'group' ? String(item.ID) : '',
        ...also?.(item, texts),
      }),
    }),
    summary(texts) {
      const userID = texts[userParam]
      if (userID) return people.isRemoved(userID) ? lang.t('Removed user', 'user') : people.fromName(userID)
      const group = texts[groupParam] && people.getGroup(texts[groupParam])
      return group && [group.name, quorls.nameIfSeveral(group.quorlID)].filter(Boolean).join(' · ')
    },
  }
}

/** A filter by a tree node, such as a location, with everything below it. A node that has been deleted is ignored. */
export function treeFilterField({ name, label, tree }: FieldNames & { tree: CategoryTree }): FilterField {
  return {
    params: { [name]: '' },
    // Until the tree is loaded, every ID counts as valid.
    isReadable: ID => !ID || !tree.isKnown() || Boolean(tree.find(ID)),
    input(texts) {
      const selectedItem = texts[name] ? tree.getSearchInputValue(texts[name]) : undefined
      return {
        field: { name, type: 'tree', label, tree, quorlID: texts.quorlID },
        value: selectedItem ? [selectedItem] : [],
        write: ([item]: TagInputItem[]) => ({ [name]: String(item?.ID ?? '') }),
      }
    },
    summary: texts => texts[name] && tree.find(texts[name])?.name,
  }
}

interface LinkFilterSettings extends Pick<FilterField, 'isReadable'> {
  /** The parameters of the filter. They are empty if nothing is selected. */
  names: string[]
  label(texts: FilterParams): string
  /** Returns the text for this filter in the summary of all filters. */
  summary(texts: FilterParams): string
}

/**
 * A filter that can only be set by a link, such as that of a chart. While it is active, the filter sheet shows it so
 * that the user can remove it.
 */
export function linkFilterField({ names, label, summary, isReadable }: LinkFilterSettings): FilterField {
  const emptyParams = Object.fromEntries(names.map(name => [name, '']))
  const isActive = (texts: FilterParams) => names.some(name => texts[name])
  return {
    params: emptyParams,
    isReadable,
    input(texts) {
      if (!isActive(texts)) return undefined
      const field: FormField = { name: names[0]!, type: 'flag', label: label(texts) }
      // Unchecking it clears the filter.
      return { field, value: true, write: () => emptyParams }
    },
    summary: texts => (isActive(texts) ? summary(texts) : undefined),
  }
}
