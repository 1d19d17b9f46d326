import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiFileClockOutline } from '@mdi/js'

/** Whether the user may schedule reports in any of their hotels. */
export const hasReports = (): boolean =>
  membership
    .getSortedQuorls()
    .some(
      ({ ID }) =>
        membership.hasProduct('reports', ID) &&
        Object.values(rights.of(ID) ?? {}).some(({ report }) => Boolean(report)),
    )

export const reportsMenu = (): MoreItem[] =>
  hasReports()
    ? [{ text: lang.t('Reports', 'header'), icon: mdiFileClockOutline, run: () => router.push('/reports') }]
    : []
