import type { TagInputItem } from '@/core/recipients.ts'

type Texts = Record<string, string>

/** The filters with this person or group, or with none. "My" entries are hers then; a group has only those of all. */
export function withPerson(texts: Texts, item: TagInputItem | undefined, whenNobody: string): Texts {
  const { filter = '' } = texts
  const id = String(item?.ID ?? '')
  if (item?.type === 'group') return { ...texts, filter: 'all', userID: '', groupID: id }
  if (item) return { ...texts, filter: filter === 'all' ? 'my' : filter, userID: id, groupID: '' }
  const wasChosen = texts.userID || texts.groupID
  return { ...texts, filter: wasChosen ? whenNobody || filter : filter, userID: '', groupID: '' }
}
