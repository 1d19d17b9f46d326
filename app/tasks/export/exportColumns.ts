import { fixedDateText } from '@/core/time/dateTexts.ts'
import { formatDate } from '@/core/time/dates.ts'
import { lang } from '@/i18n/lang.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import type { TaskExportRequest } from '@api/tasks/taskExport.ts'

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

/** Returns the period of an export, by default from the hotel's creation until today. */
export const exportSpan = ({ from, to }: Span, createTime = 0): Pick<TaskExportRequest, 'minDate' | 'maxDate'> => ({
  minDate: fixedDateText(from ?? createTime),
  maxDate: fixedDateText(to ?? new Date()),
})

/** Returns the file name of an export. `place` is the hotel's name, for users with several hotels. */
export function exportName(type: string, tool?: TmToolRecord, place = ''): string {
  const names: Record<string, () => string> = {
    TASK: () => lang.t('Tasks', 'tasks'),
    REPAIR: () => lang.t('Repairs', 'repairs'),
    GUEST: () => lang.t('GuestRequests', 'guestRequests'),
  }
  const listName = names[type]?.() ?? tool?.name ?? type
  const time = formatDate(new Date(), 'dd.MM.yyyy_HH-mm')
  return [listName, place, time].filter(Boolean).join('_')
}
