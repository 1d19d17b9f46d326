import type { SettingsEntry } from '@/account/settingsEntries.ts'
import { lang } from '@/i18n/lang.ts'
import { mdiSwapHorizontalBold } from '@mdi/js'
import { knowsGuests, mayInQuorl, worksQuorls } from '../flavours.ts'

/** The hotels whose reservation systems this person sets up. */
export const pmsQuorls = () =>
  worksQuorls('housekeeping').filter(({ ID }) => knowsGuests(ID) && mayInQuorl('housekeeping', ID, 'administrate'))

export const pmsSettings = (): SettingsEntry[] =>
  pmsQuorls().length
    ? [
        {
          to: '/settings/pmsFields',
          icon: mdiSwapHorizontalBold,
          title: lang.t('Reservation system', 'housekeeping'),
          about: lang.t('What it tells of guests and rooms', 'housekeeping'),
        },
      ]
    : []
