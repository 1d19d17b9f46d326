/*
 * Builds the menu items that lead to minibar pages and to the minibar report. Both exported
 * functions return an empty list when nothing applies, so callers can add the result to a menu
 * without a check. What is shown depends on the product and the user's rights.
 */
import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { membership } from '@/core/people/membership.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Flavour, WorkUnit } from '@api/operations/works/rooms.ts'
import { mdiFridgeOutline, mdiReceiptTextOutline } from '@mdi/js'
import { minibarReport } from './minibarReport.ts'

/**
 * One of the actions is enough, but the product is needed in any case.
 */
const hasRight = (quorlID: Id, ...actions: string[]) =>
  membership.hasProduct('minibar', quorlID) && actions.some(action => rights.hasAccess(quorlID, 'minibar', action))

/** Menu items in the room overview for users who manage minibars. */
export function minibarsMenu({ quorlID, flavour }: { quorlID: Id; flavour: Flavour }): MoreItem[] {
  if (flavour !== 'housekeeping') return []
  const items: MoreItem[] = []
  if (hasRight(quorlID, 'administrate')) {
    items.push({
      text: lang.t('Minibars', 'housekeeping'),
      icon: mdiFridgeOutline,
      run: () => router.push(`/minibar/config/${quorlID}`),
    })
  }
  // With only "report" or "export", the user gets this item alone; "administrate" gives both.
  if (hasRight(quorlID, 'report', 'export', 'administrate')) {
    items.push({
      text: lang.t('Minibar report', 'housekeeping'),
      icon: mdiReceiptTextOutline,
      // The report is created on the tap, since `minibarReport` starts loading rooms as soon as it
      // is called.
      run: () => reportModal.open(minibarReport(quorlID)),
    })
  }
  return items
}

/** Menu item that opens the minibar, on the page of a room. */
export function minibarOfRoom(quorlID: Id, { type, ID }: WorkUnit): MoreItem[] {
  if (type !== 'location' || !hasRight(quorlID, 'use')) return []
  return [
    {
      text: lang.t('Minibar', 'housekeeping'),
      icon: mdiFridgeOutline,
      run: () => router.push(`/minibar/${ID}`),
    },
  ]
}
