import { lang } from '@/i18n/lang.ts'

interface TimeSpan {
  minutes: number
  label: string
}

/** What people choose among, in these units. */
export const steps = {
  minutes: [5, 15, 30],
  hours: [1, 2, 3, 6, 8, 10],
  days: [1, 2, 3, 5, 7, 10, 14, 30, 45, 60, 90, 120],
}

export const counted = (count: number) => ({ '%number': count })

/** From five minutes to half a year: after so long somebody is told that nothing has happened. */
export const escalationTimes = (): TimeSpan[] => [
  ...steps.minutes.map(count => ({
    minutes: count,
    label: lang.tn('1 minute', '%number minutes', count, 'tasks', counted(count)),
  })),
  ...steps.hours.map(count => ({
    minutes: count * 60,
    label: lang.tn('1 hour', '%number hours', count, 'tasks', counted(count)),
  })),
  ...[...steps.days, 180].map(count => ({
    minutes: count * 1440,
    label: lang.tn('1 day', '%number days', count, 'tasks', counted(count)),
  })),
]
