import type { LookUp } from '../texts/catalog.ts'
import type { Id } from '../common.ts'
import type { QuorlEntry, TmToolRecord } from '../org/directory.ts'

const labels = {
  position: ({ t }: LookUp) => t('No.', 'tasks'),
  id: ({ t }: LookUp) => t('ID', 'tasks'),
  title: ({ t }: LookUp) => t('Title', 'tasks'),
  creater: ({ t }: LookUp) => t('Creator', 'tasks'),
  recipients: ({ t }: LookUp) => t('Recipients', 'tasks'),
  location: ({ t }: LookUp) => t('Location', 'tasks'),
  locationPath: ({ t }: LookUp) => t('Location (full path)', 'tasks'),
  category: ({ t }: LookUp) => t('Category', 'tasks'),
  categoryPath: ({ t }: LookUp) => t('Category (full path)', 'tasks'),
  ticket: ({ t }: LookUp) => t('Ticket', 'tasks'),
  createTime: ({ t }: LookUp) => t('Created on', 'tasks'),
  priority: ({ t }: LookUp) => t('Priority', 'tasks'),
  newestState: ({ t }: LookUp) => t('State', 'tasks'),
  userNewestState: ({ t }: LookUp) => t('State changed by', 'tasks'),
  timeNewestState: ({ t }: LookUp) => t('State changed on', 'tasks'),
  text: ({ t }: LookUp) => t('Text', 'tasks'),
  deadline: ({ t }: LookUp) => t('Due', 'tasks'),
  timeProcess: ({ t }: LookUp) => `${t('Time until done', 'tasks')} (${t('Hours', 'tasks')})`,
  link: ({ t }: LookUp) => t('Link', 'tasks'),
  result: ({ t }: LookUp) => t('Result', 'tasks'),
  comments: ({ t }: LookUp) => t('Comments', 'tasks'),
}

export type TaskExportColumn = keyof typeof labels

/** Columns that don't apply to entries of custom tools. */
const disabledForTools = [
  'category',
  'categoryPath',
  'priority',
  'repeat',
  'deadline',
  'doneBeforeDeadline',
  'timeAccept',
  'timeEval',
  'result',
]

/** Returns the columns for the export of a hotel's tasks, or of a custom tool. The tool's own columns come last. */
export function exportColumns(
  lang: LookUp,
  { disabledTmExportFields = [] }: Pick<QuorlEntry, 'disabledTmExportFields'>,
  tool?: TmToolRecord,
): { key: string; label: string }[] {
  const disabledKeys = tool ? [...disabledTmExportFields, ...disabledForTools] : disabledTmExportFields
  // An exported field without a label of its own has the one of the form.
  const labelOfField = (key: string) => tool?.additionalFields?.find(({ name }) => name === key)?.label ?? key
  const toolColumns = Object.entries(tool?.exportFields ?? {}).map(([key, label]) => ({
    key,
    label: typeof label === 'string' ? label : labelOfField(key),
  }))
  const commonColumns = Object.entries(labels).map(([key, label]) => ({ key, label: label(lang) }))
  return [...commonColumns, ...toolColumns].filter(({ key }) => !disabledKeys.includes(key))
}

/**
 * Returns which columns an export has by default: all except for comments. Requests name every column, whether on or
 * off.
 */
export function defaultColumns(tool?: TmToolRecord): Record<string, boolean> {
  const keys = [...Object.keys(labels), ...Object.keys(tool?.exportFields ?? {})]
  return Object.fromEntries(keys.map(key => [key, key !== 'comments']))
}

/** POST tmExport/task2Export, tmExport/tm2Export and tmExport/tmToolExport */
export interface TaskExportRequest {
  type: string
  cols: Record<string, boolean>
  minDate?: string
  maxDate?: string
  quorlID: Id
  /** "csv" returns {csv}, otherwise the response is an XLSX file as base64. */
  format?: 'csv' | 'xlsx'
}
