import { freeTag, recipientItems, recipientsToJson, type TagInputItem } from '@/core/people/recipients.ts'
import type { SaveDetails } from '@/entries/form/entryFormKind.ts'
import type { ArticleNotify, ArticleRecord, ArticleVersion, SaveArticleRequest } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'
import { newArticleForm, type ArticleForm } from './articleForm.ts'

/** Data that a request to save an article needs in addition to the form values. */
export interface SaveContext extends SaveDetails {
  /** ID of the handbook's root, where articles are saved that were removed from their category. */
  topID?: Id
  versionDeletionDays: number | null
  /** Whether a draft or template is based on an existing article. */
  isCopy?: boolean
}

/** Returns who is notified of the new version. */
function notifyOf({ notifiesCreator, notifiesEditors, notifies }: ArticleForm): ArticleNotify[] {
  const notified: ArticleNotify[] = []
  if (notifiesCreator) notified.push('creater')
  if (notifiesEditors) notified.push('editors')
  if (notifies !== 'none') notified.push(notifies)
  return notified
}

/** Converts the form values to a request. */
export function toRequest(form: ArticleForm, context: SaveContext): SaveArticleRequest {
  const { quorlID, ticket, templateID, topID, versionDeletionDays, changed, role } = context
  const tagNames = form.tags.map(({ name }) => name).filter(Boolean)
  const categoryID = form.category[0]?.ID ?? topID
  // 5 stands for everybody whom the category allows. Then the article has no permissions of its own.
  const readers = form.readBase === 5 ? undefined : recipientsToJson(form.readers)
  const editors = form.editBase === 5 ? undefined : recipientsToJson(form.editors)
  const notified = form.notifies === 'individualSelection' ? recipientsToJson(form.notified) : undefined
  const request: SaveArticleRequest = {
    title: form.title,
    text: form.text,
    quorlID,
    tags: tagNames.join(','),
    // Requests leave out fields that are undefined.
    category: categoryID || undefined,
    lang: form.lang || undefined,
    // Templates don't belong to the translations of an article.
    langGroup: role === 'template' ? undefined : form.langGroup || undefined,
    notify: notifyOf(form),
    notifyChoice: null,
    recipients: notified?.user,
    groupRecipients: notified?.group,
    base: { read: form.readBase, edit: form.editBase },
    userRights: { read: readers?.user, edit: editors?.user },
    groupRights: { read: readers?.group, edit: editors?.group },
    ticket,
    reviewInterval: form.reviewInterval,
    versionDeletionDays,
    comments: form.comments.trim() || null,
    templateID: templateID ?? null,
  }
  if (role) {
    return { ...request, type: 'TEMPLATE', isDraft: role === 'draft', createFromArticle: context.isCopy || undefined }
  }
  return changed ? { ...request, newVersion: !form.isSmall } : request
}

/** Converts an article, with one of its versions, to form values. */
export function fromArticle(article: ArticleRecord, version: ArticleVersion, category?: TagInputItem): ArticleForm {
  const { notify, rights, recipients, groupRecipients, reviewInterval } = article
  const values: ArticleForm = {
    ...newArticleForm(),
    title: version.title,
    text: version.text ?? '',
    tags: version.tags.split(',').filter(Boolean).map(freeTag),
    category: category ? [category] : [],
    lang: article.lang || null,
    langGroup: article.langGroup || null,
    notifiesCreator: notify.includes('creater'),
    notifiesEditors: notify.includes('editors'),
    notifies: notify.find(group => group === 'everyone' || group === 'individualSelection') ?? 'none',
    notified: recipientItems({ user: recipients, group: groupRecipients }),
    reviewInterval: reviewInterval === null ? null : Number(reviewInterval),
  }
  // Only users who may change the permissions get them.
  if (rights) {
    values.readBase = rights.read.base
    values.readers = recipientItems(rights.read)
    values.editBase = rights.edit.base
    values.editors = recipientItems(rights.edit)
  }
  return values
}
