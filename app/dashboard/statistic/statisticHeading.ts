/*
 * Finds the default heading of a statistic in a table keyed by its type. An entry is either a set
 * of three variants, for repairs, guest requests and custom tools, or a function that picks such a
 * set or a finished text from the options. `statisticHeading` resolves the entry first, then
 * chooses the variant by `tmType` and passes it the names of the custom tool. Texts are translated
 * on each call, not when the table is created.
 */
import { quorls } from '@/core/org/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import type { DashboardStatisticConfig, DashboardStatisticOptions, StatisticType } from '@api/dashboard/records.ts'

interface ToolNames extends Record<string, string> {
  /** How a text names the entries of a custom tool, a single entry, and the tree by which they are grouped. */
  '%type': string
  '%item': string
  '%treeType': string
}

/** Some texts use `%type` for the name of a single entry. */
const withSingular = (words: ToolNames) => ({ ...words, '%type': words['%item'] })

/** The headings of a statistic for repairs, guest requests and custom tools. */
type Headings = Record<'REPAIR' | 'GUEST' | 'tool', (words: ToolNames) => string>

/**
 * Used when the created and done entries are grouped; without grouping, `sums` gives the plain
 * name of the entries.
 */
const overTime: Headings = {
  REPAIR: () => lang.t('Created/Done repairs over time', 'dashboard'),
  GUEST: () => lang.t('Created/Done guest requests over time', 'dashboard'),
  tool: words => lang.t('Created/Done %type over time', 'dashboard', words),
}
const sums: Headings = {
  REPAIR: () => lang.t('Repairs', 'dashboard'),
  GUEST: () => lang.t('Guest requests', 'dashboard'),
  // The name of the tool's list is the whole heading here, so it isn't translated again.
  tool: words => words['%type'],
}

const byLocation: Headings = {
  REPAIR: () => lang.t('Count of repairs by location', 'dashboard'),
  GUEST: () => lang.t('Count of guest requests by location', 'dashboard'),
  tool: words => lang.t('Count of %type by location', 'dashboard', words),
}
const byType: Headings = {
  REPAIR: () => lang.t('Count of repairs by type', 'dashboard'),
  GUEST: () => lang.t('Count of guest requests by type', 'dashboard'),
  // `%treeType` is empty if no tree of the tool matches the selected type. The second text avoids
  // the placeholder, which would otherwise leave a gap after "by".
  tool: words =>
    words['%treeType']
      ? lang.t('Count of %type by %treeType', 'dashboard', words)
      : lang.t('Count of %type by type', 'dashboard', words),
}

const topLocations: Headings = {
  REPAIR: () => lang.t('Comparison of the top 5 repair locations', 'dashboard'),
  GUEST: () => lang.t('Comparison of the top 5 guest request locations', 'dashboard'),
  // The name stands before another noun here, so the singular is needed: with "Complaints" and
  // "Complaint" as names, the text gets "top 5 Complaint locations".
  tool: words => lang.t('Comparison of the top 5 %type locations', 'dashboard', withSingular(words)),
}
const topTypes: Headings = {
  REPAIR: () => lang.t('Comparison of the top 5 repair types', 'dashboard'),
  GUEST: () => lang.t('Comparison of the top 5 guest request types', 'dashboard'),
  // The two texts need different forms: the first takes the name of the list as it is, the second
  // the name of a single entry.
  tool: words =>
    words['%treeType']
      ? lang.t('Comparison of the top 5 %type by %treeType', 'dashboard', words)
      : lang.t('Comparison of the top 5 %type types', 'dashboard', withSingular(words)),
}

/**
 * A function is needed where the heading depends on more than the tool. It may return a string if
 * no variants for tools exist, as for housekeeping.
 */
type HeadingSource = Headings | ((options: DashboardStatisticOptions) => Headings | string)

/**
 * The record type demands an entry for every statistic type, so the lookup in `statisticHeading`
 * needs no fallback.
 */
