import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import { mdiFileClockOutline } from '@mdi/js'

/** Whether the user may schedule reports in any of their hotels. */
export const hasReports = (): boolean => membership.getSortedQuorls().some(({ ID }) => hasReportsIn(ID))

function hasReportsIn(quorlID: Id): boolean {
  if (!membership.hasProduct('reports', quorlID)) return false
  const rightsByModule = rights.of(quorlID) ?? {}
  return Object.values(rightsByModule).some(({ report }) => Boolean(report))
}

export function reportsMenu(): MoreItem[] {
  if (!hasReports()) return []
  return [{ text: lang.t('Reports', 'header'), icon: mdiFileClockOutline, run: () => router.push('/reports') }]
}
