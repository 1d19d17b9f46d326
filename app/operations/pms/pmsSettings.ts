import type { SettingsEntry } from '@/account/settingsEntries.ts'
import { quorls } from '@/core/org/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { hasValue } from '@api/common.ts'
import { mdiSwapHorizontalBold } from '@mdi/js'
import { knowsGuests, mayInQuorl, quorlsWithFlavour } from '../flavours.ts'

/** Quorls whose reservation system or stay list the user may manage. */
export const pmsQuorls = () =>
  quorlsWithFlavour('housekeeping').filter(({ ID }) => {
    const hasStayList = hasValue(quorls.get()?.[ID]?.hasStayList)
    if (hasStayList && mayInQuorl('housekeeping', ID, 'manage')) return true
    return knowsGuests(ID) && mayInQuorl('housekeeping', ID, 'administrate')
  })

export function pmsSettings(): SettingsEntry[] {
  if (!pmsQuorls().length) return []
  return [
    {
      to: '/settings/pmsFields',
      icon: mdiSwapHorizontalBold,
      title: lang.t('Reservation system', 'housekeeping'),
      about: lang.t('What it tells the app about guests and rooms', 'housekeeping'),
    },
  ]
}
