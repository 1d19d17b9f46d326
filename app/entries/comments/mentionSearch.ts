import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { Id } from '@api/common.ts'
import type { Mentionable } from '../richText/editor/field.ts'

const offered = 8
/** How long somebody who types waits for those who can read the entry to stand first. */
const patience = 300

interface Scope {
  quorlID?: Id
  /** A state of membership that keeps people out. */
  exclusionState?: string
  /** Some entries are for a few: gives those of these people who can't read this one. */
  leftOutOf?: (userIDs: Id[]) => Promise<Id[]>
}

/** The people and groups of a quorl whom a text can mention. */
export function mentionSearch({ quorlID, exclusionState, leftOutOf }: Scope) {
  const search = recipientsSearch.get({ quorlID, exclusionStates: exclusionState ? [exclusionState] : [] })
  const leftOut = new Set<string>()
  let asked: Promise<unknown> | undefined

  async function ask() {
    const userIDs = search.search('').flatMap(({ type, ID }) => (type === 'user' ? ID! : []))
    for (const ID of await leftOutOf!(userIDs)) leftOut.add(String(ID))
  }
  /** How many of those who are meant would never hear of it. */
  function missed(type: string | undefined, ID: Id): number {
    const meant = type === 'group' ? quorls.getGroup2Users(ID) : [ID]
    return meant.filter(one => leftOut.has(String(one))).length / (meant.length || 1)
  }

  return {
    async isLeftOut(ID: Id): Promise<boolean> {
      await asked
      return leftOut.has(String(ID))
    },
    async find(word: string): Promise<Mentionable[]> {
      const hits = search.search(word)
      // Without a connection nobody can tell.
      if (leftOutOf && search.isReady) asked ??= ask().catch(() => (asked = undefined))
      await Promise.race([asked, new Promise(late => setTimeout(late, patience))])
      return hits
        .map(hit => ({ ...hit, missed: missed(hit.type, hit.ID!) }))
        .sort((a, b) => a.missed - b.missed)
        .slice(0, offered)
        .map(({ type, ID, name }) => ({
          ID: ID!,
          name,
          // Groups and people may have the same name.
          ...(type === 'group'
            ? { meta: { color: people.getGroupColor(ID!) }, detail: lang.t('Group', 'members') }
            : { detail: people.amongNamesakes(ID!) || people.getUserPosition(ID!) }),
        }))
    },
  }
}
