import { freeTag, recipientItems, recipientsToJson, type TagInputItem } from '@/core/people/recipients.ts'
import type { SaveDetails } from '@/entries/form/entryFormKind.ts'
import type { ArticleRecord, ArticleVersion, SaveArticleRequest } from '@api/posts/articles.ts'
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

const notifyOf = ({ notifiesCreator, notifiesEditors, notifies }: ArticleForm): SaveArticleRequest['notify'] => [
  ...(notifiesCreator ? ['creater' as const] : []),
  ...(notifiesEditors ? ['editors' as const] : []),
  ...(notifies === 'none' ? [] : [notifies]),
]

/** Converts the form values to a request. */
export function toRequest(form: ArticleForm, context: SaveContext): SaveArticleRequest {
  const { quorlID, ticket, templateID, topID, versionDeletionDays, changed, role, isCopy } = context
  const category = form.category[0]?.ID ?? topID
  const read = form.readBase === 5 ? undefined : recipientsToJson(form.readers)
  const edit = form.editBase === 5 ? undefined : recipientsToJson(form.editors)
  const notified = form.notifies === 'individualSelection' ? recipientsToJson(form.notified) : undefined
  return {
    title: form.title,
    text: form.text,
    quorlID,
    tags: form.tags
      .map(({ name }) => name)
      .filter(Boolean)
      .join(','),
    ...(category && { category }),
    ...(form.lang && { lang: form.lang }),
    ...(form.langGroup && role !== 'template' && { langGroup: form.langGroup }),
    notify: notifyOf(form),
    notifyChoice: null,
    ...(notified && { recipients: notified.user, groupRecipients: notified.group }),
    base: { read: form.readBase, edit: form.editBase },
    userRights: { ...(read && { read: read.user }), ...(edit && { edit: edit.user }) },
    groupRights: { ...(read && { read: read.group }), ...(edit && { edit: edit.group }) },
    ticket,
    reviewInterval: form.reviewInterval,
    versionDeletionDays,
    comments: form.comments.trim() || null,
    templateID: templateID ?? null,
    ...(role
      ? { type: 'TEMPLATE', isDraft: role === 'draft', ...(isCopy && { createFromArticle: true }) }
      : changed && { newVersion: !form.isSmall }),
  }
}

/** Converts an article, with one of its versions, to form values. */
export function fromArticle(article: ArticleRecord, version: ArticleVersion, category?: TagInputItem): ArticleForm {
  const { notify, rights, recipients, groupRecipients } = article
  return {
    ...newArticleForm(),
    title: version.title,
    text: version.text ?? '',
    tags: version.tags.split(',').filter(Boolean).map(freeTag),
    category: category ? [category] : [],
    lang: article.lang || null,
    langGroup: article.langGroup || null,
    ...(rights && {
      readBase: rights.read.base,
      readers: recipientItems(rights.read),
      editBase: rights.edit.base,
      editors: recipientItems(rights.edit),
    }),
    notifiesCreator: notify.includes('creater'),
    notifiesEditors: notify.includes('editors'),
    notifies: notify.find(one => one === 'everyone' || one === 'individualSelection') ?? 'none',
    notified: recipientItems({ user: recipients, group: groupRecipients }),
    reviewInterval: article.reviewInterval === null ? null : Number(article.reviewInterval),
  }
}
