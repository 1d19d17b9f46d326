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

type TimeFormat = (time: number) => string
/** Handovers send times in unix seconds, other posts as text. */
const timeFormatOf = ({ kind, timezone }: SaveContext): TimeFormat =>
  postFormatOf(kind).inSeconds ? time => `@${time}` : time => clockText(time, timezone)

function publishingParams({ publishTime, createTime }: PostForm, { kind, role }: SaveContext, moment: TimeFormat) {
  // Templates have no publication time: a post created from a template is published when it is sent.
  if (role === 'template' || publishTime === 'now') return { publishTime: 'now' as const }
  if (publishTime === 'datetime') return createTime ? { publishTime, publishDate: moment(createTime) } : {}
  return postFormatOf(kind).inSeconds ? { publishTime } : {}
}

function archiveParams(form: PostForm, moment: TimeFormat): Partial<SavePostRequest> {
  const { deactivate, deactivateOn, deactivateActivity, deactivateDays, deactivateHours } = form
  if (deactivate === 'datetime') return { deactivate, deactivateDate: moment(deactivateOn ?? 0) }
  if (deactivate === 'activity') return { deactivate, deactivateActivity: deactivateActivity ?? 0 }
  if (deactivate === 'time') {
    return { deactivate, deactivateTime: (deactivateDays ?? 0) + (deactivateHours ?? 0) / 24 }
  }
  return { deactivate }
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
  const { kind, quorlID, ticket, templateID, changed, role, isCopy } = context
  const { hasArchive, savesByID, hasCategory } = postFormatOf(kind)
  const moment = timeFormatOf(context)
  return {
    public: form.public,
    title: form.title,
    text: form.text,
    quorlID,
    ...recipientParams(form, kind),
    recipientEdit: form.recipientEdit,
    ...(hasArchive && { ...publishingParams(form, context, moment), ...archiveParams(form, moment) }),
    ticket,
    tags: form.tags
      .map(({ name }) => name)
      .filter(Boolean)
      .join(','),
    templateID: templateID ?? null,
    ...(hasCategory && { chosenCategoryName: form.categoryName }),
    ...(savesByID && { [`${kind}ID`]: changed ?? null }),
    ...(role
      ? { type: 'TEMPLATE', isDraft: role === 'draft', ...(isCopy && { [`createFrom${ucfirst(kind)}`]: true }) }
      : { silent: !form.notifies, ...(form.tellsChange && { tellsChange: true }) }),
  }
}

export function savePath(kind: PostKind, changed?: Id): string {
  const { path, savesByID } = postFormatOf(kind)
  if (savesByID) return `${path}/save`
  return changed ? `${path}/change/${changed}` : `${path}/create`
}

const idsOf = (rows: PostRecord['recipients'] = [], type: 'user' | 'group') =>
  rows.filter(({ recipientType }) => recipientType === type).map(({ recipientID }) => recipientID)

function archiveValues(post: PostRecord): Partial<PostForm> {
  const { deactivate = '', deactivateOn, deactivateActivity, deactivateTime = 0 } = post
  const hours = Math.round(Number(deactivateTime) * 24)
  return {
    deactivate,
    ...(deactivate === 'datetime' && { deactivateOn: deactivateOn ?? null }),
    ...(deactivate === 'activity' && { deactivateActivity: Number(deactivateActivity) }),
    ...(deactivate === 'time' && { deactivateDays: Math.floor(hours / 24), deactivateHours: hours % 24 }),
  }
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
    publishTime: isPlanned ? 'datetime' : post.type === 'TEMPLATE' ? 'now' : 'publication',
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
