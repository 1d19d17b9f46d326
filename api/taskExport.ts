import type { LookUp } from './catalog.ts'
import type { QuorlEntry, TmToolRecord } from './directory.ts'
import type { TaskExportColumn } from './tasks.ts'

const labels: Record<TaskExportColumn, (lang: LookUp) => string> = {
  position: ({ t }) => t('Position', 'tasks'),
  id: ({ t }) => t('ID', 'tasks'),
  title: ({ t }) => t('Title', 'tasks'),
  creater: ({ t }) => t('Creator', 'tasks'),
  recipients: ({ t }) => t('Recipients', 'tasks'),
  location: ({ t }) => t('Location', 'tasks'),
  locationPath: ({ t }) => t('Location with its way', 'tasks'),
  category: ({ t }) => t('Category', 'tasks'),
  categoryPath: ({ t }) => t('Category with its way', 'tasks'),
  ticket: ({ t }) => t('Ticket', 'tasks'),
  createTime: ({ t }) => t('Created on', 'tasks'),
  priority: ({ t }) => t('Priority', 'tasks'),
  newestState: ({ t }) => t('State', 'tasks'),
  userNewestState: ({ t }) => t('Who changed the state', 'tasks'),
  timeNewestState: ({ t }) => t('When the state changed', 'tasks'),
  text: ({ t }) => t('Text', 'tasks'),
  deadline: ({ t }) => t('Deadline', 'tasks'),
  timeProcess: ({ t }) => t('Time until done', 'tasks'),
  link: ({ t }) => t('Link', 'tasks'),
  result: ({ t }) => t('Result', 'tasks'),
  comments: ({ t }) => t('Comments', 'tasks'),
}

/** What the entries of tools don't have. */
const notForTools = [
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

/** The columns that a quorl's list, or that of its tool, can be exported with: the tool's own stand last. */
export function exportColumns(
  lang: LookUp,
  { disabledTmExportFields = [] }: Pick<QuorlEntry, 'disabledTmExportFields'>,
  tool?: TmToolRecord,
): { key: string; label: string }[] {
  const disabled = [...disabledTmExportFields, ...(tool ? notForTools : [])]
  const own = Object.entries(tool?.exportFields ?? {}).map(([key, label]) => ({
    key,
    label: typeof label === 'string' ? label : (tool?.additionalFields?.find(one => one.name === key)?.label ?? key),
  }))
  return [...Object.entries(labels).map(([key, label]) => ({ key, label: label(lang) })), ...own].filter(
    ({ key }) => !disabled.includes(key),
  )
}

/** Every column, on or off: the whole map travels. */
export const firstColumns = (tool?: TmToolRecord): Record<string, boolean> =>
  Object.fromEntries(
    [...Object.keys(labels), ...Object.keys(tool?.exportFields ?? {})].map(key => [key, key !== 'comments']),
  )
