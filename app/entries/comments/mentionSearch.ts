import { people } from '@/core/house/people.ts'
import { lang } from '@/i18n/lang.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { Id } from '@api/common.ts'
import type { Mentionable } from '../richText/editor/field.ts'

const offered = 8

/** The people and groups of a quorl whom a text can mention. This state of membership keeps them out. */
export function mentionSearch(quorlID?: Id, exclusionState?: string) {
  const search = recipientsSearch.get({ quorlID, exclusionStates: exclusionState ? [exclusionState] : [] })
  return (word: string): Mentionable[] =>
    search
      .search(word)
      .slice(0, offered)
      .map(({ type, ID, name }) => ({
        ID: ID!,
        name,
        // Groups and people may have the same name.
        ...(type === 'group'
          ? { meta: { color: people.getGroupColor(ID!) }, detail: lang.t('Group', 'members') }
          : { detail: people.getUserPosition(ID!) }),
      }))
}
