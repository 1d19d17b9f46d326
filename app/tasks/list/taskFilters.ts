import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { roomLocations, type CategoryTree } from '@/core/org/trees.ts'
import { hasValue } from '@/core/text.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import {
  flagFilterField,
  selectFilterField,
  linkFilterField,
  treeFilterField,
  orderFilterField,
  personFilterField,
  withoutNodes,
  type FilterField,
  type FilterParams,
} from '@/ui/list/filterFields.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import { isSet } from '@api/org/inheritance.ts'
import { recipientStateOrder } from '@api/tasks/taskStates.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { parkingStates } from '../parkingStates.ts'
import { stateText } from '../taskState.ts'

/**
 * Returns the filter by the user's role in an entry. The option "All" also resets the filters that would hide some
 * entries.
 */
export function roleFilter(otherwise?: 'my'): FilterField {
  const field = selectFilterField({
    name: 'filter',
    label: lang.t('Which ones', 'tasks'),
    options: [
      { value: 'my', label: lang.t('Mine', 'tasks') },
      { value: 'byMe', label: lang.t('By me', 'tasks') },
      { value: 'forMe', label: lang.t('For me', 'tasks') },
      { value: 'observed', label: lang.t('Observed', 'tasks') },
      ...(membership.isExternalUserInAllQuorls() ? [] : [{ value: 'all', label: lang.t('All', 'tasks') }]),
    ],
    otherwise: otherwise ?? (membership.isExternalUserInAllQuorls() ? 'my' : 'all'),
    inSummary: 'always',
    also(value, texts): FilterParams {
      if (value !== 'all') return {}
      return { ...withoutNodes(texts), state: '', type: '', parkingState: 'normal' }
    },
  })
  // If the list shows the entries of one colleague, the summary contains their name. That is enough.
  return { ...field, summary: texts => (texts.userID && texts.filter === 'my' ? undefined : field.summary!(texts)) }
}

/** Whether this category, or one below it, has a dispatcher. */
const hasDispatcher = (node: CategoryTreeNode): boolean =>
  isSet(node.dispatcher) || Boolean(node.children?.some(hasDispatcher))

const stateOption = (value: string) => ({ value, label: stateText(value) })

/** Filter by status. "Not done" and "All states" differ in whether completed entries are listed. */
export function statusFilter(trees: CategoryTree[] = []): FilterField {
  return {
    params: { state: '', showDone: '0' },
    input: ({ state, showDone }) => ({
      field: {
        name: 'state',
        type: 'choice',
        label: lang.t('Filter status', 'repairs'),
        options: statusOptions(trees, state),
      },
      value: state || (showDone === '1' ? 'all' : ''),
      write(value: string): FilterParams {
        if (!value) return { state: '', showDone: '0' }
        if (value === 'all') return { state: '', showDone: '1' }
        return { state: value }
      },
    }),
    summary({ state, showDone }) {
      if (state) return stateText(state)
      return showDone === '1' ? '' : lang.t('Not done', 'tasks')
    },
  }
}

function statusOptions(trees: CategoryTree[], selectedState?: string): FieldOption[] {
  const options = [
    { value: '', label: lang.t('Not done', 'tasks') },
    { value: 'all', label: lang.t('All states', 'tasks') },
  ]
  const isDispatched = trees.some(tree => tree.getAll().some(hasDispatcher))
  if (isDispatched) options.push(stateOption('inDispatch'))
  options.push(...recipientStateOrder.map(stateOption))
  // "Overdue" is offered only if it is selected already, by a link from the dashboard.
  if (selectedState === 'expired') options.push(stateOption('expired'))
  return options
}

export const sortFilter = (otherwise: string) =>
  orderFilterField({
    label: lang.t('Sort', 'tmTool'),
    options: ['createTime', 'createTimeDesc', 'priority', 'location', 'newestState'].map(value => ({
      value,
      label: lang.t(`sort_${value}`, 'repairs'),
    })),
    otherwise,
    folded: true,
  })

/** Filter by type, for the list of tasks. Other lists have entries of a single type. */
export const taskTypeFilter = () =>
  selectFilterField({
    name: 'type',
    label: lang.t('Filter task type', 'tasks'),
    options: [
      { value: '', label: lang.t('All types', 'tasks') },
      ...['WALK', 'INSPECTION', 'TODO', 'TASK_TODO'].map(value => ({
        value,
        label: lang.t(`taskType_${value}`, 'tasks'),
      })),
    ],
    folded: true,
  })

