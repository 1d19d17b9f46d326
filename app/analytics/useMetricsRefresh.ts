import { events } from '@/core/events.ts'
import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'

/** Minutes between refreshes of daily metrics. They take longer to calculate than live ones, and change less. */
const refreshMinutes = 15

/** Reloads metrics when the app is resumed and on a timer, so that everything on a page is equally recent. */
export function useMetricsRefresh(reload: () => unknown, isLive = () => false) {
  events.on('resumeApp', () => void reload())
  let minutes = 0
  pollEachMinute(() => {
    if (isLive()) return reload()
    minutes++
    return minutes % refreshMinutes === 0 && reload()
  })
}
