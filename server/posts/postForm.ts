import type { SavePostRequest } from '../../api/posts/posts.ts'
import { idSchema, objectSchema, stringSchema, nullableStringSchema } from '../core/requests/schemas.ts'
import { parseTime } from '../core/time/period.ts'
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

/** Returns the invalid fields. Drafts may be incomplete. */
export function invalidFields(
  { title, text, tags = '', type }: Pick<SavePostRequest, 'title' | 'text' | 'tags' | 'type'>,
  hasFiles: boolean,
) {
  const isContent = type === 'TEMPLATE'
  const fields = [
    { name: 'title' as const, valid: (isContent || !!title.trim()) && title.length <= maxTitleLength },
    { name: 'text' as const, valid: isContent || hasFiles || hasContent(text) },
    { name: 'tags' as const, valid: tags.split(',').every(tag => tag.length <= 100) },
  ]
  return fields.filter(field => !field.valid)
}

/** Returns how the post ends automatically, and when, if that is known already. */
export function endOf(
  { deactivate, deactivateActivity, deactivateTime, ...request }: SavePostRequest,
  zone: string,
  from: number,
  previous?: PostRow,
) {
  const options = (more: PostOptions = {}): PostOptions => ({ deactivate: deactivate || undefined, ...more })
  const previousOptions = previous && optionsOf(previous)
  const isUnchanged = (name: 'deactivateActivity' | 'deactivateTime', selected: number) =>
    previousOptions?.deactivate === deactivate && previousOptions?.[name] === selected
  switch (deactivate) {
    case 'datetime':
      return { options: options(), endTime: parseTime(request.deactivateDate, zone) ?? null }
    case 'activity': {
      const count = Number(deactivateActivity)
      // Editing a post doesn't reopen it after it has ended with its last comment.
      const endTime = isUnchanged('deactivateActivity', count) ? previous!.endTime : null
      return { options: options({ deactivateActivity: count }), endTime }
    }
    case 'time': {
      const days = deactivateTime ?? 0
      const keepsEnd = isUnchanged('deactivateTime', days) && previous!.createTime === from
      // If a user selects three days for a post that was published a week ago, it must not end at once.
      const endTime = keepsEnd ? previous!.endTime : Math.max(from, unixNow()) + Math.round(days * secondsPerDay)
      return { options: options({ deactivateTime: days }), endTime }
    }
    default:
      return { options: options(), endTime: null }
  }
}