const headings: Record<StatisticType, HeadingSource> = {
  'tm-states-statistic-module': {
    REPAIR: () => lang.t('Status repairs', 'dashboard'),
    GUEST: () => lang.t('Status guest requests', 'dashboard'),
    tool: words => lang.t('Status %type', 'dashboard', words),
  },
  'create-done-statistic-module': ({ groupBy }) => (groupBy ? overTime : sums),
  'type-count-statistic-module': ({ type }) => (type === 'location' ? byLocation : byType),
  'priority-count-statistic-module': {
    REPAIR: () => lang.t('Repairs by priority', 'dashboard'),
    GUEST: () => lang.t('Guest requests by priority', 'dashboard'),
    tool: words => lang.t('%type by priority', 'dashboard', words),
  },
  'done-time-statistic-module': {
    REPAIR: () => lang.t('% repair completion after hours', 'dashboard'),
    GUEST: () => lang.t('% guest request completion after hours', 'dashboard'),
    // The first percent sign is part of the text; only `%type` is a placeholder.
    tool: words => lang.t('% %type completion after hours', 'dashboard', withSingular(words)),
  },
  'create-hours-statistic-module': {
    REPAIR: () => lang.t('Created and done repairs by hour of the day', 'dashboard'),
    GUEST: () => lang.t('Created and done guest requests by hour of the day', 'dashboard'),
    tool: words => lang.t('Created and done %type by hour of the day', 'dashboard', words),
  },
  'compare_create-done-statistic-module': {
    REPAIR: () => lang.t('Comparison created/done repairs', 'dashboard'),
    GUEST: () => lang.t('Comparison created/done guest requests', 'dashboard'),
    tool: words => lang.t('Comparison created/done %type', 'dashboard', words),
  },
  'compare_priority-count-statistic-module': {
    REPAIR: () => lang.t('Comparison of repairs by priority', 'dashboard'),
    GUEST: () => lang.t('Comparison of guest requests by priority', 'dashboard'),
    tool: words => lang.t('Comparison of %type by priority', 'dashboard', words),
  },
  'compare_type-count-statistic-module': ({ type }) => (type === 'location' ? topLocations : topTypes),
  'housekeeping-work-statistic-module'({ type, routineType, splitOccupiedVacant }) {
    // This is checked first, so `routineType` has no effect on the heading of a room status.
    if (type === 'workUnit') {
      return splitOccupiedVacant
        ? lang.t('Room status with occupation', 'dashboard')
        : lang.t('Room status', 'dashboard')
    }
    // Any routine other than an inspection, also an unset one, counts as housekeeping.
    return routineType === 'inspection'
      ? lang.t('Inspection work progress', 'dashboard')
      : lang.t('Housekeeping work progress', 'dashboard')
  },
  'housekeeping-work-time-statistic-module': ({ routineType }) =>
    routineType === 'inspection'
      ? lang.t('Work time - inspection', 'dashboard')
      : lang.t('Work time - cleaning', 'dashboard'),
}

function toolNames({ tmType, type }: DashboardStatisticOptions): ToolNames {
  const tool = quorls.getTmToolByKey(tmType)
  // Defaults are applied from left to right, so `name` must come before the two titles that fall
  // back to it. An unknown tool gives empty names instead of an error.
  const { name = '', titleListing = name, titleDetail = name, trees = [] } = tool || {}
  // For custom tools, `type` is the key of a tree. Its plural label is preferred, and its
  // translated key is used if there is none.
  const tree = trees.find(({ key }) => key === type)
  return {
    '%type': titleListing,
    '%item': titleDetail,
    '%treeType': tree ? (tree.labelPlural ?? lang.t(tree.key, 'tmTool')) : '',
  }
}

/** The default heading of a statistic. */
export function statisticHeading({ type, options }: DashboardStatisticConfig): string {
  // For a create-done statistic of repairs with `groupBy`, the function returns `overTime`, and
  // its REPAIR variant gives "Created/Done repairs over time".
  const source = headings[type]
  const headingOrVariants = typeof source === 'function' ? source(options) : source
  // A finished text must be returned before the lookup below, which expects an object with
  // variants.
  if (typeof headingOrVariants === 'string') return headingOrVariants
  const { tmType } = options
  // Any other `tmType` is taken as the key of a custom tool, and so is a missing one, which leads
  // to empty names.
  const variant = tmType === 'REPAIR' || tmType === 'GUEST' ? tmType : 'tool'
  // The names are looked up for repairs and guest requests too, but their variants ignore them.
  return headingOrVariants[variant](toolNames(options))
}
