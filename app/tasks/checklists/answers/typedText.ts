import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Id } from '@api/common.ts'

interface Typed {
  place: string
  questID: Id
  text: string
}

const key = 'checklistTyped'
const store = () => localStorageCache(String(ajax.getUID() ?? ''))

/** What is in the field that one types in. There is only one at a time, and it is an answer once one leaves it. */
export const typedText = {
  keep: (typed: Typed) => store().setItem(key, typed, true),
  forget: () => store().removeItem(key),
  find(place: string): Typed | undefined {
    const typed = store().getItem<Typed>(key)
    return typed?.place === place ? typed : undefined
  },
}
