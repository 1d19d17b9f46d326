import { rights } from '@/core/house/rights.ts'
import { router } from '@/core/pages/router.ts'
import { membership } from '@/core/people/membership.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Flavour, WorkUnit } from '@api/operations/works/rooms.ts'
import { mdiFridgeOutline, mdiReceiptTextOutline } from '@mdi/js'
import { minibarReport } from './minibarReport.ts'

const may = (quorlID: Id, ...actions: string[]) =>
  membership.hasProduct('minibar', quorlID) && actions.some(action => rights.hasAccess(quorlID, 'minibar', action))

/** For the menu of a supervisor's day. */
export const minibarsMenu = ({ quorlID, flavour }: { quorlID: Id; flavour: Flavour }): MoreItem[] =>
  flavour === 'housekeeping'
    ? [
        ...(may(quorlID, 'administrate')
          ? [
              {
                text: lang.t('Minibars', 'housekeeping'),
                icon: mdiFridgeOutline,
                run: () => router.push(`/minibar/config/${quorlID}`),
              },
            ]
          : []),
        ...(may(quorlID, 'report', 'export', 'administrate')
          ? [
              {
                text: lang.t('Minibar report', 'housekeeping'),
                icon: mdiReceiptTextOutline,
                run: () => reportModal.open(minibarReport(quorlID)),
              },
            ]
          : []),
      ]
    : []

/** For the work in a room. */
export const minibarOfRoom = (quorlID: Id, { type, ID }: WorkUnit): MoreItem[] =>
  type === 'location' && may(quorlID, 'use')
    ? [
        {
          text: lang.t('Minibar', 'housekeeping'),
          icon: mdiFridgeOutline,
          run: () => router.push(`/minibar/${ID}`),
        },
      ]
    : []
