import { lang } from '@/i18n/lang.ts'

const texts: Record<string, (count: number) => string> = {
  daily: count => lang.tn('Every day', 'Every %count days', count, 'tasks', { '%count': count }),
  weekly: count => lang.tn('Every week', 'Every %count weeks', count, 'tasks', { '%count': count }),
  monthly: count => lang.tn('Every month', 'Every %count months', count, 'tasks', { '%count': count }),
  annual: count => lang.tn('Every year', 'Every %count years', count, 'tasks', { '%count': count }),
  stayDays: count =>
    lang.tn('Every day of a stay', 'Every %count days of a stay', count, 'housekeeping', { '%count': count }),
}

/** "Every 3 weeks". A text of its own for each unit, since its ending depends on the number and the sentence. */
export const everyText = (unit: string, count: number): string => texts[unit]?.(count) ?? ''
