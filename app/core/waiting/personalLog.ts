import { computed, ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import { events } from '../events.ts'
import { ajax } from '../requests/ajax.ts'
import { localStorageCache, type Store } from '../store/localStorageCache.ts'

interface Hooks<Log> {
  opened?: (log: Log) => unknown
  changed?: (log: Log, former: Log) => unknown
  /** Those that it names lie in a store of their own. */
  areFilesKept?: Readonly<Ref<boolean>>
}

/**
 * What one person has done and the server doesn't know yet, as this device keeps it: through a reload, a killed app and
 * her next login. `opened` hears what was found, `changed` what has taken the place of what.
 */
export function personalLog<Log extends object>(
  key: string,
  empty: Log,
  { opened, changed, areFilesKept }: Hooks<Log> = {},
) {
  const current: ShallowRef<Log> = shallowRef(empty)
  const isKept = ref(true)
  let store: Store | undefined
  let owner = ''

  const read = (): Log => ({ ...empty, ...store?.getItem<Log>(key) })

  // Another tab of the same person.
  window.addEventListener('storage', event => {
    if (owner && event.key === owner + key) current.value = read()
  })

  /** For the person who is signed in now. */
  function open() {
    const userID = String(ajax.getUID() ?? '')
    if (owner === userID) return
    owner = userID
    store = localStorageCache(userID)
    current.value = read()
    void opened?.(current.value)
  }
  // The first screen shows already what she has done before the app ended.
  open()
  events.on('loginComplete', open)

  const isAllKept = computed(() => isKept.value && areFilesKept?.value !== false)
  events.on('renewing', event => isAllKept.value || event.preventDefault())

  return {
    get value() {
      return current.value
    },
    /** false when the device has no room: this page alone has it then. */
    isKept: isAllKept,
    /** Whether requests still go out in the name of the log's owner. */
    isOurs: () => Boolean(owner) && String(ajax.getUID() ?? '') === owner,

    change(edit: (log: Log) => Log) {
      // Browsers throw away what they keep for a page, also while it is open.
      const former = isKept.value && store?.getText(key) ? read() : current.value
      current.value = edit(former)
      const text = JSON.stringify(current.value)
      store?.setText(key, text, true)
      isKept.value = store?.getText(key) === text
      void changed?.(current.value, former)
    },
  }
}
