import { areaInfo, areas, moduleAreas, type Lock } from '@api/org/entryTypes.ts'
import type { Id } from '@api/common.ts'
import { lang } from '@/i18n/lang.ts'
import { computed } from 'vue'
import { possibleModules, type ModuleKey } from '../environment.ts'
import { user } from '../session/user.ts'
import { includesId, sameId } from '../text.ts'
import { people } from './people.ts'
import { currentGlobals } from '../org/quorlGlobals.ts'
import { quorls, type QuorlMember, type QuorlRecord } from '../org/quorls.ts'
import { rights } from '../org/rights.ts'

/** The member state that blocks access, by product. All custom tools share one. */
const productLocks = new Map<string, Lock | 'external' | undefined>([
  ...moduleAreas.map(area => [areas[area].module, areaInfo(area).lock] as const),
  // External users don't see machines.
  [areas.asset.module, 'external'],
  ['memberlist', areas.user.lock],
  ['moments', areas.moment.lock],
])

const ownEntry = (quorl: QuorlRecord): QuorlMember | undefined => quorl.users[user.get()?.ID ?? '']
const isLocked = (quorl: QuorlRecord, lock?: Lock | 'external') =>
  Boolean(lock && ownEntry(quorl)?.states?.includes(lock))

/** Whether the hotel has enabled a product and the user has access to it. */
function isAvailable(quorl: QuorlRecord, product: string): boolean {
  if (!quorl.products.includes(product)) return false
  const isTool = quorl.tmTools.some(tool => tool.productName === product)
  const lock = isTool ? areas.tool.lock : productLocks.get(product)
  return !isLocked(quorl, lock)
}

/** Hides the maintenance of machines ("ppm") from users without any permission for it. */
const canSeeModule = ({ ID }: QuorlRecord, module: ModuleKey) =>
  module !== areas.ppm.module || Object.keys(rights.of(ID)?.ppm ?? {}).length > 0

function isInSystemGroup(name: string, person: { ID: Id }, quorlOrID?: QuorlRecord | Id): boolean {
  const quorl = typeof quorlOrID === 'object' ? quorlOrID : quorls.get()?.[quorlOrID ?? '']
  if (!quorl) return false
  // Only system groups have `isPublic` 0. A hotel may have another group with the same name.
  const systemGroup = Object.values(quorl.groups).find(group => group.name === name && Number(group.isPublic) === 0)
  if (!systemGroup) return false
  return includesId(quorls.getGroup2Users(systemGroup.ID), person.ID)
}

const sortedQuorls = computed((): QuorlRecord[] => {
  const currentID = currentGlobals.value?.ID
  const isCurrent = ({ ID }: QuorlRecord) => sameId(ID, currentID)
  return quorls.getArray().sort((a, b) => Number(isCurrent(b)) - Number(isCurrent(a)) || lang.compare(a.name, b.name))
})

/** The hotels of the signed-in user, what they offer, and who administers them. */
export const membership = {
  /** The user's hotels: the current one first, then the others by name. */
  getSortedQuorls: () => sortedQuorls.value,

  /** The modules that are available to the user in at least one hotel. */
  getModules(): ModuleKey[] {
    const activeQuorls = quorls.getArray().filter(quorl => ownEntry(quorl)?.isActivated)
    const isOffered = (module: ModuleKey) =>
      activeQuorls.some(quorl => isAvailable(quorl, module) && canSeeModule(quorl, module))
    return possibleModules.filter(isOffered)
  },
  /** Whether a product is available to the user in a hotel or, without `quorlID`, in any of their hotels. */
  hasProduct(product: string, quorlID?: Id): boolean {
    if (quorlID) {
      const quorl = quorls.get()?.[quorlID]
      return quorl !== undefined && isAvailable(quorl, product)
    }
    return quorls.getArray().some(quorl => ownEntry(quorl)?.isActivated && isAvailable(quorl, product))
  },
  /** Whether the user is locked out of an area in the given hotel or, without `quorlID`, in all of their hotels. */
  isLockedOut: (lock: Lock, quorlID?: Id) =>
    quorls.getArray().every(quorl => (quorlID && !sameId(quorl.ID, quorlID)) || isLocked(quorl, lock)),
  /** Whether a group has any active members. Also returns true if the user has no access to the member list. */
  hasMembers: (groupID: Id, quorlID = quorls.getGroup(groupID)?.quorlID): boolean =>
    people.hasActiveMembers(groupID, quorlID) || Boolean(quorlID && membership.isLockedOut(areas.user.lock, quorlID)),
  /** Whether the user can see more than the name of another user. */
  canSeeUser: (userID: Id) => sameId(userID, user.get()?.ID) || !membership.isLockedOut(areas.user.lock),
  /** Whether the user is external in all of their hotels. External users see only what concerns them. */
  isExternalUserInAllQuorls: () => quorls.getArray().every(quorl => ownEntry(quorl)?.isExternal),

  getUserIsAdmin: (person: { ID: Id }, quorl?: QuorlRecord | Id) => isInSystemGroup('Admin', person, quorl),
  getUserIsMainAdmin: (person: { ID: Id }, quorl?: QuorlRecord | Id) => isInSystemGroup('MainAdmin', person, quorl),
}
