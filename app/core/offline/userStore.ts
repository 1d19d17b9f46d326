import { computed, ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import { events } from '../events.ts'
import { ajax } from '../requests/ajax.ts'
import { localStorageCache, type Store } from '../store/localStorageCache.ts'

interface Hooks<Data> {
  opened?: (data: Data) => unknown
  changed?: (data: Data, previous: Data) => unknown
  changedInOtherTab?: (data: Data, previous: Data) => unknown
  /** Whether the files that the data refers to are stored, too. They have a store of their own. */
  areFilesKept?: Readonly<Ref<boolean>>
}

/**
 * Reactive data that the server doesn't have yet, such as queued changes. It is stored on the device for the signed-in
 * user, so it survives a reload, a killed app and the next login. `opened` is called with the stored data, `changed`
 * with the new and the previous data.
 */
export function createUserStore<Data extends object>(
  key: string,
  empty: Data,
  { opened, changed, changedInOtherTab, areFilesKept }: Hooks<Data> = {},
) {
  const current: ShallowRef<Data> = shallowRef(empty)
  const isDataStored = ref(true)
  let store: Store | undefined
  let owner = ''

  const read = (): Data => ({ ...empty, ...store?.getItem<Data>(key) })

  // Load the data again if another tab of the same user has changed it.
  window.addEventListener('storage', event => {
    if (!owner || event.key !== owner + key) return
    const previous = current.value
    current.value = read()
    void changedInOtherTab?.(current.value, previous)
  })

  /** Loads the data of the signed-in user. */
  function open() {
    const userID = String(ajax.getUID() ?? '')
    if (owner === userID) return
    owner = userID
    store = localStorageCache(userID)
    current.value = read()
    void opened?.(current.value)
  }
  // Don't wait for the login: the first screen should already show what the user did before the app was closed.
  open()
  events.on('loginComplete', open)

  const isEverythingStored = computed(() => isDataStored.value && areFilesKept?.value !== false)
  events.on('renewing', event => {
    // Data that exists only in this page would be lost.
    if (!isEverythingStored.value) event.preventDefault()
  })

  return {
    get value() {
      return current.value
    },
    /** false if the device is out of space: the data exists only in this page then. */
    isStored: isEverythingStored,
    /** Whether requests are still sent as the user who owns this data. */
    isOfCurrentUser: () => Boolean(owner) && String(ajax.getUID() ?? '') === owner,

    change(edit: (data: Data) => Data) {
      // A browser may evict localStorage while the page is open. Then continue with the copy in memory.
      const previous = isDataStored.value && store?.getText(key) ? read() : current.value
      current.value = edit(previous)
      const text = JSON.stringify(current.value)
      store?.setProtectedText(key, text)
      isDataStored.value = store?.getText(key) === text
      void changed?.(current.value, previous)
    },
  }
}
