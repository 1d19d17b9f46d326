import { getTypeName } from '@/core/house/entryTypes.ts'
import { rights } from '@/core/house/rights.ts'
import { roomLocations } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { membership } from '@/core/people/membership.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { lang } from '@/i18n/lang.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'
import { writableKinds } from '@api/tasks/writing.ts'
import { computed } from 'vue'
import { createUrl } from './formUrls.ts'
import { kindOf } from './taskKinds.ts'

/** Where the signed-in person may write entries of each kind, the app's own quorl first. */
const writablePlaces = computed(() => {
  const places = new Map<string, Id[]>()
  for (const quorl of membership.getSortedQuorls()) {
    for (const kind of writableKinds(quorl, rights.of(quorl.ID))) {
      places.set(kind, [...(places.get(kind) ?? []), quorl.ID])
    }
  }
  return places
})

export const writableIn = (type: string): Id[] => writablePlaces.value.get(type) ?? []

function nameOf(type: string): string {
  if (type === 'WALK') return lang.t('Walkthrough', 'tasks')
  if (type === 'INSPECTION') return lang.t('Inspection', 'tasks')
  return getTypeName(type)
}

const known = 'knowsFormTrees'

/**
 * Places and kinds, from which one chooses in the forms that are open to her: read once after she has signed in. From
 * then on the device has them, and forms ask for newer ones.
 */
export async function readFormTrees() {
  const store = localStorageCache(String(ajax.getUID()))
  if (store.getItem(known)) return
  await rights.ready()
  const trees = [...writablePlaces.value.keys()].map(type => kindOf(type).tree)
  await Promise.all([...new Set([roomLocations, ...trees])].map(tree => tree?.ready?.()))
  store.setItem(known, true)
}

/** By which other screens ask for an entry of this kind. */
export const intentType = (type: string) =>
  kindOf(type).tool ? `create_generic_${type}` : `create_${type === 'TODO' ? 'task' : type.toLowerCase()}`

/** What she may write of these kinds, or of all, in one quorl or anywhere. */
export function taskOffers(types?: string[], place?: Id): (CreateOffer & { type: string })[] {
  return [...writablePlaces.value].flatMap(([type, all]) => {
    const quorlIDs = place === undefined ? all : all.filter(ID => String(ID) === String(place))
    if (!quorlIDs.length || (types && !types.includes(type))) return []
    const url = (quorlID: Id) => createUrl(type, quorlID)
    return { type, text: nameOf(type), icon: type, intent: intentType(type), quorlIDs, url }
  })
}
