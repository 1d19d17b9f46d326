import { getDateText } from '@/core/dateTexts.ts'
import { formatDate } from '@/core/dates.ts'
import { lang } from '@/i18n/lang.ts'
import type { QuorlEntry, TmToolRecord } from '@api/directory.ts'
import type { TaskExportColumn, TaskExportRequest } from '@api/tasks.ts'

const columns: Record<TaskExportColumn, () => string> = {
  position: () => lang.t('Position', 'tasks'),
  id: () => lang.t('ID', 'tasks'),
  title: () => lang.t('Title', 'tasks'),
  creater: () => lang.t('Creator', 'tasks'),
  recipients: () => lang.t('Recipients', 'tasks'),
  location: () => lang.t('Location', 'tasks'),
  locationPath: () => lang.t('Location with its way', 'tasks'),
  category: () => lang.t('Category', 'tasks'),
  categoryPath: () => lang.t('Category with its way', 'tasks'),
  ticket: () => lang.t('Ticket', 'tasks'),
  createTime: () => lang.t('Created on', 'tasks'),
  priority: () => lang.t('Priority', 'tasks'),
  newestState: () => lang.t('State', 'tasks'),
  userNewestState: () => lang.t('Who changed the state', 'tasks'),
  timeNewestState: () => lang.t('When the state changed', 'tasks'),
  text: () => lang.t('Text', 'tasks'),
  deadline: () => lang.t('Deadline', 'tasks'),
  timeProcess: () => lang.t('Time until done', 'tasks'),
  link: () => lang.t('Link', 'tasks'),
  result: () => lang.t('Result', 'tasks'),
  comments: () => lang.t('Comments', 'tasks'),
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

const own = (tool?: TmToolRecord) => Object.keys((tool?.exportFields as Record<string, unknown>) ?? {})

/** Every column, on or off: the whole map travels. */
export const firstColumns = (tool?: TmToolRecord): Record<string, boolean> =>
  Object.fromEntries([...Object.keys(columns), ...own(tool)].map(key => [key, key !== 'comments']))

/** Those that one can switch. */
export function offeredColumns(quorl: Partial<QuorlEntry>, tool?: TmToolRecord) {
  const disabled = new Set([
    ...((quorl as { disabledTmExportFields?: string[] }).disabledTmExportFields ?? []),
    ...(tool ? notForTools : []),
  ])
  const labelOf = (key: string) => {
    const field = (tool?.exportFields as Record<string, unknown> | undefined)?.[key]
    return typeof field === 'string' ? field : (tool?.additionalFields?.find(one => one.name === key)?.label ?? key)
  }
  return [
    ...Object.entries(columns).map(([key, text]) => ({ key, label: text() })),
    ...own(tool).map(key => ({ key, label: labelOf(key) })),
  ].filter(({ key }) => !disabled.has(key))
}

const paths: Record<string, string> = {
  TASK: 'tmExport/task2Export',
  REPAIR: 'tmExport/tm2Export',
  GUEST: 'tmExport/tm2Export',
}
export const exportPath = (type: string) => paths[type] ?? 'tmExport/tmToolExport'

interface Span {
  from: number | null
  to: number | null
}

/** Without a beginning it is the quorl's, without an end today. */
export const exportSpan = ({ from, to }: Span, createTime = 0): Pick<TaskExportRequest, 'minDate' | 'maxDate'> => ({
  minDate: getDateText(from ?? createTime, '', true),
  maxDate: getDateText(to ?? new Date(), '', true),
})

export function exportName(type: string, tool?: TmToolRecord, now = new Date()): string {
  const names: Record<string, () => string> = {
    TASK: () => lang.t('Tasks', 'tasks'),
    REPAIR: () => lang.t('Repairs', 'repairs'),
    GUEST: () => lang.t('GuestRequests', 'guestRequests'),
  }
  return `${names[type]?.() ?? tool?.name ?? type}_${formatDate(now, 'dd.MM.yyyy_HH-mm')}`
}
