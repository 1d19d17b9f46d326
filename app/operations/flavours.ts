import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { rights } from '@/core/house/rights.ts'
import { membership } from '@/core/house/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Flavour } from '@api/works/rooms.ts'

/** The route base of a flavour. */
export const getUrlBaseForBasicSettingsType = (flavour: Flavour) => (flavour === 'ppm' ? '/ppm' : '/housekeeping')

export const flavourTitle = (flavour: Flavour): string =>
  flavour === 'ppm'
    ? lang.t('Preventive maintenance', 'repairs')
    : currentGlobals.value?.wording?.housekeeping || lang.t('Housekeeping', 'housekeeping')

type Action = 'read' | 'readOther' | 'manage' | 'administrate' | 'report'

export const mayInQuorl = (flavour: Flavour, quorlID: Id, ...actions: Action[]) =>
  actions.some(action => rights.hasAccess(quorlID, flavour, action))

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
