import { lang } from '@/i18n/lang.ts'
import type { UserAnswer } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { UserEntry } from '@api/org/directory.ts'
import type { Lock } from '@api/org/entryTypes.ts'
import { computed, shallowRef } from 'vue'
import { safeColor } from '../colors.ts'
import { events } from '../events.ts'
import { ajax } from '../requests/ajax.ts'
import { applyCachedThenFresh } from '../requests/cachedResponse.ts'
import { isNetworkError } from '../requests/errors.ts'
import { user } from '../session/user.ts'
import { sameId } from '../text.ts'
import { currentGlobals } from '../org/quorlGlobals.ts'
import { quorls, type GroupRecord, type QuorlMember, type QuorlRecord } from '../org/quorls.ts'

/** An area that external users can be locked out of. */
export interface ExclusionCriterion {
  /** The member state that locks the area. */
  key: string
  text: string
}

/** The locks that are displayed for a user, besides those of custom tools. */
type DisplayedLock = Exclude<Lock, 'noGlitch' | 'noHousekeeping' | 'noMoments'> | 'noMarket'

export type Person = Partial<QuorlMember> & UserEntry

const isActive = ({ isActivated }: Pick<QuorlMember, 'isActivated'>) => ['1', '4'].includes(String(isActivated))

/** Users whom the directory lacks, as the server has returned them. */
const unlistedUsers = new Map<string, UserEntry>()
const requestedUsers = new Set<string>()

/** Number of user records that have arrived. Names depend on it, so that they are rendered again. */
const loadedUserCount = shallowRef(0)
events.on('newUserLoaded', () => void loadedUserCount.value++)

/**
 * Loads a user whom the directory lacks. The response is cached: users without access to the member list see names
 * offline, too.
 */
function loadUser(userID: Id) {
  const key = String(userID)
  if (requestedUsers.has(key)) return
  requestedUsers.add(key)
  function handleResponse(response?: UserAnswer) {
    if (response?.user) unlistedUsers.set(key, response.user)
    else quorls.setMissingUser(userID)
    events.emit('newUserLoaded', { userID })
  }
  void applyCachedThenFresh(ajax(`user/${key}.json`, { quiet: true }).getc<UserAnswer>(), handleResponse, failure => {
    // The server didn't respond, so nothing is known about the user. The next caller tries again.
    if (isNetworkError(failure)) requestedUsers.delete(key)
    else if (!unlistedUsers.has(key)) handleResponse()
  })
}

/** Names that more than one user has. */
const sharedNames = computed(() => {
  const owners = new Map<string, Id>()
  const shared = new Set<string>()
  for (const { users } of quorls.getArray()) {
    for (const { ID, name } of Object.values(users)) {
      if (!sameId(owners.get(name) ?? ID, ID)) shared.add(name)
      owners.set(name, ID)
    }
  }
  return shared
})

const lastQuorl = (holds: (quorl: QuorlRecord) => unknown) => quorls.getArray().findLast(holds)

function getGroup(groupID: Id, quorlID?: Id): GroupRecord | undefined {
  const groupQuorl = quorlID ? quorls.get()?.[quorlID] : lastQuorl(quorl => quorl.groups[groupID])
  return groupQuorl?.groups[groupID]
}

/** Returns the user as a member of the last quorl that has them, or as the server has returned them. */
function getUserData(userID: Id): Person | undefined {
  return lastQuorl(quorl => quorl.users[userID])?.users[userID] ?? unlistedUsers.get(String(userID))
}

