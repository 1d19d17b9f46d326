/*
 * Turns the options of a housekeeping label into a short text about when it applies. `ruleSummary`
 * is the entry point: it looks at who created the label, then at its role, and passes the options
 * to the helper for that role. Roles without their own case end in the repeat text. Missing
 * options are replaced by defaults, so a half-filled label still gets a text.
 */
import { everyText } from '@/entries/repeats/everyText.ts'
import { lang } from '@/i18n/lang.ts'
import type { RepeatType } from '@/ui/inputs/RepeatInput.vue'
import type { HousekeepingLabel, LabelOptions } from '@api/operations/works/labels.ts'
import { etaToString } from '../qvFinishSetup.ts'

export const stayDays = (): RepeatType => ({
  value: 'stayDays',
  text: count => lang.tn('Day of a stayover', 'Days of a stayover', count, 'housekeeping'),
})

export const daysAfterArrival = (): RepeatType => ({
  value: 'daysAfterArrival',
  text: count => lang.tn('Day after arrival', 'Days after arrival', count, 'housekeeping'),
})

/** Sunday comes first, since it is weekday 0. */
export const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

/** Returns when a label is activated, such as "Every 2 days" or "Manual activation". */
function repeatText({ repeatType, repeatStep }: LabelOptions): string {
  if (!repeatType) return lang.t('Manual activation', 'housekeeping')
  // `Number` also accepts a step that is stored as text. Only a missing step becomes 1; a stored 0
  // stays 0.
  return everyText(repeatType, Number(repeatStep ?? 1))
}

const minutesBetween = (count: number) =>
  lang.tn(
    'At most %count minute between departure and arrival',
    'At most %count minutes between departure and arrival',
    count,
    'housekeeping',
    { '%count': count },
  )

const period = (from = 0, to = 0) => ({ '%from': etaToString(from), '%to': etaToString(to) })

function intervalText({ intervalApplyType, cleaningStep, cleaningDays = [] }: LabelOptions): string {
  // Any other apply type, even a missing one, counts days of the stay, every 2 days unless a step
  // is set.
  if (intervalApplyType !== 'cleaningDays') return everyText('stayDays', Number(cleaningStep ?? 2))
  // Walking through `weekdays` gives week order, whatever the order in `cleaningDays`, and the
  // index doubles as the weekday number. With friday and monday chosen, the list gets
  // `dayShort(1)`, then `dayShort(5)`, and false for the other days.
  return lang.list(weekdays.map((name, day) => cleaningDays.includes(name) && lang.dayShort(day)))
}

/** Returns when a label is activated in a room, such as "Every 2 days" or "Manual activation". */
export function ruleSummary({ role, createrType, options }: HousekeepingLabel): string {
  // This comes before the role, so such a label shows "PMS" even if its role has a rule of its
  // own.
  if (createrType === 'apiCustomer') return lang.t('PMS', 'housekeeping')
  switch (role) {
    case 'refresh': {
      const days = Number(options.refreshAfter ?? 0)
      return lang.labelled(lang.t('Vacant for', 'housekeeping'), vacantDays(days))
    }
    case 'earlyCheckin':
      return lang.t('Arrival between %from and %to', 'housekeeping', period(options.etaStart, options.etaEnd))
    case 'lateCheckout':
      return lang.t('Departure between %from and %to', 'housekeeping', period(options.etdStart, options.etdEnd))
    case 'critical':
      return minutesBetween(Number(options.criticalTimeDiff ?? 0))
    case 'interval':
      return intervalText(options)
    default:
      return repeatText(options)
  }
}

export const vacantDays = (count: number) =>
  lang.tn('1 day', '%number days', count, 'housekeeping', { '%number': count })
