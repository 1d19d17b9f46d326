import { lang } from '@/i18n/lang.ts'
import type { UserAnswer } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { UserEntry } from '@api/house/directory.ts'
import type { Lock } from '@api/house/entryTypes.ts'
import { computed, shallowRef } from 'vue'
import { safeColor } from '../colors.ts'
import { events } from '../events.ts'
import { ajax } from '../requests/ajax.ts'
import { follow } from '../requests/follow.ts'
import { isOffline } from '../requests/refusal.ts'
import { user } from '../session/user.ts'
import { sameId } from '../text.ts'
import { currentGlobals } from '../house/quorlGlobals.ts'
import { quorls, type GroupRecord, type QuorlMember, type QuorlRecord } from '../house/quorls.ts'

/** One area from which external people can be locked out. */
export interface ExclusionCriterion {
  /** The state of a membership that locks it. */
  key: string
  text: string
}

/** The locks that are told of somebody, besides those of tools. */
type NamedLock = Exclude<Lock, 'noGlitch' | 'noHousekeeping' | 'noMoments'> | 'noMarket'

export type Person = Partial<QuorlMember> & UserEntry

const isActive = ({ isActivated }: Pick<QuorlMember, 'isActivated'>) => ['1', '4'].includes(String(isActivated))

/** People whom the directory lacks, as the server told of them. */
const strangers = new Map<string, UserEntry>()
const requestedUsers = new Set<string>()

/** Names are drawn again for every record that arrives. */
const arrivals = shallowRef(0)
events.on('newUserLoaded', () => void arrivals.value++)

/** The device keeps the answer: whoever may not look through the members reads names without a connection, too. */
function askFor(userID: Id) {
  const key = String(userID)
  if (requestedUsers.has(key)) return
  requestedUsers.add(key)
  function take(answer?: UserAnswer) {
    if (answer?.user) strangers.set(key, answer.user)
    else quorls.setMissingUser(userID)
    events.emit('newUserLoaded', { userID })
  }
  void follow(ajax(`user/${key}.json`, { quiet: true }).getc<UserAnswer>(), take, failure => {
    // Without a connection nothing is known about the person: the next one who asks tries again.
    if (isOffline(failure)) requestedUsers.delete(key)
    else if (!strangers.has(key)) take()
  })
}

/** Names that several people have. */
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
  const place = quorlID ? quorls.get()?.[quorlID] : lastQuorl(quorl => quorl.groups[groupID])
  return place?.groups[groupID]
}

/** Of the person in the last quorl that has her, or as the server told of her. */
function getUserData(userID: Id): Person | undefined {
  return lastQuorl(quorl => quorl.users[userID])?.users[userID] ?? strangers.get(String(userID))
}

/** What screens ask about people, groups and quorls. Whoever asks while drawing is drawn again when more is known. */
export const people = {
  isActive,
  getUserData,
  getGroup,

  /** Whether there is somebody in a group who hasn't left. */
  isAnybodyIn: (groupID: Id, quorlID = quorls.getGroup(groupID)?.quorlID): boolean =>
    quorls.getGroup2Users(groupID).some(id => isActive(quorls.getUser(id, quorlID) ?? { isActivated: '1' })),

  /** Empty until the server has told of somebody whom the directory lacks, and for good when it doesn't know her. */
  fromName(userID: Id | null | undefined): string {
    if (!userID) return ''
    void arrivals.value
    const name = getUserData(userID)?.name
    if (!name && quorls.get() && !quorls.isUserMissing(userID)) askFor(userID)
    return name ?? ''
  },
  /** Whether the server was asked and doesn't know the person. */
  isRemoved(userID: Id): boolean {
    void arrivals.value
    return quorls.isUserMissing(userID)
  },

  /** Whether somebody can no longer answer for what she wrote there. */
  hasLeft(userID: Id, quorlID?: Id): boolean {
    const member = quorls.getUser(userID, quorlID)
    return !member || String(member.isActivated) === '0'
  },

  /** Whoever may not look through the members of a quorl knows nobody's state. */
  areSeen: (quorlID: Id): boolean => !quorls.getUser(user.get()?.ID ?? '', quorlID)?.states?.includes('noMembers'),

  /** What tells somebody apart from others of the same name; nothing where there are none. */
  amongNamesakes(userID: Id): string {
    const { name = '', position, department } = getUserData(userID) ?? {}
    if (!sharedNames.value.has(name)) return ''
    // Whoever comes after a namesake who has left often does the same work.
    const places = quorls.getArray().flatMap(({ users }) => users[userID] ?? [])
    const hasLeft = places.length > 0 && !places.some(({ isActivated }) => Number(isActivated))
    return lang.list([hasLeft && lang.t('No longer works here', 'user'), position, department])
  },
  getUserPosition: (userID: Id) => getUserData(userID)?.position,
  /** In one quorl, or in any. */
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

  /** That of the own home quorl when none is named. */
  getQuorlColor: (quorlID: Id = user.get()?.homequorlID ?? '') => safeColor(quorls.get()?.[quorlID]?.mainColor) ?? '',

  /** The areas that the quorl of the app can lock for external people. */
  getPossibleExclusionCriteria(): ExclusionCriterion[] {
    const globals = currentGlobals.value
    if (!globals) return []
    const { wording } = globals
    const names: Record<NamedLock, string> = {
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
      // One lock shuts all tools.
      ...Object.values(quorls.getTmTools(globals.ID) ?? {}).map(tool => ({ key: 'noGlitch', text: tool.name })),
    ]
  },
  getExcludedAreasForUser(userID: Id): ExclusionCriterion[] {
    const states = quorls.get()?.[currentGlobals.value?.ID ?? '']?.users[userID]?.states ?? []
    return states.length ? people.getPossibleExclusionCriteria().filter(({ key }) => states.includes(key)) : []
  },
}