/** Filter by whether repairs are parked, which means on hold, and for what reason. */
export const parkingFilter = () =>
  selectFilterField({
    name: 'parkingState',
    label: lang.t('Filter parking state', 'tasks'),
    options: [
      { value: 'notParked', label: lang.t('Not parked', 'tasks') },
      { value: 'parkingOnly', label: lang.t('All parked', 'tasks') },
      { value: 'normal', label: lang.t('Parked & not parked', 'tasks') },
      ...parkingStates(currentGlobals.value?.ID ?? '').map(({ type, label }) => ({ value: type, label })),
    ],
    // External users see parked repairs by default, because repairs are often parked until they come. For all others,
    // the summary of the filters says that parked entries are hidden.
    ...(membership.isExternalUserInAllQuorls()
      ? { otherwise: 'normal' }
      : { otherwise: 'notParked', inSummary: 'always' }),
    folded: true,
  })

/**
 * Whether to list all overdue tasks. If not, most of them are hidden, but not those in progress. The summary of the
 * filters then says so.
 */
export const overdueFilter = (): FilterField => ({
  ...flagFilterField({ name: 'showExpired', label: lang.t('Always show overdue tasks', 'tasks'), otherwise: true }),
  summary({ showExpired, taskGroupID, state, type }) {
    // The list of a single series always contains them. Completed tasks and to-dos are never overdue.
    const hidesNone = showExpired === '1' || taskGroupID || state === 'done' || type === 'TODO'
    return hidesNone ? undefined : lang.t('not all overdue ones', 'tasks')
  },
})

export const locationFilter = () =>
  treeFilterField({ name: 'locationID', label: lang.t('Filter location', 'tasks'), tree: roomLocations })

/**
 * Returns the role filter after a person or group was selected or cleared. With a person selected, "my" entries are
 * that person's; groups only work with "all".
 */
function roleForPerson(item: TagInputItem | undefined, texts: FilterParams, roleWhenCleared: string): FilterParams {
  const { filter = '', userID, groupID } = texts
  if (item?.type === 'group') return { filter: 'all' }
  if (item) return { filter: filter === 'all' ? 'my' : filter }
  const wasSelected = userID || groupID
  return { filter: wasSelected && roleWhenCleared ? roleWhenCleared : filter }
}

/**
 * Filter by person or group. `roleWhenCleared` is the role filter once the selection is cleared; if empty, it stays
 * unchanged.
 */
export const personFilter = (type: string, roleWhenCleared = 'all') =>
  personFilterField({
    label: lang.t('Person or group', 'tasks'),
    type,
    also: (item, texts) => roleForPerson(item, texts, roleWhenCleared),
  })

/** Filter by a single series, set by links from statistics. */
export const seriesFilter = () =>
  linkFilterField({
    names: ['taskGroupID'],
    label: () => lang.t('Only one series', 'tasks'),
    summary: () => lang.t('one series', 'tasks'),
  })

/** Returns a text such as "low – high", or a single name if both limits are the same. */
function priorityNames({ priorityMin, priorityMax }: FilterParams): string {
  const priorities = [...new Set([priorityMin, priorityMax])].filter(Boolean)
  return priorities.map(priority => lang.t(`priority_${priority}`, 'tasks')).join(' – ')
}

/** Filters that only links from charts set. */
export const chartFilters = (): FilterField[] => [
  linkFilterField({
    names: ['priorityMin', 'priorityMax'],
    isReadable: text => /^(low|normal|high|max)$/.test(text),
    label: texts => lang.t('Only priority: %priority', 'tasks', { '%priority': priorityNames(texts) }),
    summary: texts => lang.labelled(lang.t('Priority:', 'tasks'), priorityNames(texts)),
  }),
  linkFilterField({
    names: ['nodeOnly'],
    isReadable: hasValue,
    label: () => lang.t('Without sublevels', 'tasks'),
    summary: () => lang.t('without sublevels', 'tasks'),
  }),
  linkFilterField({
    names: ['includeDoneInTimespan'],
    isReadable: hasValue,
    label: () => lang.t('Timespan: when it was done', 'tasks'),
    summary: () => lang.t('done in this period', 'tasks'),
  }),
  // `counted` isn't a filter. If it is set, the list also says how many private entries the chart has counted.
  { params: { counted: '' } },
]
