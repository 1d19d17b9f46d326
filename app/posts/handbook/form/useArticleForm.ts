import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { handbookCategories } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorText } from '@/core/requests/errors.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { openingParams } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { hotelTemplateID } from '@/entries/form/useFormTemplate.ts'
import { templates } from '@/entries/templates/templates.ts'
import { liveCatalog } from '@/i18n/catalog.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { isEmpty } from '@/ui/forms/formFields.ts'
import { useReadersHint } from '@/ui/people/useReadersHint.ts'
import type { ArticleAnswer, ArticleRecord, ArticleVersion, SaveArticleAnswer } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'
import { ref, watch } from 'vue'
import { usedTags } from '@/entries/usedTags.ts'
import { versionToShow } from '../versionToShow.ts'
import { articleFields } from './articleFields.ts'
import { consequencesOf, newArticleForm, type ArticleForm } from './articleForm.ts'
import { fromArticle, toRequest } from './articleRequest.ts'

/** An article, together with the version that the form edits. */
type WrittenArticle = ArticleRecord & { version: ArticleVersion }

const snapshotOf = (form: ArticleForm): ArticleForm => ({
  ...form,
  readers: [...form.readers],
  editors: [...form.editors],
  notified: [...form.notified],
})

/** Returns the ID of the handbook's root category that contains this category. */
const topOf = (ID?: Id) => (ID ? handbookCategories.getPath(ID)?.[0]?.ID : undefined)
/** Returns the default template of the selected category. */
function templateOf([category]: ArticleForm['category']): Id | undefined {
  if (!category?.ID) return undefined
  return handbookCategories.findDefaultTemplateID(category.ID) || undefined
}

/** Asks before saving an article, since the user may have forgotten a change. */
const askUnchanged = () =>
  confirmModal.ask({
    headline: lang.t('Nothing has changed', 'handbook'),
    text: lang.t('Save it as a new version anyway?', 'handbook'),
    yes: lang.t('Save', 'handbook'),
  })
const askWithoutCategory = () =>
  confirmModal.ask({
    headline: lang.t('No category', 'handbook'),
    text: lang.t(
      'Warning! This article doesnt have a category selected. Do you want to save it to the main category?',
      'handbook',
    ),
    yes: lang.t('Save in main category', 'handbook'),
  })

const askWhetherToOverwrite = () =>
  confirmModal.ask({
    headline: lang.t('Switch category', 'handbook'),
    text: lang.t(
      'You have changed the category to another one that has a different default template. Do you want to load the content of this default template? Warning! In that case, all your inputs will be overwritten!',
      'templates',
    ),
    yes: lang.t('Overwrite inputs with default template', 'handbook'),
    no: lang.t('Keep inputs', 'handbook'),
    danger: true,
  })

