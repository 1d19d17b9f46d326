import { ajax } from '@/core/ajax.ts'
import { appHistory } from '@/core/appHistory.ts'
import { getItemURL } from '@/core/entryTypes.ts'
import { quorls } from '@/core/quorls.ts'
import { failureText } from '@/core/refusal.ts'
import { rights } from '@/core/rights.ts'
import { router } from '@/core/router.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { handbookCategories } from '@/core/trees.ts'
import { user } from '@/core/user.ts'
import { formFiles } from '@/entries/form/formFiles.ts'
import { formOpening, givenToForm } from '@/entries/form/formOpening.ts'
import { useEditLock } from '@/entries/form/useEditLock.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { usualTemplate, type ContentRole } from '@/entries/form/useFormContent.ts'
import { useReadersHint } from '@/entries/form/useReadersHint.ts'
import { templates } from '@/entries/templates/templates.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { useForm } from '@/ui/inputs/useForm.ts'
import type { ArticleAnswer, ArticleRecord, ArticleVersion, SaveArticleAnswer } from '@api/articles.ts'
import type { Id } from '@api/common.ts'
import type { TemplateOptions, TemplateRecord } from '@api/templates.ts'
import { ref, shallowRef, watch } from 'vue'
import { articleFields } from './articleFields.ts'
import { following, newArticleForm, type ArticleForm } from './articleForm.ts'
import { fromArticle, toRequest, type SaveContext } from './articleRequest.ts'

/** An article that was read or saved, and the version that is written on. */
interface Known {
  article: ArticleRecord
  version: ArticleVersion
}

const copyOf = (form: ArticleForm): ArticleForm => ({
  ...form,
  readers: [...form.readers],
  editors: [...form.editors],
  notified: [...form.notified],
})

