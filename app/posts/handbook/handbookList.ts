import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { handbookCategories } from '@/core/org/trees.ts'
import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseQuorl } from '@/ui/create/createOffers.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { selectFilterField, orderFilterField, type FilterField } from '@/ui/list/filterFields.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import { mdiCloudDownloadOutline, mdiFileImportOutline, mdiFolderCogOutline, mdiFolderMoveOutline } from '@mdi/js'
import { postTemplates } from '../postTemplates.ts'
import { articleOffers, articleQuorls, handbookQuorls, wikiQuorls } from './articleOffers.ts'
import { isArticle, type HandbookItem } from './handbookItem.ts'
import { importArticles, type ImportOptions } from './import/importArticles.ts'

/**
 * The current category. It isn't shown among the filters: users open a category like a page, and leave it with the back
 * button.
 */
const categoryFilter = (): FilterField => ({
  params: { categoryID: '' },
  isSeparate: true,
  summary: ({ categoryID }) => (categoryID && handbookCategories.find(categoryID)?.name) || undefined,
})

function handbookMenu(categoryID?: string): MoreItem[] {
  const items: MoreItem[] = []
  if (handbookQuorls().some(({ ID }) => rights.hasAccess(ID, 'handbook', 'category'))) {
    items.push({
      text: lang.t('Categories', 'handbook'),
      icon: mdiFolderCogOutline,
      run: () => openDialog(() => import('./HandbookCategoryCtrl.vue'), { first: categoryID }),
    })
  }
  items.push(...postTemplates('article'))

  // Within a category, articles can only be imported into its own hotel.
  const currentQuorlID = categoryID && handbookCategories.getPath(categoryID)?.[0]?.quorlID
  const isTarget = (quorlID: Id) => !currentQuorlID || sameId(quorlID, currentQuorlID)
  const fileQuorls = articleQuorls().filter(isTarget)
  if (fileQuorls.length) {
    items.push({
      text: lang.t('Import web pages', 'handbook'),
      icon: mdiFileImportOutline,
      run: () => importInto(fileQuorls, 'files', categoryID),
    })
  }
  const wikiTargets = wikiQuorls().filter(isTarget)
  if (wikiTargets.length) {
    items.push({
      text: lang.t('Import from the wiki', 'handbook'),
      icon: mdiCloudDownloadOutline,
      run: () => importInto(wikiTargets, 'wiki', categoryID),
    })
  }
  return items
}

/** Imports articles into one of these hotels. If there are several, the user selects one. */
async function importInto(quorlIDs: Id[], type: ImportOptions['type'], categoryID?: Id) {
  const quorlID = await chooseQuorl(quorlIDs)
  if (quorlID !== undefined) await importArticles({ type, quorlID, categoryID })
}

/**
 * Whether the user may move articles or categories out of this category. For this, they have to be allowed to write
 * there, or to manage categories.
 */
function mayMoveFrom(categoryID?: string): boolean {
  // Only articles and categories can be moved, not whole handbooks.
  const isCategory = Number(categoryID) > 0
  if (!isCategory) return false
  const quorlID = handbookCategories.getPath(categoryID!)?.[0]?.quorlID ?? ''
  return articleOffers(categoryID).length > 0 || rights.hasAccess(quorlID, 'handbook', 'category')
}

/** Moves items of a category to another one, and opens it. Returns false if the user cancels. */
async function moveItems(items: HandbookItem[], categoryID: string): Promise<false | void> {
  const quorlID = handbookCategories.getPath(categoryID)?.[0]?.quorlID
  const dialog = openDialog(() => import('./MoveModal.vue'), { items, quorlID })
  const targetID = await dialog.result.catch(() => undefined)
  if (!targetID) return false
  void router.push(`/handbooks?categoryID=${targetID}`)
}

export const handbookList = (categoryID?: string): ListDescription<HandbookItem> => ({
  title: ucfirst(currentGlobals.value?.wording?.handbook || lang.t('Handbook', 'handbook')),
  type: 'article',
  url: 'handbook.json',
  items: 'results',
  module: 'handbooks',
  key: item => `${isArticle(item) ? 'article' : 'category'}${item.ID}`,
  search: { listingObj: true },
  filters: [
    categoryFilter(),
    orderFilterField({
      label: lang.t('Sort', 'handbook'),
      options: [
        { value: 'alphabetically', label: lang.t('A to Z', 'handbook') },
        { value: 'createTimeDesc', label: lang.t('Last Action', 'handbook') },
      ],
      otherwise: 'alphabetically',
    }),
    selectFilterField({
      name: 'sortFirst',
      label: lang.t('What comes first', 'handbook'),
      options: [
        { value: 'categoriesFirst', label: lang.t('Categories', 'handbook') },
        { value: 'articlesFirst', label: lang.t('Articles', 'handbook') },
      ],
      otherwise: 'categoriesFirst',
      inSummary: 'never',
    }),
  ],
  section: item => (isArticle(item) ? lang.t('Articles', 'handbook') : ''),
  empty: lang.t('Nothing here yet.', 'handbook'),
  create: articleOffers(categoryID),
  several: mayMoveFrom(categoryID)
    ? () => ({
        name: item => (isArticle(item) ? item.curentVersion.title : item.name),
        actions: [
          {
            text: lang.t('Move', 'handbook'),
            icon: mdiFolderMoveOutline,
            run: items => moveItems(items, categoryID!),
          },
        ],
      })
    : undefined,
  menu: () => handbookMenu(categoryID),
  rowHeight: 72,
})
