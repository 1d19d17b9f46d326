import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { roomLocations, type TreeQuestions } from '@/core/house/trees.ts'
import { hasValue } from '@/core/text.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import {
  choice,
  given,
  node,
  order,
  person,
  withoutNodes,
  type FilterField,
  type Texts,
} from '@/ui/list/filterFields.ts'
import { isSet } from '@api/house/inheritance.ts'
import { steps } from '@api/tasks/taskStates.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { parkingStates } from '../parkingStates.ts'
import { stateText } from '../taskState.ts'

/** Whose entries. All means all: what narrowed the list before goes with it. */
export function whose(otherwise?: 'my'): FilterField {
  const field = choice({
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
    told: 'always',
    also(value, texts): Texts {
      if (value !== 'all') return {}
      return { ...withoutNodes(texts), state: '', type: '', parkingState: 'normal' }
    },
  })
  // Of a colleague's own entries, her name says enough.
  return { ...field, summary: texts => (texts.userID && texts.filter === 'my' ? undefined : field.summary!(texts)) }
}

/** Whether some type says that somebody hands its entries out. */
const isHandedOut = (node: CategoryTreeNode): boolean =>
  isSet(node.dispatcher) || Boolean(node.children?.some(isHandedOut))

const stateOption = (value: string) => ({ value, label: stateText(value) })

/** "Not done" and "All states" differ in whether what is done shows. */
export function status(trees: TreeQuestions[] = []): FilterField {
  const isDispatched = () => trees.some(tree => tree.getAll().some(isHandedOut))
  return {
    params: { state: '', showDone: '0' },
    input: ({ state, showDone }) => ({
      field: {
        name: 'state',
        type: 'choice',
        label: lang.t('Filter status', 'repairs'),
        options: [
          { value: '', label: lang.t('Not done', 'tasks') },
          { value: 'all', label: lang.t('All states', 'tasks') },
          ...(isDispatched() ? [stateOption('inDispatch')] : []),
          ...steps.map(stateOption),
          // Only a board asks for what is overdue alone.
          ...(state === 'expired' ? [stateOption(state)] : []),
        ],
      },
      value: state || (showDone === '1' ? 'all' : ''),
      write: (value: string): Texts =>
        value && value !== 'all' ? { state: value } : { state: '', showDone: value ? '1' : '0' },
    }),
    summary: ({ state, showDone }) => (state ? stateText(state) : showDone === '1' ? '' : lang.t('Not done', 'tasks')),
  }
}

export const sort = (otherwise: string) =>
  order({
    label: lang.t('Sort', 'tmTool'),
    options: ['createTime', 'createTimeDesc', 'priority', 'location', 'newestState'].map(value => ({
      value,
      label: lang.t(`sort_${value}`, 'repairs'),
    })),
    otherwise,
    folded: true,
  })

export const taskType = () =>
  choice({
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

export const parking = () =>
  choice({
    name: 'parkingState',
    label: lang.t('Filter parking state', 'tasks'),
    options: [
      { value: 'notParked', label: lang.t('Not parked', 'tasks') },
      { value: 'parkingOnly', label: lang.t('All parked', 'tasks') },
      { value: 'normal', label: lang.t('Parked & not parked', 'tasks') },
      ...parkingStates(currentGlobals.value?.ID ?? '').map(({ type, label }) => ({ value: type, label })),
    ],
    // Whoever comes from outside is often what a repair waits for. All others see that some don't show.
    ...(membership.isExternalUserInAllQuorls() ? { otherwise: 'normal' } : { otherwise: 'notParked', told: 'always' }),
    folded: true,
  })

export const location = () =>
  node({ name: 'locationID', label: lang.t('Filter location', 'tasks'), tree: roomLocations })

/** Whose entries follow from a person or group, or from none. "My" entries are hers then; a group has only those of all. */
function withPerson(item: TagInputItem | undefined, texts: Texts, whenNobody: string): Texts {
  const { filter = '', userID, groupID } = texts
  if (item?.type === 'group') return { filter: 'all' }
  if (item) return { filter: filter === 'all' ? 'my' : filter }
  return { filter: userID || groupID ? whenNobody || filter : filter }
}

/** `whenNobody` tells whose entries show once no person is chosen any more; the same as before where it is empty. */
export const personOrGroup = (type: string, whenNobody = 'all') =>
  person({
    label: lang.t('Person or group', 'tasks'),
    type,
    also: (item, texts) => withPerson(item, texts, whenNobody),
  })

/** The days of a single series, to which a statistic leads. */
export const oneSeries = () =>
  given({
    names: ['taskGroupID'],
    label: () => lang.t('Only one series', 'tasks'),
    summary: () => lang.t('one series', 'tasks'),
  })

const priorityNames = ({ priorityMin, priorityMax }: Texts) =>
  [...new Set([priorityMin, priorityMax])].flatMap(one => (one ? lang.t(`priority_${one}`, 'tasks') : [])).join(' – ')

/** What else a chart has counted by. */
export const fromChart = (): FilterField[] => [
  given({
    names: ['priorityMin', 'priorityMax'],
    isReadable: text => /^(low|normal|high|max)$/.test(text),
    label: texts => lang.t('Only priority: %priority', 'tasks', { '%priority': priorityNames(texts) }),
    summary: texts => lang.labelled(lang.t('Priority:', 'tasks'), priorityNames(texts)),
  }),
  given({
    names: ['nodeOnly'],
    isReadable: hasValue,
    label: () => lang.t('Exact match only', 'tasks'),
    summary: () => lang.t('exact match only', 'tasks'),
  }),
  given({
    names: ['includeDoneInTimespan'],
    isReadable: hasValue,
    label: () => lang.t('Timespan: when it was done', 'tasks'),
    summary: () => lang.t('done in this period', 'tasks'),
  }),
  // Narrows nothing: the list says then how many private entries were counted besides.
  { params: { counted: '' } },
]
