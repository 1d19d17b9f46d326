import { lang } from '@/i18n/lang.ts'
import type { Answer, Id } from '@api/common.ts'
import type { AbsenceList, AbsenceRecord } from '@api/account/settings.ts'
import { ajax } from '../requests/ajax.ts'
import { cachedResource } from '../requests/cachedResource.ts'
import { sameDayHere } from '../time/dates.ts'
import { getDateText } from '../time/dateTexts.ts'

const current = cachedResource('user/absence.json', 'absence', (answer: AbsenceList) => answer.absence)

const goodFor = 300_000
let lastRefresh = Date.now()

/** Sets the time before it asks, so that a failed attempt counts too. */
async function refresh() {
  lastRefresh = Date.now()
  await current.refresh()
}

/** As calendars show them where the person works. */
function dates({ startTime, endTime, timezone }: AbsenceRecord) {
  const text = (time: number) => getDateText(sameDayHere(time, timezone))
  return { from: text(startTime), to: text(endTime) }
}

/** Who is absent now. Whoever asks while drawing is drawn again, and what is older than five minutes is read again. */
export const absenceInfo = {
  refresh,
  isAbsent(userID: Id): AbsenceRecord | false {
    if (Date.now() - lastRefresh > goodFor) void refresh()
    return current.value?.[userID] ?? false
  },
  getTooltip(userID: Id): string {
    const absence = absenceInfo.isAbsent(userID)
    if (!absence) return ''
    const { from, to } = dates(absence)
    return lang.t('Absent from [from_date] to [to_date]', 'user', { '[from_date]': from, '[to_date]': to })
  },
  /** The same with the name in it, for a choice of several people. */
  getInfo(userID: Id, name: string): string {
    const absence = absenceInfo.isAbsent(userID)
    if (!absence) return ''
    const { from, to } = dates(absence)
    const values = { '%user_name': name, '%from_date': from, '%to_date': to }
    return lang.t('%user_name: Absent from %from_date to %to_date', 'user', values)
  },
  /** Ends the own one. */
  async endAbsence() {
    await ajax('user/endAbsence').get<Answer>()
    await refresh()
  },
}
