import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { manageTemplates, templateQuery } from '@/entries/templates/manageTemplates.ts'
import { templates } from '@/entries/templates/templates.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { PostKind } from '@api/posts.ts'
import { mdiFileDocumentEditOutline } from '@mdi/js'
import { createUrl } from './formUrls.ts'

/** Leads from a list to the templates of what it shows. */
export const templateItems = (kind: PostKind | 'article'): MoreItem[] =>
  templates.templatesEnabled(kind)
    ? [
        {
          text: lang.t('Manage templates', 'templates'),
          icon: mdiFileDocumentEditOutline,
          run: () =>
            manageTemplates(kind, currentGlobals.value?.ID ?? '', choice =>
              createUrl(kind, choice.quorlID ?? '', templateQuery(choice)),
            ),
        },
      ]
    : []
