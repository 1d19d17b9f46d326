import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { rights } from '@/core/house/rights.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiFileClockOutline } from '@mdi/js'

const mayReport = () =>
  Object.values(rights.of(currentGlobals.value?.ID ?? '') ?? {}).some(({ report }) => Boolean(report))

/** For whoever may have any reports come by themselves. */
export const reportsMenu = (): MoreItem[] =>
  mayReport()
    ? [{ text: lang.t('Reports', 'header'), icon: mdiFileClockOutline, run: () => router.push('/reports') }]
    : []
