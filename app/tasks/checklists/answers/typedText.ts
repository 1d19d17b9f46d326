import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Id } from '@api/common.ts'

interface TypedText {
  place: string
  questID: Id
  text: string
}

const key = 'checklistTyped'
const store = () => localStorageCache(String(ajax.getUID() ?? ''))

/**
 * Stores the text that the user is typing into a checklist. It becomes an answer when the field loses the focus, so
 * there is only one such text at a time.
 */
export const typedText = {
  keep: (typed: TypedText) => store().setProtectedItem(key, typed),
  forget: () => store().removeItem(key),
  find(place: string): TypedText | undefined {
    const typed = store().getItem<TypedText>(key)
    return typed?.place === place ? typed : undefined
  },
}
