import type { SettingsEntry } from '@/account/settingsEntries.ts'
import { quorls } from '@/core/org/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { hasValue } from '@api/common.ts'
import { mdiSwapHorizontalBold } from '@mdi/js'
import { knowsGuests, mayInQuorl, quorlsWithFlavour } from '../flavours.ts'

/** Quorls whose reservation system or stay list the user may manage. */
export const pmsQuorls = () =>
  quorlsWithFlavour('housekeeping').filter(
    ({ ID }) =>
      (knowsGuests(ID) && mayInQuorl('housekeeping', ID, 'administrate')) ||
      (hasValue(quorls.get()?.[ID]?.hasStayList) && mayInQuorl('housekeeping', ID, 'manage')),
  )

export const pmsSettings = (): SettingsEntry[] =>
  pmsQuorls().length
    ? [
        {
          to: '/settings/pmsFields',
          icon: mdiSwapHorizontalBold,
          title: lang.t('Reservation system', 'housekeeping'),
          about: lang.t('What it says about guests and rooms', 'housekeeping'),
        },
      ]
    : []
