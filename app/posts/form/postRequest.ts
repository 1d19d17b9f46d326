import { freeTag, recipientItems, recipientsToJson } from '@/core/people/recipients.ts'
import { hasValue, ucfirst } from '@/core/text.ts'
import { getDateTimeText, toDate } from '@/core/time/dateTexts.ts'
import type { SaveDetails } from '@/entries/form/entryFormKind.ts'
import type { Id } from '@api/common.ts'
import { dateOf } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import { postRules, postFormatOf, type PostKind, type PostRecord, type SavePostRequest } from '@api/posts/posts.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { isUnpublished } from '../isUnpublished.ts'
import { daysLater, newPostForm, type PostForm } from './postForm.ts'

/** Data that a request to save a post needs in addition to the form values. */
export interface SaveContext extends SaveDetails {
  kind: PostKind
  /** Whether a draft or template is based on an existing post. */
  isCopy?: boolean
  /** Time zone of the user's own hotel. The server uses it for times that are sent as text. */
  timezone: string
}

function clockText(time: number, timezone: string): string {
  const { day, seconds } = localTime(time, timezone)
  const { year, month, dayOfMonth } = dateOf(day)
  return getDateTimeText(new Date(year, month - 1, dayOfMonth, 0, seconds / 60), '', true)
}

/** Formats a time for a request. Handovers send Unix seconds, such as "@1767225600", other posts a date and time. */
const timeParam = (time: number, { kind, timezone }: SaveContext): string =>
  postFormatOf(kind).inSeconds ? `@${time}` : clockText(time, timezone)

/** Returns when to publish the post. Without `publishTime`, the time of publication stays as it is. */
function publishingParams({ publishTime, createTime }: PostForm, context: SaveContext): Partial<SavePostRequest> {
  // Templates have no publication time: a post created from a template is published when it is sent.
  if (context.role === 'template' || publishTime === 'now') return { publishTime: 'now' }
  if (publishTime === 'publication') return postFormatOf(context.kind).inSeconds ? { publishTime } : {}
  return createTime ? { publishTime, publishDate: timeParam(createTime, context) } : {}
}

/** Returns when the post is archived automatically. */
function archiveParams(form: PostForm, context: SaveContext): Partial<SavePostRequest> {
  const { deactivate, deactivateOn, deactivateActivity, deactivateDays, deactivateHours } = form
  switch (deactivate) {
    case 'datetime':
      return { deactivate, deactivateDate: timeParam(deactivateOn ?? 0, context) }
    case 'activity':
      return { deactivate, deactivateActivity: deactivateActivity ?? 0 }
    case 'time':
      return { deactivate, deactivateTime: (deactivateDays ?? 0) + (deactivateHours ?? 0) / 24 }
    default:
      return { deactivate }
  }
}

/** Returns the recipients for the request. Posts for everybody have none, except for kinds that always need some. */
function recipientParams({ public: audience, recipientList, additionalReaders }: PostForm, kind: PostKind) {
  const { user, group } = recipientsToJson(recipientList)
  if (postRules[kind].needsRecipients) {
    return { recipients: user, groupRecipients: group, groupsAllowed: recipientsToJson(additionalReaders).group }
  }
  if (audience === 2) return { recipients: [], groupRecipients: [] }
  return { recipients: postFormatOf(kind).onlyGroups ? [] : user, groupRecipients: group }
}

/** Converts the form values to a request. */
export function toRequest(form: PostForm, context: SaveContext): SavePostRequest {
  const { kind, quorlID, ticket, templateID, changed } = context
  const { hasArchive, savesByID, hasCategory } = postFormatOf(kind)
  const tagNames = form.tags.map(({ name }) => name).filter(Boolean)
  const request: SavePostRequest = {
    public: form.public,
    title: form.title,
    text: form.text,
    quorlID,
    ...recipientParams(form, kind),
    recipientEdit: form.recipientEdit,
    ticket,
    tags: tagNames.join(','),
    templateID: templateID ?? null,
    ...roleParams(form, context),
  }
  if (hasArchive) Object.assign(request, publishingParams(form, context), archiveParams(form, context))
  if (hasCategory) request.chosenCategoryName = form.categoryName
  // Only ideas have `savesByID`.
  if (savesByID) request.ideaID = changed ?? null
  return request
}

