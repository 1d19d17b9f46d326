import { areaInfo, areas, moduleAreas, type Lock } from '@api/house/entryTypes.ts'
import type { Id } from '@api/common.ts'
import { lang } from '@/i18n/lang.ts'
import { computed } from 'vue'
import { possibleModules, type ModuleKey } from '../environment.ts'
import { user } from '../session/user.ts'
import { sameId } from '../text.ts'
import { people } from './people.ts'
import { currentGlobals } from '../house/quorlGlobals.ts'
import { quorls, type QuorlMember, type QuorlRecord } from '../house/quorls.ts'
import { rights } from '../house/rights.ts'

/** What keeps people out of a product; one lock shuts all tools. */
const productLocks = new Map<string, Lock | 'external' | undefined>([
  ...moduleAreas.map(area => [areas[area].module, areaInfo(area).lock] as const),
  // The machines are shown to people of the house.
  [areas.asset.module, 'external'],
  ['memberlist', areas.user.lock],
  ['moments', areas.moment.lock],
])

const ownEntry = (quorl: QuorlRecord): QuorlMember | undefined => quorl.users[user.get()?.ID ?? '']
const isShut = (quorl: QuorlRecord, lock?: Lock | 'external') =>
  Boolean(lock && ownEntry(quorl)?.states?.includes(lock))

/** Whether a quorl has switched it on, and lets this person in. */
function offers(quorl: QuorlRecord, product: string): boolean {
  const isTool = quorl.tmTools.some(tool => tool.productName === product)
  return quorl.products.includes(product) && !isShut(quorl, isTool ? areas.tool.lock : productLocks.get(product))
}

/** Few look after machines; for all others there is nothing to see of it. */
const seesAny = ({ ID }: QuorlRecord, module: ModuleKey) =>
  module !== areas.ppm.module || Object.keys(rights.of(ID)?.ppm ?? {}).length > 0

function isInGroup(name: string, person: { ID: Id }, place?: QuorlRecord | Id): boolean {
  const quorl = typeof place === 'object' ? place : place && quorls.get()?.[place]
  // A hotel may call another group the same.
  const group = quorl && Object.values(quorl.groups).find(one => one.name === name && Number(one.isPublic) === 0)
  return Boolean(group && quorls.getGroup2Users(group.ID).some(id => sameId(id, person.ID)))
}

const sortedQuorls = computed((): QuorlRecord[] => {
  const first = currentGlobals.value?.ID
  return quorls
    .getArray()
    .sort((a, b) => Number(sameId(b.ID, first)) - Number(sameId(a.ID, first)) || lang.compare(a.name, b.name))
})

/** The quorls of whoever is signed in, what they offer her, and who looks after them. */
export const membership = {
  /** The quorl that the app runs for first, the others by name. */
  getSortedQuorls: () => sortedQuorls.value,

  /** The modules that some quorl of this person offers her. */
  getModules(): ModuleKey[] {
    const own = quorls.getArray().filter(quorl => ownEntry(quorl)?.isActivated)
    return possibleModules.filter(module => own.some(quorl => offers(quorl, module) && seesAny(quorl, module)))
  },
  hasProduct(product: string, quorlID?: Id): boolean {
    const place = quorlID && quorls.get()?.[quorlID]
    if (quorlID) return Boolean(place && offers(place, product))
    return quorls.getArray().some(quorl => ownEntry(quorl)?.isActivated && offers(quorl, product))
  },
  /** Whether an area is shut for this person in a quorl, or wherever she works. */
  isKeptOut: (lock: Lock, quorlID?: Id) =>
    quorls.getArray().every(quorl => (quorlID && !sameId(quorl.ID, quorlID)) || isShut(quorl, lock)),
  /** Whether somebody is in a group who hasn't left. Whoever may not look through the members takes it for granted. */
  hasMembers: (groupID: Id, quorlID = quorls.getGroup(groupID)?.quorlID): boolean =>
    people.isAnybodyIn(groupID, quorlID) || Boolean(quorlID && membership.isKeptOut(areas.user.lock, quorlID)),
  /** Whether somebody's page tells her more than a name. */
  seesPerson: (userID: Id) => sameId(userID, user.get()?.ID) || !membership.isKeptOut(areas.user.lock),
  /** People from outside see only what concerns them. */
  isExternalUserInAllQuorls: () => quorls.getArray().every(quorl => ownEntry(quorl)?.isExternal),

  getUserIsAdmin: (person: { ID: Id }, quorl?: QuorlRecord | Id) => isInGroup('Admin', person, quorl),
  getUserIsMainAdmin: (person: { ID: Id }, quorl?: QuorlRecord | Id) => isInGroup('MainAdmin', person, quorl),
}
