import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { Id } from '@api/common.ts'
import type { Mentionable } from '../richText/editor/field.ts'

const maxResults = 8
/**
 * Maximum time in milliseconds that results wait for the information who can read the entry, by which they are sorted.
 */
const accessTimeoutMs = 300

interface Scope {
  quorlID?: Id
  /** Users with this membership state are left out. */
  exclusionState?: string
  /** For entries that only some users can read: returns which of these users have no access. */
  findWithoutAccess?: (userIDs: Id[]) => Promise<Id[]>
}

/** Finds users and groups of a hotel to mention in a text. */
export function mentionSearch({ quorlID, exclusionState, findWithoutAccess }: Scope) {
  const search = recipientsSearch.get({ quorlID, exclusionStates: exclusionState ? [exclusionState] : [] })
  const withoutAccess = new Set<string>()
  let accessRequest: Promise<unknown> | undefined

  async function loadAccess() {
    const userIDs = search.search('').flatMap(({ type, ID }) => (type === 'user' ? ID! : []))
    for (const ID of await findWithoutAccess!(userIDs)) withoutAccess.add(String(ID))
  }
  /** Returns which fraction of a group has no access to the entry. For a single user it is 0 or 1. */
  function shareWithoutAccess(type: string | undefined, ID: Id): number {
    const meant = type === 'group' ? quorls.getGroup2Users(ID) : [ID]
    return meant.filter(one => withoutAccess.has(String(one))).length / (meant.length || 1)
  }

  return {
    async lacksAccess(ID: Id): Promise<boolean> {
      await accessRequest
      return withoutAccess.has(String(ID))
    },
    async find(word: string): Promise<Mentionable[]> {
      const hits = search.search(word)
      // Offline, it is unknown who has access to the entry. The next search tries again.
      if (findWithoutAccess && search.isReady) accessRequest ??= loadAccess().catch(() => (accessRequest = undefined))
      await Promise.race([accessRequest, new Promise(late => setTimeout(late, accessTimeoutMs))])
      return hits
        .map(hit => ({ ...hit, missed: shareWithoutAccess(hit.type, hit.ID!) }))
        .sort((a, b) => a.missed - b.missed)
        .slice(0, maxResults)
        .map(({ type, ID, name }) => ({
          ID: ID!,
          name,
          // Groups and users may have the same name.
          ...(type === 'group'
            ? { meta: { color: people.getGroupColor(ID!) }, detail: lang.t('Group', 'members') }
            : { detail: people.distinguishingText(ID!) || people.getUserPosition(ID!) }),
        }))
    },
  }
}
