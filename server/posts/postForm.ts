import type { SavePostRequest } from '../../api/posts/posts.ts'
import { id, record, text, textOrNull } from '../core/requests/schemas.ts'
import { readMoment } from '../core/time/period.ts'
import { day, unixNow } from '../core/time/time.ts'
import { hasContent, longestText } from '../entries/richText.ts'
import { optionsOf, type PostOptions, type PostRow } from './rows.ts'

const maxTitleLength = 255

const people = { type: 'array', items: id, maxItems: 1000 }
/** Schema of the forms. */
export const postForm = record(
  { public: { enum: [-1, 0, 1, 2] }, title: text(10_000), text: text(longestText), quorlID: id },
  {
    recipients: people,
    groupRecipients: people,
    groupsAllowed: people,
    ticket: textOrNull(200),
    tags: text(5000),
    templateID: { anyOf: [id, { type: 'null' }] },
    chosenCategoryName: textOrNull(100),
    type: text(20),
    publishTime: { enum: ['now', 'datetime', 'publication', null] },
    publishDate: textOrNull(50),
    deactivate: { enum: ['', 'datetime', 'activity', 'time', null] },
    deactivateDate: textOrNull(50),
    deactivateActivity: { anyOf: [id, { type: 'null' }] },
    deactivateTime: { type: 'number', minimum: 0, maximum: 10_000, nullable: true },
    editVersion: id,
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

/** Returns how the post ends by itself, and when, if that is known already. */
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
      return { options: options(), endTime: readMoment(request.deactivateDate, zone) ?? null }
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
      const endTime = keepsEnd ? previous!.endTime : Math.max(from, unixNow()) + Math.round(days * day)
      return { options: options({ deactivateTime: days }), endTime }
    }
    default:
      return { options: options(), endTime: null }
  }
}
