import { freeTag, itemsOfPeople, recipientsToJson } from '@/core/people/recipients.ts'
import { hasValue, ucfirst } from '@/core/text.ts'
import { getDateTimeText, toDate } from '@/core/time/dateTexts.ts'
import type { Saving } from '@/entries/form/entryFormKind.ts'
import type { Id } from '@api/common.ts'
import { dateOf } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import { postRules, wordsOfPost, type PostKind, type PostRecord, type SavePostRequest } from '@api/posts/posts.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { isToCome } from '../isToCome.ts'
import { daysFrom, newPostForm, type PostForm } from './postForm.ts'

/** What a save says besides what stands in the form. */
export interface SaveContext extends Saving {
  kind: PostKind
  /** What a draft or a template holds begins as a copy of a post. */
  isCopy?: boolean
  /** Of the writer's own hotel: by its clocks the server reads the times that come as texts. */
  timezone: string
}

function clockText(time: number, timezone: string): string {
  const { day, seconds } = localTime(time, timezone)
  const { year, month, dayOfMonth } = dateOf(day)
  return getDateTimeText(new Date(year, month - 1, dayOfMonth, 0, seconds / 60), '', true)
}

type Moment = (time: number) => string
/** Handovers say when in another way than news. */
const momentsOf = ({ kind, timezone }: SaveContext): Moment =>
  wordsOfPost(kind).inSeconds ? time => `@${time}` : time => clockText(time, timezone)

function publishing({ publishTime, createTime }: PostForm, { kind, role }: SaveContext, moment: Moment) {
  // What is made from a template comes out when it is sent.
  if (role === 'template' || publishTime === 'now') return { publishTime: 'now' as const }
  if (publishTime === 'datetime') return createTime ? { publishTime, publishDate: moment(createTime) } : {}
  return wordsOfPost(kind).inSeconds ? { publishTime } : {}
}

function ending(form: PostForm, moment: Moment): Partial<SavePostRequest> {
  const { deactivate, deactivateOn, deactivateActivity, deactivateDays, deactivateHours } = form
  if (deactivate === 'datetime') return { deactivate, deactivateDate: moment(deactivateOn ?? 0) }
  if (deactivate === 'activity') return { deactivate, deactivateActivity: deactivateActivity ?? 0 }
  if (deactivate === 'time') {
    return { deactivate, deactivateTime: (deactivateDays ?? 0) + (deactivateHours ?? 0) / 24 }
  }
  return { deactivate }
}

/** What is for everybody names nobody, unless it is addressed to somebody all the same. */
function people({ public: audience, recipientList, additionalReaders }: PostForm, kind: PostKind) {
  const { user, group } = recipientsToJson(recipientList)
  if (postRules[kind].needsPeople) {
    return { recipients: user, groupRecipients: group, groupsAllowed: recipientsToJson(additionalReaders).group }
  }
  if (audience === 2) return { recipients: [], groupRecipients: [] }
  return { recipients: wordsOfPost(kind).onlyGroups ? [] : user, groupRecipients: group }
}

/** The form as it travels. */
export function toRequest(form: PostForm, context: SaveContext): SavePostRequest {
  const { kind, quorlID, ticket, templateID, changed, role, isCopy } = context
  const { hasArchive, savesByID, hasCategory } = wordsOfPost(kind)
  const moment = momentsOf(context)
  return {
    public: form.public,
    title: form.title,
    text: form.text,
    quorlID,
    ...people(form, kind),
    recipientEdit: form.recipientEdit,
    ...(hasArchive && { ...publishing(form, context, moment), ...ending(form, moment) }),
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

/** Where it is saved. */
export function savePath(kind: PostKind, changed?: Id): string {
  const { path, savesByID } = wordsOfPost(kind)
  if (savesByID) return `${path}/save`
  return changed ? `${path}/change/${changed}` : `${path}/create`
}

const idsOf = (rows: PostRecord['recipients'] = [], type: 'user' | 'group') =>
  rows.filter(({ recipientType }) => recipientType === type).map(({ recipientID }) => recipientID)

function endOf(post: PostRecord): Partial<PostForm> {
  const { deactivate = '', deactivateOn, deactivateActivity, deactivateTime = 0 } = post
  const hours = Math.round(Number(deactivateTime) * 24)
  return {
    deactivate,
    ...(deactivate === 'datetime' && { deactivateOn: deactivateOn ?? null }),
    ...(deactivate === 'activity' && { deactivateActivity: Number(deactivateActivity) }),
    ...(deactivate === 'time' && { deactivateDays: Math.floor(hours / 24), deactivateHours: hours % 24 }),
  }
}

/** A post, or what a draft or template holds, as the form shows it. */
export function fromPost(post: PostRecord, categoryName: string | null = null, now = new Date()): PostForm {
  const { createTime, recipients } = post
  const usual = newPostForm(now)
  const isPlanned = isToCome(post, now.getTime())
  const named = {
    user: wordsOfPost(post.itemType).onlyGroups ? [] : idsOf(recipients, 'user'),
    group: idsOf(recipients, 'group'),
  }
  return {
    ...usual,
    title: post.title,
    text: post.text,
    public: post.readPublic,
    recipientList: itemsOfPeople(named),
    additionalReaders: itemsOfPeople({ group: idsOf(post.additionalReaders, 'group') }),
    categoryName,
    tags: post.tags.split(',').filter(Boolean).map(freeTag),
    recipientEdit: hasValue(post.recipientEdit),
    publishTime: isPlanned ? 'datetime' : post.type === 'TEMPLATE' ? 'now' : 'publication',
    createTime: isPlanned ? createTime : usual.createTime,
    ...endOf(post),
  }
}

/** What its hidden post can't say of a template: not its old day, but how the next one is found. */
export function templateEnd({ deactivate, deactivateOn }: PostForm, now = new Date()): TemplateOptions {
  const day = deactivate === 'datetime' && toDate(deactivateOn)
  if (!day) return {}
  const midnight = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())
  return {
    deactivateType: 'datetime',
    deactivateDays: (midnight(day) - midnight(now)) / 86_400_000,
    deactivateDayTime: day.getHours() * 60 + day.getMinutes(),
  }
}

export function endFromTemplate(options: TemplateOptions, now = new Date()): Partial<PostForm> {
  const { deactivateType, deactivateDays, deactivateDayTime } = options
  if (deactivateType !== 'datetime') return {}
  return {
    deactivate: 'datetime',
    deactivateOn: daysFrom(now, Number(deactivateDays ?? 0), Number(deactivateDayTime ?? 0)),
  }
}
