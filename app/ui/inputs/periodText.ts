import { lang } from '@/i18n/lang.ts'

/** Names of the periods, in the order in which they are offered. */
export const periodTexts: Record<string, () => string> = {
  today: () => lang.t('Today', 'dashboard'),
  thisWeek: () => lang.t('This week', 'dashboard'),
  thisMonth: () => lang.t('This month', 'dashboard'),
  thisQuarter: () => lang.t('This quarter', 'dashboard'),
  thisYear: () => lang.t('This year', 'dashboard'),
  yesterday: () => lang.t('Yesterday', 'dashboard'),
  lastWeek: () => lang.t('Last week', 'dashboard'),
  lastMonth: () => lang.t('Last month', 'dashboard'),
  lastQuarter: () => lang.t('Last quarter', 'dashboard'),
  lastYear: () => lang.t('Last year', 'dashboard'),
  last7Days: () => lang.t('Last 7 days', 'dashboard'),
  last30Days: () => lang.t('Last 30 days', 'dashboard'),
  overall: () => lang.t('Overall', 'dashboard'),
  custom: () => lang.t('Define custom range', 'dashboard'),
}

/** Periods that are only offered in filters, where the date is one of several criteria. */
const filterTexts: typeof periodTexts = {
  anyTime: () => lang.t('Any time', 'asset'),
  next7Days: () => lang.t('Next 7 days', 'dashboard'),
  next30Days: () => lang.t('Next 30 days', 'dashboard'),
}

export function periodText(name: string): string {
  const days = Number(/^lastDays_(\d+)$/.exec(name)?.[1])
  if (!days) return (periodTexts[name] ?? filterTexts[name])?.() ?? name
  if (days === 1) return lang.t('Last day', 'tasks')
  return lang.tn('Last %number day', 'Last %number days', days, 'tasks', { '%number': days })
}

/** Returns an error text if the end is before the start. Both are in Unix seconds, and may be missing. */
export const periodOrderError = (from: number | null, to: number | null): string | undefined =>
  from && to && to < from ? lang.t('The end can’t be before the start.', 'calendar') : undefined
