import { events } from '@/core/events.ts'
import { sendsMails } from '@/core/org/quorlGlobals.ts'
import { openActivity } from '@/core/links/openActivity.ts'
import { router } from '@/core/pages/router.ts'
import { announceItems } from '@/entries/announcements/announceItems.ts'
import { memorizeItems } from '@/entries/memorized/memorizeItems.ts'
import { pdfModal } from '@/entries/reports/pdfModal.ts'
import { useMuting } from '@/entries/useMuting.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { ArticleAnswer, ArticleRecord, ArticleVersion, LanguageGroupAnswer } from '@api/posts/articles.ts'
import {
  mdiCompare,
  mdiEmailOutline,
  mdiFilePdfBox,
  mdiHistory,
  mdiPencilOutline,
  mdiShieldAccountOutline,
  mdiTranslate,
  mdiTrashCanOutline,
} from '@mdi/js'
import { computed, type Ref } from 'vue'
import { articles } from './articles.ts'
import type { VersionSelection } from './ArticleVersionsCtrl.vue'
import { fullVersionNumber } from './versionNumber.ts'
import { languageName, languagesReady } from './languageNames.ts'

interface MenuContext {
  answer: Readonly<Ref<ArticleAnswer | undefined>>
  /** The version that the user is reading. */
  shown: Readonly<Ref<ArticleVersion | undefined>>
  reload(background?: boolean): unknown
  /** Call this when the article was deleted. `languages` are its translations, if they are known. */
  onDeleted(languages?: LanguageGroupAnswer['langGroup']): unknown
  show(selection: VersionSelection): void
}

export function useArticleMenu({ answer, shown, reload, onDeleted, show }: MenuContext) {
  const { run } = useBusy()
  const muting = useMuting(
    () => {
      const { article, currentUserRights } = answer.value ?? {}
      return (
        article && {
          path: 'article',
          name: { id: article.ID },
          roles: article.roles,
          canMute: Boolean(currentUserRights?.ignore),
        }
      )
    },
    () => reload(true),
  )

  async function showVersions(showsAll = false) {
    const { article, currentUserRights } = answer.value!
    const params = { article, mayDelete: currentUserRights.delete, showsAll }
    const selection = await openDialog(() => import('./ArticleVersionsCtrl.vue'), params).result.catch(() => undefined)
    if (selection) show(selection)
  }

  const compareToPrevious = (article: ArticleRecord) =>
    run(async () => {
      const { version } = article.curentVersion
      show({ comparison: await articles.compare(article, version - 1, version) })
    })

  const openLanguage = (article: ArticleRecord) =>
    run(async () => {
      const [{ langGroup }] = await Promise.all([articles.languages(article), languagesReady()])
      const translations = langGroup.filter(({ ID }) => String(ID) !== String(article.ID))
      const chosen = await chooseOption<(typeof translations)[number] | 'arrange'>(
        lang.t('Other languages', 'handbook'),
        [
          ...translations.map(one => ({
            value: one,
            text: lang.labelled(
              languageName(one.lang),
              one.currentUserRights.read ? one.curentVersion.title : lang.t('(no permission)', 'handbook'),
            ),
          })),
          ...(answer.value?.currentUserRights.edit
            ? [{ value: 'arrange' as const, text: lang.t('Link translations', 'handbook') }]
            : []),
        ],
      )
      if (chosen === 'arrange') await arrangeLanguages(article)
      else if (chosen?.currentUserRights.read) openActivity({ itemType: 'article', ID: chosen.ID })
    })
  async function arrangeLanguages(article: ArticleRecord) {
    const { result } = openDialog(() => import('./LanguageGroupModal.vue'), { article })
    const translations = await result.catch(() => undefined)
    await (translations ? leaveDeleted(article, translations) : reload())
  }
  async function leaveDeleted(article: ArticleRecord, languages?: LanguageGroupAnswer['langGroup']) {
    events.emit('itemRemoved', { item: article })
    await onDeleted(languages)
  }

  const remove = (article: ArticleRecord) =>
    run(async () => {
      const isSure = await confirmModal.askToDelete({
        headline: lang.t('Delete "%title"?', 'handbook', { '%title': article.curentVersion.title }),
        text: lang.t('Really delete this article for EVERYONE?', 'handbook'),
      })
      if (!isSure) return
      const { articleDeleted } = await articles.delete(article)
      await (articleDeleted ? leaveDeleted(article) : reload())
    })

  const items = computed((): MoreItem[] => {
    if (!answer.value) return []
    const { article, currentUserRights: may } = answer.value
    const { version, title, text = '' } = article.curentVersion
    const number = shown.value && fullVersionNumber(shown.value)
    const other = number && number !== fullVersionNumber(article.curentVersion) ? `/${number}` : ''
    return [
      may.edit &&
        article.hideEditAction !== 'Y' && {
          text: lang.t('Edit', 'handbook'),
          icon: mdiPencilOutline,
          run: () => router.push(`/handbooks/edit/${article.ID}`),
        },
      ...memorizeItems('article', article),
      (Boolean(article.langGroup) || may.edit) && {
        text: lang.t('Other languages', 'handbook'),
        icon: mdiTranslate,
        run: () => openLanguage(article),
      },
      version > 1 && {
        text: lang.t('Compare to previous version', 'handbook'),
        icon: mdiCompare,
        run: () => compareToPrevious(article),
      },
      fullVersionNumber(article.curentVersion) !== '1.0' && {
        text: lang.t('Show versions', 'handbook'),
        icon: mdiHistory,
        // Version 1 has no earlier versions, only minor changes, so list these, too.
        run: () => showVersions(version === 1),
      },
      ...muting.items.value,
      ...announceItems({ ...article, title, text }),
      sendsMails() && {
        text: lang.t('Send by e-mail', 'handbook'),
        icon: mdiEmailOutline,
        run: () => openDialog(() => import('./MailModal.vue'), { article }),
      },
      may.extract && {
        text: lang.t('Create PDF / Print', 'news'),
        icon: mdiFilePdfBox,
        run: () =>
          pdfModal.open({ kind: 'article', quorlID: article.quorlID, path: `handbook/pdf/${article.ID}${other}` }),
      },
      may.edit && {
        text: lang.t('Who may do what', 'news'),
        icon: mdiShieldAccountOutline,
        run: () => openDialog(() => import('../RightsModal.vue'), { path: `article.json/${article.ID}/rights` }),
      },
      may.delete && {
        text: lang.t('Delete', 'handbook'),
        icon: mdiTrashCanOutline,
        danger: true,
        run: () => remove(article),
      },
    ].filter(item => Boolean(item)) as MoreItem[]
  })
  return { items, mutedBy: muting.mutedBy, showVersions }
}
