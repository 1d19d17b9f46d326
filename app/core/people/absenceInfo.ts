import { lang } from '@/i18n/lang.ts'
import type { Answer, Id } from '@api/common.ts'
import type { AbsenceList, AbsenceRecord } from '@api/account/settings.ts'
import { ajax } from '../requests/ajax.ts'
import { cachedResource } from '../requests/cachedResource.ts'
import { localMidnight } from '../time/dates.ts'
import { getDateText } from '../time/dateTexts.ts'

const current = cachedResource('user/absence.json', 'absence', (response: AbsenceList) => response.absence)

const maxAgeMs = 300_000
let lastRefresh = Date.now()

/**
 * Refreshes the list of absences. Sets `lastRefresh` before the request, so that a failed attempt isn't repeated
 * immediately.
 */
async function refresh() {
  lastRefresh = Date.now()
  await current.refresh()
}

/** Formats the dates as calendars show them in the time zone of the absent user. */
function dates({ startTime, endTime, timezone }: AbsenceRecord) {
  const text = (time: number) => getDateText(localMidnight(time, timezone))
  return { from: text(startTime), to: text(endTime) }
}

/** Who is currently absent. Reactive, and reloaded when it is older than five minutes. */
export const absenceInfo = {
  refresh,
  /** Resolves when the absences are loaded, or rejects. Await this where they are read only once. */
  ready: current.ready,
  isAbsent(userID: Id): AbsenceRecord | false {
    if (Date.now() - lastRefresh > maxAgeMs) void refresh()
    return current.value?.[userID] ?? false
  },
  getTooltip(userID: Id): string {
    const absence = absenceInfo.isAbsent(userID)
    if (!absence) return ''
    const { from, to } = dates(absence)
    return lang.t('Absent from [from_date] to [to_date]', 'user', { '[from_date]': from, '[to_date]': to })
  },
  /** Like `getTooltip()`, but includes the name, for a selection of several users. */
  getInfo(userID: Id, name: string): string {
    const absence = absenceInfo.isAbsent(userID)
    if (!absence) return ''
    const { from, to } = dates(absence)
    const values = { '%user_name': name, '%from_date': from, '%to_date': to }
    return lang.t('%user_name: Absent from %from_date to %to_date', 'user', values)
  },
  /** Ends the absence of the signed-in user. */
  async endAbsence() {
    await ajax('user/endAbsence').get<Answer>()
    await refresh()
  },
}
