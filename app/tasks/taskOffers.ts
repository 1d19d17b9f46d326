import { getTypeName } from '@/core/org/entryTypes.ts'
import { rights } from '@/core/org/rights.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { membership } from '@/core/people/membership.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { includesId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'
import { creatableKinds } from '@api/tasks/creationRules.ts'
import { computed } from 'vue'
import { createUrl } from './formUrls.ts'
import { kindOf } from './taskKinds.ts'

/** The hotels in which the user may create entries, by the type of entry. The current hotel comes first. */
const writableQuorls = computed(() => {
  const places = new Map<string, Id[]>()
  for (const quorl of membership.getSortedQuorls()) {
    for (const kind of creatableKinds(quorl, rights.of(quorl.ID))) {
      places.set(kind, [...(places.get(kind) ?? []), quorl.ID])
    }
  }
  return places
})

export const writableIn = (type: string): Id[] => writableQuorls.value.get(type) ?? []

/** Whether the user may create entries of this type in a hotel. To-dos are created as tasks. */
export const mayCreateIn = (quorlID: Id, type: string): boolean =>
  includesId(writableIn(type === 'TODO' ? 'TASK' : type), quorlID)

function nameOf(type: string): string {
  if (type === 'WALK') return lang.t('Walkthrough', 'tasks')
  if (type === 'INSPECTION') return lang.t('Inspection', 'tasks')
  return getTypeName(type)
}

const prefetchedKey = 'knowsFormTrees'

/**
 * Loads the locations and categories for all forms that the user may open, once after the first login on this device.
 * From then on they are cached, and the forms refresh them.
 */
export async function prefetchFormTrees() {
  const store = localStorageCache(String(ajax.getUID()))
  if (store.getItem(prefetchedKey)) return
  await rights.ready()
  const trees = [...writableQuorls.value.keys()].map(type => kindOf(type).tree)
  await Promise.all([...new Set([roomLocations, ...trees])].map(tree => tree?.ready?.()))
  store.setItem(prefetchedKey, true)
}

/** Returns the name of the intent that opens the form for a new entry of this type. */
export function intentType(type: string): string {
  if (kindOf(type).tool) return `create_generic_${type}`
  return type === 'TODO' ? 'create_task' : `create_${type.toLowerCase()}`
}

/**
 * Returns menu items to create entries of these types, or of all types that the user may create. With `place`, only for
 * this hotel.
 */
export function taskOffers(types?: string[], place?: Id): (CreateOffer & { type: string })[] {
  const offers: (CreateOffer & { type: string })[] = []
  for (const [type, writableIDs] of writableQuorls.value) {
    if (types && !types.includes(type)) continue
    const quorlIDs = place === undefined ? writableIDs : writableIDs.filter(ID => String(ID) === String(place))
    if (!quorlIDs.length) continue
    const url = (quorlID: Id) => createUrl(type, quorlID)
    offers.push({ type, text: nameOf(type), icon: type, intent: intentType(type), quorlIDs, url })
  }
  return offers
}