/** Form that creates and edits handbook articles. */
export function useArticleForm() {
  const formParams = openingParams()
  const changed: Id | undefined = formParams.articleID
  const readersHint = ref('')
  const tags = usedTags('handbook')

  const article = useEntryForm<ArticleForm, WrittenArticle, SaveArticleAnswer & Partial<ArticleAnswer>>({
    word: () => 'article',
    lockedAs: 'article',
    templateKind: () => 'article',
    filesPath: 'article/attachement',
    titles: () => [lang.t('New article', 'handbook'), lang.t('Edit article', 'handbook')],
    hasNoRecipients: true,
    changed,
    empty: newArticleForm(),

    fields: (values, { quorlID: { value: quorlID }, entry, files }) =>
      articleFields(values, {
        quorlID,
        isNew: !changed,
        ownCategoryID: entry.value?.categoryID,
        topID: topOf(entry.value?.categoryID),
        hasFiles: files.hasVisibleFiles(),
        // The server sends the permissions of an article only to users who may change them.
        choosesReaders: changed ? Boolean(entry.value?.rights) : mayChooseReadersIn(quorlID),
        readersHint: readersHint.value,
        hasReview: membership.hasProduct('articleReview', quorlID),
        needsComment: quorls.get()?.[quorlID]?.versionCommentsRequired === 'Y',
        usedTags: tags,
      }),

    async fillNew({ form, quorlID }) {
      await handbookCategories.readyWith(formParams.categoryID).catch(() => undefined)
      const category = handbookCategories.getFormItem(formParams.categoryID)
      if (category) form.fill({ category: [category] })
      const defaultLanguage = quorls.get()?.[quorlID.value]?.language || liveCatalog.value.id
      form.fill({ lang: formParams.lang ?? defaultLanguage, langGroup: formParams.langGroup ?? null })
    },
    defaultTemplate: ({ category }) => templateOf(category),

    read: (ID, background) =>
      ajax(`article.json/${ID}`, { quiet: true, params: background ? { background } : {} }).get<ArticleAnswer>(),
    stored: ID => ajax(`article.json/${ID}`).getStored<ArticleAnswer>(),
    entryIn(answer) {
      const { article } = answer
      // Edit the version that the user has just read, which may still be waiting for approval.
      const version = versionToShow(answer, user.get()?.ID)
      return { entry: { ...article, version }, files: version, savedTime: article.lastChange }
    },
    async valuesOf(entry, { source, options, replaces }) {
      const { version, pendingVersion, categoryID } = entry
      await handbookCategories.readyWith(categoryID).catch(() => undefined)
      const isTemplate = source === 'template'
      // If a template is used for a new article, its category may be one that the author can't access.
      const { getFormItem, getSearchInputValue } = handbookCategories
      const initialCategory = isTemplate ? getSearchInputValue(categoryID) : getFormItem(categoryID)
      const { category, lang, langGroup, ...content } = fromArticle(entry, version, initialCategory)

      const values: Partial<ArticleForm> = content
      if (source === 'itself') values.langGroup = langGroup
      // Don't copy the comment on the version: a new version needs a new one.
      const continuesVersion = source === 'draft' || version === pendingVersion
      if (continuesVersion) values.comments = version.comments ?? ''
      // A template without a category keeps the selected one. So does a template that was loaded for that category.
      const keepsCategory = replaces || (isTemplate && !category.length)
      if (!keepsCategory) values.category = category
      // The language in the address is that of a new translation, so no template replaces it.
      const keepsLanguage = isTemplate && formParams.lang
      if (lang && !keepsLanguage) values.lang = lang
      return { ...values, ...options.tmFields }
    },
    isPersonal: ({ version }, name) => version.approval === 'declined' && ['title', 'text', 'tags'].includes(name),
    options: ({ langGroup, isSmall }, role) => (role === 'draft' ? { tmFields: { langGroup, isSmall } } : {}),

    request(values, saving, { entry }) {
      const { categoryID, versionDeletionDays = null } = entry.value ?? {}
      const body = toRequest(values, {
        ...saving,
        topID: topOf(categoryID),
        versionDeletionDays,
        templateID: saving.templateID ?? hotelTemplateID('article', saving.quorlID),
        isCopy: Boolean(changed),
      })
      return { path: saving.changed ? `article/change/${saving.changed}` : 'article/create', body }
    },
    topics: () => [
      { leads: ['readBase'], rest: ['readers'] },
      { leads: ['editBase'], rest: ['editors'] },
    ],
    editUrl: ({ ID }) => `/handbooks/edit/${ID}`,
    async submit({ form, files, editConflicts }, send) {
      if (!form.check()) return undefined
      if (changed) {
        // Files that were restored from a draft count as changes, too.
        const previousFiles = editConflicts.known.value?.found.files.attachements.map(({ ID }) => ID)
        const hasSameFiles = previousFiles?.join() === files.fileIDs().join()
        const isUnchanged = !editConflicts.touched().length && hasSameFiles
        if (isUnchanged && !(await askUnchanged())) return undefined
      } else {
        const lacksCategory = form.fieldOf('category') && !form.values.category.length
        if (lacksCategory && !(await askWithoutCategory())) return undefined
      }
      return form.submit(send)
    },
  })

  const { form, quorlID, isReady, applyTemplate } = article
  const { values } = form
  useReadersHint('handbook', readersHint, () => values.readBase === 2 && { quorlID: quorlID.value })
  watch(
    () => snapshotOf(values),
    (now, before) => {
      const isUserInput = form.changed && !form.isRestoring
      if (isUserInput) Object.assign(values, consequencesOf(now, before))
    },
  )
  watch(
    () => values.category,
    async (category, previousCategory) => {
      const templateID = templateOf(category)
      const isUserInput = isReady.value && form.changed && !form.isRestoring
      if (changed || !isUserInput) return
      if (!templateID || sameId(templateID, templateOf(previousCategory))) return
      const isBlank = isEmpty(values.title) && isEmpty(values.text) && !article.files.hasVisibleFiles()
      // A blank article keeps its other input, such as tags and readers, so there is nothing to ask.
      const replaces = !isBlank
      if (replaces && !(await askWhetherToOverwrite())) return
      try {
        const { template } = await templates.getTemplateByID(templateID)
        await applyTemplate(template, { replaces })
      } catch (failure) {
        form.refusal.value = errorText(failure)
      }
    },
  )
  return article
}

/** Whether the user may select who reads a new article in this hotel. */
const mayChooseReadersIn = (quorlID: Id) =>
  ['administrate', 'private'].some(right => rights.hasAccess(quorlID, 'handbook', right))
