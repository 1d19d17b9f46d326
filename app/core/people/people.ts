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

/** An area of the app from which external users can be excluded. */
export interface ExclusionCriterion {
  /** The member state that excludes a user from this area. */
  key: string
  text: string
}

/** The restrictions that are displayed with a user, besides those of custom tools. */
type DisplayedLock = Exclude<Lock, 'noGlitch' | 'noHousekeeping' | 'noMoments'> | 'noMarket'

export type Person = Partial<QuorlMember> & UserEntry

const isActive = ({ isActivated }: Pick<QuorlMember, 'isActivated'>) => ['1', '4'].includes(String(isActivated))

/** Users who are missing in the directory, as the server has returned them. */
const unlistedUsers = new Map<string, UserEntry>()
const requestedUsers = new Set<string>()

/**
 * Number of user records that were loaded since the start. Functions that return names read it, so that components are
 * rendered again when a record arrives.
 */
const loadedUserCount = shallowRef(0)
events.on('newUserLoaded', () => void loadedUserCount.value++)

/**
 * Loads a user who is missing in the directory. The response is cached, so that users without access to the directory
 * see names offline, too.
 */
function loadUser(userID: Id) {
  const key = String(userID)
  if (requestedUsers.has(key)) return
  requestedUsers.add(key)
  function handleResponse(response?: UserAnswer) {
    if (response?.user) {
      unlistedUsers.set(key, response.user)
    } else {
      quorls.setMissingUser(userID)
      // A new directory forgets the missing users. Then the next caller requests them again.
      requestedUsers.delete(key)
    }
    events.emit('newUserLoaded', { userID })
  }
  void applyCachedThenFresh(ajax(`user/${key}.json`, { quiet: true }).getc<UserAnswer>(), handleResponse, failure => {
    // The server didn't respond, so it is still unknown whether the user exists. The next caller tries again.
    if (isNetworkError(failure)) requestedUsers.delete(key)
    else if (!unlistedUsers.has(key)) handleResponse()
  })
}

/** Names that several users have. */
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

/** Returns the user as a member of the last hotel that lists them, or else as the server has returned them. */
function getUserData(userID: Id): Person | undefined {
  return lastQuorl(quorl => quorl.users[userID])?.users[userID] ?? unlistedUsers.get(String(userID))
}

/** Looks up users and groups. Reactive: components are rendered again when missing data has been loaded. */
export const people = {
  isActive,
  getUserData,
  getGroup,

  /** Whether a group has members who haven't left. */
  hasActiveMembers: (groupID: Id, quorlID = quorls.getGroup(groupID)?.quorlID): boolean =>
    quorls.getGroup2Users(groupID).some(id => isActive(quorls.getUser(id, quorlID) ?? { isActivated: '1' })),

  /**
   * Returns the name of a user, or an empty text if the user is unknown. A user who is missing in the directory is
   * loaded from the server, and the name appears then.
   */
  fromName(userID: Id | null | undefined): string {
    if (!userID) return ''
    void loadedUserCount.value
    const name = getUserData(userID)?.name
    if (!name && quorls.get() && !quorls.isUserMissing(userID)) loadUser(userID)
    return name ?? ''
  },
  /** Whether the server was asked for this user and doesn't know them. */
  isRemoved(userID: Id): boolean {
    void loadedUserCount.value
    return quorls.isUserMissing(userID)
  },

  /** Whether the user no longer works in the hotel, and so can't answer questions about what they wrote there. */
  hasLeft(userID: Id, quorlID?: Id): boolean {
    const member = quorls.getUser(userID, quorlID)
    return !member || String(member.isActivated) === '0'
  },

  /**
   * Whether the signed-in user can see the members of a hotel. If not, nothing is known about their states, such as
   * whether they have left.
   */
  areSeen: (quorlID: Id): boolean => !quorls.getUser(user.get()?.ID ?? '', quorlID)?.states?.includes('noMembers'),

  /**
   * Returns a text that tells the user apart from others with the same name, such as their position. Empty if the name
   * is unique.
   */
  distinguishingText(userID: Id): string {
    const { name = '', position, department } = getUserData(userID) ?? {}
    if (!sharedNames.value.has(name)) return ''
    // Say if the user has left the hotel: a successor with the same name often has the same position.
    const memberships = quorls.getArray().flatMap(({ users }) => users[userID] ?? [])
    const hasLeft = memberships.length > 0 && !memberships.some(({ isActivated }) => Number(isActivated))
    return lang.list([hasLeft && lang.t('No longer works here', 'user'), position, department])
  },
  getUserPosition: (userID: Id) => getUserData(userID)?.position,
  /** Whether the user is external in this hotel. Without `quorlID`, whether they are external in any hotel. */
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

  /** Returns the main colour of a hotel, by default of the user's home hotel. */
  getQuorlColor: (quorlID: Id = user.get()?.homequorlID ?? '') => safeColor(quorls.get()?.[quorlID]?.mainColor) ?? '',

  /** Returns the areas from which the current hotel can exclude external users. */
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
      // All custom tools share one criterion: users can only be excluded from all of them.
      ...Object.values(quorls.getTmTools(globals.ID) ?? {}).map(tool => ({ key: 'noGlitch', text: tool.name })),
    ]
  },
  getExcludedAreasForUser(userID: Id): ExclusionCriterion[] {
    const states = quorls.get()?.[currentGlobals.value?.ID ?? '']?.users[userID]?.states ?? []
    return states.length ? people.getPossibleExclusionCriteria().filter(({ key }) => states.includes(key)) : []
  },
}
