import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { hasValue, type Id } from '@api/common.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'

/** Base path of the routes for housekeeping or preventive maintenance. */
export const flavourPath = (flavour: Flavour) => (flavour === 'ppm' ? '/ppm' : '/housekeeping')

export function flavourTitle(flavour: Flavour): string {
  if (flavour === 'ppm') return lang.t('Preventive maintenance', 'repairs')
  // Hotels can have their own name for housekeeping.
  return currentGlobals.value?.wording?.housekeeping || lang.t('Housekeeping', 'housekeeping')
}

/** Label of the search field for rooms or assets. */
export const searchLabel = (flavour: Flavour): string =>
  flavour === 'ppm' ? lang.t('Name', 'housekeeping') : lang.t('Room', 'housekeeping')

type Action = 'read' | 'readOther' | 'manage' | 'administrate' | 'report'

export const mayInQuorl = (flavour: Flavour, quorlID: Id, ...actions: Action[]) =>
  actions.some(action => rights.hasAccess(quorlID, flavour, action))

/** Whether the hotel's reservations are known. If not, every room counts as a departure every day. */
export const knowsGuests = (quorlID: Id) => hasValue(quorls.get()?.[quorlID]?.knowsGuests)

/** The hotels in which the user has access to housekeeping or maintenance. */
export const quorlsWithFlavour = (flavour: Flavour) =>
  membership.getSortedQuorls().filter(({ ID }) => {
    const hasAccess = mayInQuorl(flavour, ID, 'read', 'readOther', 'manage', 'administrate')
    return hasAccess && membership.hasProduct(flavour, ID)
  })

/** Whether the user may see everybody's work. */
export const canSeeAllWork = (flavour: Flavour, quorlID: Id) =>
  mayInQuorl(flavour, quorlID, 'readOther', 'manage', 'administrate')

/** The hotels in which the user may see everybody's work. */
export const overviewQuorls = (flavour: Flavour) =>
  quorlsWithFlavour(flavour).filter(({ ID }) => canSeeAllWork(flavour, ID))