/** What pages need to know about users, groups and quorls. Reactive: callers are rendered again when more is known. */
export const people = {
  isActive,
  getUserData,
  getGroup,

  /** Whether a group has members who haven't left. */
  hasActiveMembers: (groupID: Id, quorlID = quorls.getGroup(groupID)?.quorlID): boolean =>
    quorls.getGroup2Users(groupID).some(id => isActive(quorls.getUser(id, quorlID) ?? { isActivated: '1' })),

  /**
   * Returns the name of a user. Empty until the server has returned a user whom the directory lacks, and always if it
   * doesn't know the user.
   */
  fromName(userID: Id | null | undefined): string {
    if (!userID) return ''
    void loadedUserCount.value
    const name = getUserData(userID)?.name
    if (!name && quorls.get() && !quorls.isUserMissing(userID)) loadUser(userID)
    return name ?? ''
  },
  /** Whether the server has been asked and doesn't know the user. */
  isRemoved(userID: Id): boolean {
    void loadedUserCount.value
    return quorls.isUserMissing(userID)
  },

  /** Whether the user no longer works in the quorl, and so can't answer questions about what they wrote there. */
  hasLeft(userID: Id, quorlID?: Id): boolean {
    const member = quorls.getUser(userID, quorlID)
    return !member || String(member.isActivated) === '0'
  },

  /** Whether the signed-in user can see the members of a quorl. If not, nothing is known about their states. */
  areSeen: (quorlID: Id): boolean => !quorls.getUser(user.get()?.ID ?? '', quorlID)?.states?.includes('noMembers'),

  /** Returns what distinguishes the user from others with the same name. Empty if there are none. */
  distinguishingText(userID: Id): string {
    const { name = '', position, department } = getUserData(userID) ?? {}
    if (!sharedNames.value.has(name)) return ''
    // A successor with the same name often has the same position.
    const memberships = quorls.getArray().flatMap(({ users }) => users[userID] ?? [])
    const hasLeft = memberships.length > 0 && !memberships.some(({ isActivated }) => Number(isActivated))
    return lang.list([hasLeft && lang.t('No longer works here', 'user'), position, department])
  },
  getUserPosition: (userID: Id) => getUserData(userID)?.position,
  /** Whether the user is external in this quorl; without `quorlID`, in at least one. */
  getIsExternal: (userID: Id, quorlID?: Id): boolean =>
    quorlID
      ? Boolean(quorls.get()?.[quorlID]?.users[userID]?.isExternal)
      : quorls.getArray().some(quorl => quorl.users[userID]?.isExternal),
  getUserHomeQuorl(userID: Id): Pick<QuorlRecord, 'ID' | 'name'> & Partial<QuorlRecord> {
    const home = getUserData(userID)?.homequorlID ?? ''
    return quorls.get()?.[home] ?? { ID: home, name: quorls.getName(home) }
  },
  isUser: (userID: Id) => sameId(userID, user.get()?.ID),

  getGroupName: (groupID: Id) => getGroup(groupID)?.name ?? '',
  getGroupColor: (groupID: Id) => safeColor(getGroup(groupID)?.meta?.color) ?? '#000000',

  /** By default, the colour of the user's home quorl. */
  getQuorlColor: (quorlID: Id = user.get()?.homequorlID ?? '') => safeColor(quorls.get()?.[quorlID]?.mainColor) ?? '',

  /** The areas that the current quorl can lock for external users. */
  getPossibleExclusionCriteria(): ExclusionCriterion[] {
    const globals = currentGlobals.value
    if (!globals) return []
    const { wording } = globals
    const names: Record<DisplayedLock, string> = {
      noHandovers: wording?.handovers || lang.t('Handovers', 'handover'),
      noNews: lang.t('News', 'header'),
      noIdeas: lang.t('Ideas', 'header'),
      noHandbook: wording?.handbook || lang.t('Handbook', 'handbook'),
      noTasks: lang.t('Tasks', 'header'),
      noCalendar: lang.t('Calendar', 'header'),
      noRepair: lang.t('Repairs', 'header'),
      noGuestRequest: lang.t('Guest requests', 'header'),
      noMarket: lang.t('Market place', 'header'),
      noMembers: lang.t('Members', 'header'),
    }
    return [
      ...Object.entries(names).map(([key, text]) => ({ key, text })),
      // One lock applies to all custom tools.
      ...Object.values(quorls.getTmTools(globals.ID) ?? {}).map(tool => ({ key: 'noGlitch', text: tool.name })),
    ]
  },
  getExcludedAreasForUser(userID: Id): ExclusionCriterion[] {
    const states = quorls.get()?.[currentGlobals.value?.ID ?? '']?.users[userID]?.states ?? []
    return states.length ? people.getPossibleExclusionCriteria().filter(({ key }) => states.includes(key)) : []
  },
}
