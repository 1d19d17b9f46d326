import type { SelectedEntry, TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { GroupEntry } from '@api/org/directory.ts'

export const groupItem = ({ ID, name }: GroupEntry): SelectedEntry => ({ type: 'group', ID, name })

const tagsOf = ({ meta }: GroupEntry): string[] => JSON.parse(meta?.tagList || '[]') as string[]

/** Suggests groups with a tag that occurs in `about`, except for those already chosen. */
export function suggestGroups(groups: GroupEntry[], about: string, chosen: TagInputItem[]): SelectedEntry[] {
  const text = about.toLowerCase()
  const suggestions: SelectedEntry[] = []
  for (const group of groups) {
    const isSelectable = Number(group.isPublic) !== 2
    const isChosen = chosen.some(({ ID }) => sameId(ID, group.ID))
    if (!isSelectable || isChosen) continue
    const isMentioned = tagsOf(group).some(tag => tag && text.includes(tag.toLowerCase()))
    if (isMentioned) suggestions.push(groupItem(group))
  }
  return suggestions
}
