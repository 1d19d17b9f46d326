import { ajax } from '@/core/requests/ajax.ts'
import { dateToDay, monthWeeks, dayToDate } from '@/core/time/dates.ts'
import { isOfType, useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import type { AppointmentsAnswer, AppointmentsRequest } from '@api/tasks/calendar.ts'
import type { Day } from '@api/time/days.ts'
import { computed } from 'vue'
import { groupByDay } from './appointmentDays.ts'
import { calendars } from './calendars.ts'
import { isDeleted } from './deleteAppointment.ts'

/** Loads the month of a day, in whole weeks, with the appointments of all visible calendars. */
export function useMonth(day: () => Day) {
  const month = computed(() => {
    const date = dayToDate(day())
    return 12 * date.getFullYear() + date.getMonth()
  })
  const weeks = computed(() => {
    const year = Math.floor(month.value / 12)
    const monthOfYear = month.value % 12
    return monthWeeks(year, monthOfYear).filter(week => week.some(date => date.getMonth() === monthOfYear))
  })
  const first = computed(() => weeks.value[0]![0]!)
  const last = computed(() => weeks.value.at(-1)!.at(-1)!)

  const { data, busy, failed, reload } = useAsyncData(() => {
    const request: AppointmentsRequest = { start: toSeconds(first.value), end: toSeconds(last.value) }
    return ajax('calendar2.json').postc<AppointmentsAnswer>(request)
  }, month)
  useAutoRefresh(reload, entry => isOfType(entry, 'calendar'))

  const appointmentsByDay = computed(() => {
    const visibleAppointments = (data.value?.events ?? []).filter(appointment => {
      const isInvited = Boolean(appointment.ownState)
      return calendars.isVisible(appointment.calendarID, isInvited) && !isDeleted(appointment)
    })
    return groupByDay(visibleAppointments, dateToDay(first.value), dateToDay(last.value))
  })
  return {
    data,
    busy,
    failed,
    reload,
    /** Months since year 0, so that the next month is one more. */
    month,
    weeks,
    appointmentsOn: (date: Day) => appointmentsByDay.value.get(date) ?? [],
  }
}
