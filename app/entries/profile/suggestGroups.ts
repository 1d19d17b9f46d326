import type { ChosenEntry, TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { GroupEntry } from '@api/house/directory.ts'

export const groupItem = ({ ID, name }: GroupEntry): ChosenEntry => ({ type: 'group', ID, name })

const tagsOf = ({ meta }: GroupEntry): string[] => JSON.parse(meta?.tagList || '[]') as string[]

/** The groups whose words occur in what is known of the person, without those that she has. */
export function suggestGroups(groups: GroupEntry[], about: string, chosen: TagInputItem[]): ChosenEntry[] {
  const text = about.toLowerCase()
  return groups
    .filter(group => Number(group.isPublic) !== 2 && !chosen.some(({ ID }) => sameId(ID, group.ID)))
    .filter(group => tagsOf(group).some(tag => tag && text.includes(tag.toLowerCase())))
    .map(groupItem)
}
