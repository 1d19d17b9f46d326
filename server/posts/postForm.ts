import type { SavePostRequest } from '../../api/posts/posts.ts'
import { idSchema, objectSchema, stringSchema, nullableStringSchema } from '../core/requests/schemas.ts'
import { requireTime } from '../core/time/period.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { hasContent, maxTextLength } from '../entries/richText.ts'
import { optionsOf, type PostOptions, type PostRow } from './rows.ts'

const maxTitleLength = 255

const people = { type: 'array', items: idSchema, maxItems: 1000 }
/** JSON schema of the fields that the forms for news, ideas and other posts send. */
export const postForm = objectSchema(
  {
    public: { enum: [-1, 0, 1, 2] },
    title: stringSchema(10_000),
    text: stringSchema(maxTextLength),
    quorlID: idSchema,
  },
  {
    recipients: people,
    groupRecipients: people,
    groupsAllowed: people,
    ticket: nullableStringSchema(200),
    tags: stringSchema(5000),
    templateID: { anyOf: [idSchema, { type: 'null' }] },
    chosenCategoryName: nullableStringSchema(100),
    type: stringSchema(20),
    publishTime: { enum: ['now', 'datetime', 'publication', null] },
    publishDate: nullableStringSchema(50),
    deactivate: { enum: ['', 'datetime', 'activity', 'time', null] },
    deactivateDate: nullableStringSchema(50),
    deactivateActivity: { anyOf: [idSchema, { type: 'null' }] },
    deactivateTime: { type: 'number', minimum: 0, maximum: 10_000, nullable: true },
    editVersion: idSchema,
  },
)

/** Returns the invalid fields. Drafts may be incomplete. `isTextOptional`: files are enough. */
export function invalidFields(
  { title, text, tags = '', type }: Pick<SavePostRequest, 'title' | 'text' | 'tags' | 'type'>,
  { isTextOptional }: { isTextOptional: boolean },
) {
  const mayBeIncomplete = type === 'TEMPLATE'
  const hasTitle = title.trim() !== ''
  const fields = [
    { name: 'title' as const, valid: (hasTitle || mayBeIncomplete) && title.length <= maxTitleLength },
    { name: 'text' as const, valid: mayBeIncomplete || isTextOptional || hasContent(text) },
    { name: 'tags' as const, valid: tags.split(',').every(tag => tag.length <= 100) },
  ]
  return fields.filter(field => !field.valid)
}

interface End {
  /** The settings for the automatic end. `deactivate` is undefined if the post has none. */
  options: PostOptions
  /** Unix seconds. Null if the post doesn't end, or if its comments decide when. */
  endTime: number | null
}

/** Returns how a post ends automatically, and when, if that is known already. */
export function endOf(body: SavePostRequest, timezone: string, publishTime: number, previous?: PostRow): End {
  const { deactivate } = body
  const previousOptions = previous && optionsOf(previous)
  switch (deactivate) {
    case 'datetime':
      return { options: { deactivate }, endTime: requireTime(body.deactivateDate, timezone) }

    // The post ends after a number of comments.
    case 'activity': {
      const deactivateActivity = Number(body.deactivateActivity)
      const isUnchanged =
        previousOptions?.deactivate === deactivate && previousOptions.deactivateActivity === deactivateActivity
      // Editing a post doesn't reopen it after it has ended with its last comment.
      const endTime = isUnchanged ? previous!.endTime : null
      return { options: { deactivate, deactivateActivity }, endTime }
    }

    // The post ends after a number of days.
    case 'time': {
      const deactivateTime = body.deactivateTime ?? 0
      const isUnchanged =
        previousOptions?.deactivate === deactivate &&
        previousOptions.deactivateTime === deactivateTime &&
        previous!.createTime === publishTime
      // If a user selects three days for a post that was published a week ago, it must not end at once.
      const start = Math.max(publishTime, unixNow())
      const endTime = isUnchanged ? previous!.endTime : start + Math.round(deactivateTime * secondsPerDay)
      return { options: { deactivate, deactivateTime }, endTime }
    }

    default:
      return { options: { deactivate: undefined }, endTime: null }
  }
}
