import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiNfcVariant } from '@mdi/js'

/** Hotels in which the user may set up tags. */
export const tagQuorls = () => quorls.getArray().filter(({ ID }) => rights.hasAccess(ID, 'tag', 'edit'))

/** Menu item for users who may set up tags. */
export function tagsMenu(): MoreItem[] {
  if (!tagQuorls().length) return []
  return [
    {
      text: lang.t('Write smart tags', 'mobileTags'),
      icon: mdiNfcVariant,
      run: () => router.push('/mobileTagMultiCreate'),
    },
  ]
}