/** Writing and changing handbook articles. */
export function useArticleForm() {
  const given = givenToForm()
  const opened = formOpening<SaveArticleAnswer>(given)
  const changedID: Id | undefined = given.articleID
  const quorlID = ref<Id>(opened.quorlID ?? '')
  const template = shallowRef<TemplateRecord>()
  const files = formFiles('article/attachement', () => ({ quorlID: quorlID.value }))
  const leave = () => appHistory.goBack() || router.replace('/handbooks')
  const lock = useEditLock(leave)

  /** What stays as it is with a save. */
  type Kept = Pick<ArticleRecord, 'categoryID' | 'langGroup' | 'templateID' | 'versionDeletionDays' | 'rights'>
  const kept = shallowRef<Partial<Kept>>({})
  const readersHint = ref('')
  const form = useForm<ArticleForm>(newArticleForm(), values =>
    articleFields(values, {
      quorlID: quorlID.value,
      isNew: !changedID,
      hasFiles: files.uploadApi.value.uploaded.some(({ hidden }) => !hasValue(hidden)),
      choosesReaders: changedID
        ? Boolean(kept.value.rights)
        : ['administrate', 'private'].some(right => rights.hasAccess(quorlID.value, 'handbook', right)),
      readersHint: readersHint.value,
      hasReview: user.hasProduct('articleReview', quorlID.value),
      needsComment: quorls.get()?.[quorlID.value]?.versionCommentsRequired === 'Y',
    }),
  )
  const { values } = form
  useReadersHint('handbook', readersHint, () => values.readBase === 2 && { quorlID: quorlID.value })
  watch(
    () => copyOf(values),
    (now, before) => form.changed && Object.assign(values, following(now, before)),
  )

  /** The files of whatever this form is saved to, by its number. */
  const filesThere = new Map<string, ArticleVersion['attachements']>()
  function know(article: ArticleRecord, mayEdit = true): Known {
    const version = (mayEdit && article.pendingVersion) || article.curentVersion
    filesThere.set(String(article.ID), version.attachements)
    return { article, version }
  }
  const read = async (ID: Id, background = true) =>
    ajax(`article.json/${ID}`, { params: background ? { background } : {} }).get<ArticleAnswer>(false)

  /** The top of the handbook counts as none. */
  const categoryItem = (ID?: Id) => (ID ? handbookCategories.getSearchInputValue(ID) : undefined)

  async function valuesOf({ article, version }: Known): Promise<ArticleForm> {
    await handbookCategories.ready().catch(() => undefined)
    return fromArticle(article, version, categoryItem(article.categoryID))
  }

  async function openEntry() {
    const answer = await read(changedID!, false)
    const { approve, administrate, edit } = answer.currentUserRights
    const known = know(answer.article, approve || administrate || edit)
    const { article, version } = known
    quorlID.value = article.quorlID
    kept.value = article
    form.fill(await valuesOf(known))
    files.begin(version, { articleID: article.ID })
    void lock.take({ itemType: 'article', itemID: article.ID, quorlID: article.quorlID }, answer.isLocked)
  }

  /** Her inputs give way to those of the template of another category. */
  let overwrites = false
  async function fill(known: Known, role: ContentRole) {
    const { article, version } = known
    if (role !== 'template') quorlID.value = article.quorlID
    const { category, lang: language, ...content } = await valuesOf(known)
    const found: Partial<ArticleForm> = {
      ...content,
      ...((category.length || role !== 'template') && !overwrites && { category }),
      ...(language && !given.lang && { lang: language }),
    }
    if (overwrites) form.replace(found)
    else form.fill(found)
    if (role === 'template') await files.beginTemplate(version)
    else files.begin(version, role === 'itself' ? { articleID: article.ID } : undefined)
  }

  async function begin() {
    await Promise.all([handbookCategories.ready(), rights.ready()]).catch(() => undefined)
    const category = categoryItem(given.categoryID)
    form.fill({
      ...(category && { category: [category] }),
      lang: given.lang ?? quorls.get()?.[quorlID.value]?.language ?? null,
    })
  }

  const templateOf = ([category]: ArticleForm['category']) =>
    (category?.ID && handbookCategories.findDefaultTemplateID(category.ID)) || undefined

  async function store(target: Pick<SaveContext, 'role' | 'changedID'>): Promise<SaveArticleAnswer> {
    const { role, changedID: ID } = target
    const isOwn = Boolean(ID) && role !== 'draft'
    const { categoryID, langGroup, versionDeletionDays, templateID } = kept.value
    const request = toRequest(values, {
      ...target,
      quorlID: quorlID.value,
      langGroup: role === 'template' ? undefined : (given.langGroup ?? langGroup),
      topID: categoryID && handbookCategories.getPath(categoryID)?.[0]?.ID,
      versionDeletionDays: versionDeletionDays ?? null,
      templateID: template.value?.ID ?? templateID ?? usualTemplate('article', quorlID.value),
      ticket: await files.ticketFor(isOwn, filesThere.get(String(ID))),
      isCopy: Boolean(changedID),
    })
    return ajax(ID ? `article/change/${ID}` : 'article/create').post<SaveArticleAnswer>(request, !role)
  }

  async function storeContent(role: 'draft' | 'template', former?: Pick<TemplateRecord, 'itemID'>) {
    const { article } = await store({ role, changedID: former?.itemID })
    const options: TemplateOptions = role === 'draft' && changedID ? { isEdit: true, originalPostID: changedID } : {}
    return {
      itemID: article.ID,
      quorlID: article.quorlID,
      options,
      content: { ...article, ...know(article), title: values.title },
    }
  }

  const isChanged = () => form.changed || files.uploadApi.value.ticket !== null

  /** What is easily overlooked is asked about first. */
  function isMeant(): Promise<boolean> | boolean {
    if (changedID) {
      if (isChanged()) return true
      return confirmModal.ask({
        headline: lang.t('Nothing has changed', 'handbook'),
        text: lang.t('Shall it be saved as a new version all the same?', 'handbook'),
        yes: lang.t('Save', 'handbook'),
      })
    }
    if (values.category.length) return true
    return confirmModal.ask({
      headline: lang.t('No category', 'handbook'),
      text: lang.t(
        'Warning! This article doesnt have a category selected. Do you want to save it to the main category?',
        'handbook',
      ),
      yes: lang.t('Save in main category', 'handbook'),
    })
  }

  const entryForm = useEntryForm<Known, SaveArticleAnswer>({
    files,
    opened,
    isChange: Boolean(changedID),
    kind: 'article',
    quorlID: () => quorlID.value,
    usualTemplate: () => templateOf(values.category),
    template,
    titles: () => [lang.t('New article', 'handbook'), lang.t('Edit article', 'handbook')],
    entryTitle: () => values.title,
    place: () => quorls.getName(quorlID.value),
    saveText: () => lang.t('Save', 'handbook'),
    createText: () => lang.t('Save', 'handbook'),
    isChanged,
    snapshot: () => JSON.stringify([values, files.uploadApi.value.uploaded.map(({ ID }) => ID)]),
    begin,
    openEntry,
    read: async ID => know((await read(ID)).article),
    fill,
    savedTime: ({ article }) => article.lastChange,
    storeContent,
    async save(isOwn) {
      if (!form.check() || !(await isMeant())) return undefined
      return files.whenThere(() => form.submit(() => store({ changedID: isOwn ? undefined : changedID })))
    },
    entryOf({ article }) {
      return { item: article, url: getItemURL({ itemType: 'article', ID: article.ID }) }
    },
    leave,
  })

  watch(
    () => values.category,
    async (now, before) => {
      const next = templateOf(now)
      if (changedID || !entryForm.isReady.value || !form.changed || !next || sameId(next, templateOf(before))) return
      const overwrite = await confirmModal.ask({
        headline: lang.t('Switch category', 'handbook'),
        text: lang.t(
          'You have changed the category to another one that has a different default template. Do you want to load the content of this default template? Warning! In that case, all your inputs will be overwritten!',
          'templates',
        ),
        yes: lang.t('Overwrite inputs with default template', 'handbook'),
        no: lang.t('Keep inputs', 'handbook'),
        danger: true,
      })
      if (!overwrite) return
      overwrites = true
      try {
        await entryForm.applyTemplate((await templates.getTemplateByID(next)).template)
      } catch (failure) {
        form.refusal.value = failureText(failure)
      } finally {
        overwrites = false
      }
    },
  )

  return { ...entryForm, form, uploadApi: files.uploadApi }
}
