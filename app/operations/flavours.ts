import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { hasValue, type Id } from '@api/common.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'

/** The route base of a flavour. */
export const getUrlBaseForBasicSettingsType = (flavour: Flavour) => (flavour === 'ppm' ? '/ppm' : '/housekeeping')

export const flavourTitle = (flavour: Flavour): string =>
  flavour === 'ppm'
    ? lang.t('Preventive maintenance', 'repairs')
    : currentGlobals.value?.wording?.housekeeping || lang.t('Housekeeping', 'housekeeping')

/** What one searches rooms and machines by. */
export const searchedName = (flavour: Flavour): string =>
  flavour === 'ppm' ? lang.t('Name', 'housekeeping') : lang.t('Room', 'housekeeping')

type Action = 'read' | 'readOther' | 'manage' | 'administrate' | 'report'

export const mayInQuorl = (flavour: Flavour, quorlID: Id, ...actions: Action[]) =>
  actions.some(action => rights.hasAccess(quorlID, flavour, action))

/** Whether a reservation system or a list tells who stays, comes and leaves. Otherwise each room is a departure each day. */
export const knowsGuests = (quorlID: Id) => hasValue(quorls.get()?.[quorlID]?.knowsGuests)

/** The quorls in which this person has anything to do with it. */
export const worksQuorls = (flavour: Flavour) =>
  membership
    .getSortedQuorls()
    .filter(
      ({ ID }) =>
        membership.hasProduct(flavour, ID) && mayInQuorl(flavour, ID, 'read', 'readOther', 'manage', 'administrate'),
    )

/** Whether she sees more than her own works. */
export const mayOverlook = (flavour: Flavour, quorlID: Id) =>
  mayInQuorl(flavour, quorlID, 'readOther', 'manage', 'administrate')

/** The quorls of which she sees the whole day. */
export const overviewQuorls = (flavour: Flavour) => worksQuorls(flavour).filter(({ ID }) => mayOverlook(flavour, ID))