/** Returns whether to save a post, and then whom to notify, or only a draft or a template. */
function roleParams(form: PostForm, { kind, role, isCopy }: SaveContext): Partial<SavePostRequest> {
  if (!role) {
    const silent = !form.notifies
    return form.tellsChange ? { silent, tellsChange: true } : { silent }
  }
  const params: Partial<SavePostRequest> = { type: 'TEMPLATE', isDraft: role === 'draft' }
  // The field is called `createFromNews`, `createFromHandover` or `createFromIdea`.
  return isCopy ? { ...params, [`createFrom${ucfirst(kind)}`]: true } : params
}

export function savePath(kind: PostKind, changed?: Id): string {
  const { path, savesByID } = postFormatOf(kind)
  if (savesByID) return `${path}/save`
  return changed ? `${path}/change/${changed}` : `${path}/create`
}

/** Returns the IDs of the users or of the groups among the recipients. */
const idsOf = (recipients: PostRecord['recipients'] = [], type: 'user' | 'group') =>
  recipients.filter(({ recipientType }) => recipientType === type).map(({ recipientID }) => recipientID)

/** Returns the form values that say when a post is archived automatically. */
function archiveValues(post: PostRecord): Partial<PostForm> {
  const { deactivate = '', deactivateOn, deactivateActivity, deactivateTime = 0 } = post
  switch (deactivate) {
    case 'datetime':
      return { deactivate, deactivateOn: deactivateOn ?? null }
    case 'activity':
      return { deactivate, deactivateActivity: Number(deactivateActivity) }
    case 'time': {
      // The post contains days with a fraction, such as 1.5. The form has fields for days and hours.
      const hours = Math.round(Number(deactivateTime) * 24)
      return { deactivate, deactivateDays: Math.floor(hours / 24), deactivateHours: hours % 24 }
    }
    default:
      return { deactivate }
  }
}

function publishTimeOf(post: PostRecord, isPlanned: boolean): PostForm['publishTime'] {
  if (isPlanned) return 'datetime'
  return post.type === 'TEMPLATE' ? 'now' : 'publication'
}

/** Converts a post, or the content of a draft or template, to form values. */
export function fromPost(post: PostRecord, categoryName: string | null = null, now = new Date()): PostForm {
  const { createTime, recipients } = post
  const defaults = newPostForm(now)
  const isPlanned = isUnpublished(post, now.getTime())
  const recipientIDs = {
    user: postFormatOf(post.itemType).onlyGroups ? [] : idsOf(recipients, 'user'),
    group: idsOf(recipients, 'group'),
  }
  return {
    ...defaults,
    title: post.title,
    text: post.text,
    public: post.readPublic,
    recipientList: recipientItems(recipientIDs),
    additionalReaders: recipientItems({ group: idsOf(post.additionalReaders, 'group') }),
    categoryName,
    tags: post.tags.split(',').filter(Boolean).map(freeTag),
    recipientEdit: hasValue(post.recipientEdit),
    publishTime: publishTimeOf(post, isPlanned),
    createTime: isPlanned ? createTime : defaults.createTime,
    ...archiveValues(post),
  }
}

/**
 * Returns when a template's posts are archived, relative to the day of use. The template's own post can only store a
 * fixed date.
 */
export function templateArchiveDate({ deactivate, deactivateOn }: PostForm, now = new Date()): TemplateOptions {
  const day = deactivate === 'datetime' && toDate(deactivateOn)
  if (!day) return {}
  const midnight = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())
  return {
    deactivateType: 'datetime',
    deactivateDays: (midnight(day) - midnight(now)) / 86_400_000,
    deactivateDayTime: day.getHours() * 60 + day.getMinutes(),
  }
}

export function archiveDateFromTemplate(options: TemplateOptions, now = new Date()): Partial<PostForm> {
  const { deactivateType, deactivateDays, deactivateDayTime } = options
  if (deactivateType !== 'datetime') return {}
  return {
    deactivate: 'datetime',
    deactivateOn: daysLater(now, Number(deactivateDays ?? 0), Number(deactivateDayTime ?? 0)),
  }
}
