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

type Translation = LanguageGroupAnswer['langGroup'][number]

interface MenuContext {
  answer: Readonly<Ref<ArticleAnswer | undefined>>
  /** The version that the user is reading. */
  shown: Readonly<Ref<ArticleVersion | undefined>>
  /** The article and its translations. Undefined if they aren't loaded. */
  languages: Readonly<Ref<LanguageGroupAnswer | undefined>>
  reload(background?: boolean): unknown
  /** Call this when the article was deleted. `translations` are its translations, if they are known. */
  onDeleted(translations?: Translation[]): unknown
  show(selection: VersionSelection): void
}

/** Returns what the menu of an article can do. A second tap has no effect until an action has ended. */
function useArticleActions({ answer, reload, onDeleted, show }: Omit<MenuContext, 'shown' | 'languages'>) {
  const { run } = useBusy()

  async function leaveDeleted(article: ArticleRecord, translations?: Translation[]) {
    events.emit('itemRemoved', { item: article })
    await onDeleted(translations)
  }

  async function arrangeLanguages(article: ArticleRecord) {
    const { result } = openDialog(() => import('./LanguageGroupModal.vue'), { article })
    // The dialog returns the other translations if the article itself was deleted there.
    const remainingTranslations = await result.catch(() => undefined)
    if (remainingTranslations) await leaveDeleted(article, remainingTranslations)
    // Don't wait for this: until then, the menu would ignore taps.
    else void reload()
  }

  return {
    /** Lists the versions, and shows what the user selects. With `showsAll`, the list includes minor changes. */
    async showVersions(showsAll = false) {
      const { article, currentUserRights } = answer.value!
      const params = { article, mayDelete: currentUserRights.delete, showsAll }
      const { result } = openDialog(() => import('./ArticleVersionsCtrl.vue'), params)
      const selection = await result.catch(() => undefined)
      if (selection) show(selection)
    },

    compareToPrevious: (article: ArticleRecord) =>
      run(async () => {
        const { version } = article.curentVersion
        show({ comparison: await articles.compare(article, version - 1, version) })
      }),

    /** Lets the user open a translation or, if they may edit the article, link translations. */
    openLanguage: (article: ArticleRecord) =>
      run(async () => {
        const [{ langGroup }] = await Promise.all([articles.languages(article), languagesReady()])
        const otherLanguages = langGroup.filter(({ ID }) => String(ID) !== String(article.ID))
        const mayArrange = Boolean(answer.value?.currentUserRights.edit)
        if (!otherLanguages.length && mayArrange) return arrangeLanguages(article)
        const choice = await chooseTranslation(otherLanguages, mayArrange)
        if (choice === 'arrange') await arrangeLanguages(article)
        else if (choice?.currentUserRights.read) openActivity({ itemType: 'article', ID: choice.ID })
      }),

    /** Deletes the article after confirmation, or requests its deletion if others have to approve it. */
    remove: (article: ArticleRecord) =>
      run(async () => {
        const isConfirmed = await confirmModal.askToDelete({
          headline: lang.t('Delete "%title"?', 'handbook', { '%title': article.curentVersion.title }),
          text: lang.t('Really delete this article for EVERYONE?', 'handbook'),
        })
        if (!isConfirmed) return
        const { articleDeleted } = await articles.delete(article)
        if (articleDeleted) await leaveDeleted(article)
        else await reload()
      }),
  }
}

/** Opens a printable file of a version. */
function print(article: ArticleRecord, version: ArticleVersion = article.curentVersion) {
  const versionNumber = fullVersionNumber(version)
  const isCurrent = versionNumber === fullVersionNumber(article.curentVersion)
  const path = `handbook/pdf/${article.ID}`
  return pdfModal.open({
    kind: 'article',
    quorlID: article.quorlID,
    // Without a version, the file contains the current one.
    path: isCurrent ? path : `${path}/${versionNumber}`,
  })
}

/** Returns the menu of an article's page, and the users who have muted the article. */
export function useArticleMenu({ answer, shown, languages, reload, onDeleted, show }: MenuContext) {
  const actions = useArticleActions({ answer, reload, onDeleted, show })
  const muting = useMuting(
    () => {
      const { article, currentUserRights } = answer.value ?? {}
      if (!article) return undefined
      return {
        path: 'article',
        name: { id: article.ID },
        roles: article.roles,
        canMute: Boolean(currentUserRights?.ignore),
      }
    },
    () => reload(true),
  )

  const items = computed((): MoreItem[] => {
    if (!answer.value) return []
    const { article, currentUserRights } = answer.value
    const { edit: mayEdit, extract: mayPrint, delete: mayDelete } = currentUserRights
    const { version, title, text = '' } = article.curentVersion
    const hasOtherVersions = fullVersionNumber(article.curentVersion) !== '1.0'
    // An article whose translations were all removed still has a `langGroup`.
    const isOnlyLanguage = !article.langGroup || languages.value?.langGroup.length === 1
    const offeredItems = [
      mayEdit &&
        article.hideEditAction !== 'Y' && {
          text: lang.t('Edit', 'handbook'),
          icon: mdiPencilOutline,
          run: () => router.push(`/handbooks/edit/${article.ID}`),
        },
      ...memorizeItems('article', article),
      (!isOnlyLanguage || mayEdit) && {
        text: lang.t('Other languages', 'handbook'),
        icon: mdiTranslate,
        run: () => actions.openLanguage(article),
      },
      version > 1 && {
        text: lang.t('Compare to previous version', 'handbook'),
        icon: mdiCompare,
        run: () => actions.compareToPrevious(article),
      },
      hasOtherVersions && {
        text: lang.t('Show versions', 'handbook'),
        icon: mdiHistory,
        // Version 1 has no earlier versions, only minor changes, so list these, too.
        run: () => actions.showVersions(version === 1),
      },
      ...muting.items.value,
      ...announceItems({ ...article, title, text }),
      sendsMails() && {
        text: lang.t('Send by e-mail', 'handbook'),
        icon: mdiEmailOutline,
        run: () => openDialog(() => import('./MailModal.vue'), { article }),
      },
      mayPrint && {
        text: lang.t('Create PDF / Print', 'news'),
        icon: mdiFilePdfBox,
        run: () => print(article, shown.value),
      },
      mayEdit && {
        text: lang.t('Permissions', 'news'),
        icon: mdiShieldAccountOutline,
        run: () => openDialog(() => import('../RightsModal.vue'), { path: `article.json/${article.ID}/rights` }),
      },
      mayDelete && {
        text: lang.t('Delete', 'handbook'),
        icon: mdiTrashCanOutline,
        danger: true,
        run: () => actions.remove(article),
      },
    ]
    return offeredItems.filter(item => Boolean(item)) as MoreItem[]
  })
  return { items, mutedBy: muting.mutedBy, showVersions: actions.showVersions }
}

/** Lets the user select a translation. Returns "arrange" if they want to link translations instead. */
function chooseTranslation(translations: Translation[], mayArrange: boolean) {
  const options: { value: Translation | 'arrange'; text: string }[] = translations.map(translation => {
    const { lang: languageID, currentUserRights, curentVersion } = translation
    const title = currentUserRights.read ? curentVersion.title : lang.t('(no permission)', 'handbook')
    return { value: translation, text: lang.labelled(languageName(languageID), title) }
  })
  if (mayArrange) options.push({ value: 'arrange', text: lang.t('Link translations', 'handbook') })
  return chooseOption(lang.t('Other languages', 'handbook'), options)
}
