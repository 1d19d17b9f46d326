import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiNfcVariant } from '@mdi/js'

/** Where the signed-in person hangs up tags. */
export const tagPlaces = () => quorls.getArray().filter(({ ID }) => rights.hasAccess(ID, 'tag', 'edit'))

/** For whoever looks after what tags hang at. */
export const tagsMenu = (): MoreItem[] =>
  tagPlaces().length
    ? [
        {
          text: lang.t('Write smart tags', 'mobileTags'),
          icon: mdiNfcVariant,
          run: () => router.push('/mobileTagMultiCreate'),
        },
      ]
    : []
