import { handbookCategories } from '@/core/org/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import type { ArticleBase } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import { needsApprovalIn, maySaveIn, needsOthersApproval } from '../categoryRights.ts'
import { articleLanguages } from '../languageNames.ts'
import type { ArticleForm } from './articleForm.ts'

export interface FieldContext {
  quorlID: Id
  isNew: boolean
  /** The current category. Editors of the article may leave it there, even if the category doesn't let them write. */
  ownCategoryID?: Id
  /** ID of the handbook's root category, which contains articles without a category. */
  topID?: Id
  hasFiles: boolean
  /** Whether the user may select who reads and edits the article. */
  choosesReaders: boolean
  /** Hint that says who can read the article even if it is only for selected people. */
  readersHint: string
  hasReview: boolean
  needsComment: boolean
  usedTags: () => string[] | undefined
}

function categoryField(
  { category: [selected] }: ArticleForm,
  { quorlID, ownCategoryID }: FieldContext,
): FormField<ArticleForm> {
  const needsApproval = selected?.ID && needsOthersApproval(selected.ID)
  return {
    name: 'category',
    type: 'tree',
    label: lang.t('Category', 'handbook'),
    tree: handbookCategories,
    quorlID,
    hint: needsApproval ? lang.t('Articles in this category need approval.', 'handbook') : undefined,
    check([category]) {
      if (!category?.ID || sameId(category.ID, ownCategoryID)) return undefined
      return maySaveIn(category.ID)
        ? undefined
        : lang.t('You don’t have permission to write in this category.', 'handbook')
    },
  }
}

/** The options for who may read or edit an article. The values are those of `ArticleBase`. */
const baseOptions = (): FieldOption<ArticleBase>[] => [
  { value: 5, label: lang.t('Same people as in the category', 'handbook') },
  { value: 3, label: lang.t('These and others', 'handbook') },
  { value: 2, label: lang.t('Only some', 'templates') },
]

/** Returns the fields for who may read and edit an article. */
function permissionFields(
  { readBase, editBase }: ArticleForm,
  { quorlID, choosesReaders, readersHint }: FieldContext,
): (FormField<ArticleForm> | false)[] {
  if (!choosesReaders) return []
  const people = {
    type: 'people' as const,
    quorlID,
    exclusionStates: [areas.article.lock],
    groupsWithoutUsers: true,
    required: true,
  }
  const options = baseOptions()
  return [
    {
      name: 'readBase',
      type: 'radio',
      label: lang.t('Who can read it?', 'news'),
      hint: readBase === 2 ? readersHint : undefined,
      options,
    },
    readBase < 5 && { ...people, name: 'readers', label: lang.t('People and groups who can read', 'handbook') },
    { name: 'editBase', type: 'radio', label: lang.t('Who can make changes?', 'handbook'), options },
    editBase < 5 && { ...people, name: 'editors', label: lang.t('People and groups who can write', 'handbook') },
  ]
}

const notificationFields = (
  { notifies }: ArticleForm,
  { quorlID }: FieldContext,
): (FormField<ArticleForm> | false)[] => [
  { name: 'notifiesCreator', type: 'flag', label: lang.t('The author', 'handbook') },
  { name: 'notifiesEditors', type: 'flag', label: lang.t('All editors', 'handbook') },
  {
    name: 'notifies',
    type: 'radio',
    label: lang.t('Who else?', 'handbook'),
    options: [
      { value: 'none', label: lang.t('Nobody', 'handbook') },
      { value: 'everyone', label: lang.t('Everybody', 'handbook') },
      { value: 'individualSelection', label: lang.t('Some people', 'news') },
    ],
  },
  notifies === 'individualSelection' && {
    name: 'notified',
    type: 'people',
    quorlID,
    exclusionStates: [areas.article.lock],
    label: lang.t('Which people?', 'news'),
    required: true,
  },
]

const days = [7, 14, 30, 60, 90, 180]
const years = [1, 2, 3]
const intervals = (): FieldOption[] => [
  { value: null, label: lang.t('No review needed', 'handbook') },
  ...days.map(count => ({
    value: count,
    label: lang.tn('1 day', '%number days', count, 'admin', { '%number': count }),
  })),
  ...years.map(count => ({
    value: 365 * count,
    label: lang.tn('1 year', '%number years', count, 'admin', { '%number': count }),
  })),
]

/** Returns the fields that the form of an article may have, with their validation, in the order of the page. */
export function articleFields(values: ArticleForm, context: FieldContext): FormEntry<ArticleForm>[] {
  const { quorlID, isNew, topID, hasFiles, hasReview, needsComment, usedTags } = context
  const hasCategories = values.category.length > 0 || handbookCategories.get(quorlID)?.children?.length !== 0
  return [
    { name: 'title', type: 'text', label: lang.t('Title', 'tasks'), required: true, maxlength: 250 },
    // Leave out the category if the handbook has none yet.
    hasCategories && categoryField(values, context),
    { name: 'text', type: 'slot', label: lang.t('Text', 'news'), required: !hasFiles },
    !isNew && {
      name: 'comments',
      type: 'longText',
      label: lang.t('What has changed?', 'handbook'),
      required: needsComment,
      maxlength: 5000,
    },
    // If changes in this category need approval, they always become a new version, so don't offer this option.
    !isNew &&
      !needsApprovalIn(values.category[0]?.ID ?? topID) && {
        name: 'isSmall',
        type: 'flag',
        label: lang.t('Only a small change', 'handbook'),
        hint: lang.t('Nobody gets notified, and nobody has to read it again.', 'handbook'),
      },
    ...permissionFields(values, context),
    ...notificationFields(values, context),
    { name: 'tags', type: 'tags', known: usedTags, label: lang.t('Tags', 'tasks') },
    {
      name: 'lang',
      type: 'choice',
      label: lang.t('Language', 'handbook'),
      options: articleLanguages().map(({ ID, name }) => ({ value: ID, label: name })),
    },
    hasReview && {
      name: 'reviewInterval',
      type: 'choice',
      label: lang.t('Review again after', 'handbook'),
      options: intervals(),
    },
  ]
}
