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
    const allUsers = search.search('').filter(({ type }) => type === 'user')
    const userIDs = allUsers.map(({ ID }) => ID!)
    for (const ID of await findWithoutAccess!(userIDs)) withoutAccess.add(String(ID))
  }
  /** Waits until it is known who has access to the entry, but only for a short time. */
  async function waitForAccess() {
    if (findWithoutAccess && search.isReady) {
      // This fails offline. The next search tries again.
      accessRequest ??= loadAccess().catch(() => (accessRequest = undefined))
    }
    const timeout = new Promise(resolve => setTimeout(resolve, accessTimeoutMs))
    await Promise.race([accessRequest, timeout])
  }
  /** Returns which fraction of a group has no access to the entry. For a single user it is 0 or 1. */
  function shareWithoutAccess(type: string | undefined, ID: Id): number {
    const userIDs = type === 'group' ? quorls.getGroup2Users(ID) : [ID]
    if (!userIDs.length) return 0
    const usersWithoutAccess = userIDs.filter(userID => withoutAccess.has(String(userID)))
    return usersWithoutAccess.length / userIDs.length
  }

  return {
    async lacksAccess(ID: Id): Promise<boolean> {
      await accessRequest
      return withoutAccess.has(String(ID))
    },
    /** Returns matching users and groups. Those who have access to the entry come first. */
    async find(word: string): Promise<Mentionable[]> {
      const hits = search.search(word)
      await waitForAccess()
      const sortedHits = hits
        .map(hit => ({ ...hit, shareWithoutAccess: shareWithoutAccess(hit.type, hit.ID!) }))
        .sort((a, b) => a.shareWithoutAccess - b.shareWithoutAccess)
      return sortedHits.slice(0, maxResults).map(({ type, ID, name }) => toMentionable(type, ID!, name))
    },
  }
}

/** The `detail` tells users and groups with the same name apart. */
function toMentionable(type: string | undefined, ID: Id, name: string): Mentionable {
  if (type === 'group') {
    return { ID, name, meta: { color: people.getGroupColor(ID) }, detail: lang.t('Group', 'members') }
  }
  return { ID, name, detail: people.distinguishingText(ID) || people.getUserPosition(ID) }
}
