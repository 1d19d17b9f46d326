import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache, type Store } from '@/core/store/localStorageCache.ts'
import { readonly, ref, shallowRef } from 'vue'
import { emptyLog, type AnswerLog } from './answerLog.ts'
import { keptFiles } from './keptFiles.ts'

const key = 'checklistAnswers'

const current = shallowRef<AnswerLog>(emptyLog)
const isKept = ref(true)
let store: Store | undefined
let owner = ''

const filesOf = ({ waiting, refused }: AnswerLog) => [...waiting, ...refused].flatMap(({ files = [] }) => files)
const read = (): AnswerLog => ({ ...emptyLog, ...store?.getItem<AnswerLog>(key) })

// Another tab of the same person.
window.addEventListener('storage', event => {
  if (owner && event.key === owner + key) current.value = read()
})

/** The log of whoever is signed in, as this device keeps it: through a reload, a killed app and her next login. */
export const deviceLog = {
  get value() {
    return current.value
  },
  /** false when the device has no room: this page alone has the answers then. */
  isKept: readonly(isKept),
  /** Whether requests still go out in the name of the log's owner. */
  isOurs: () => Boolean(owner) && String(ajax.getUID() ?? '') === owner,

  /** For the person who is signed in now. */
  open() {
    const userID = String(ajax.getUID() ?? '')
    if (owner === userID) return
    owner = userID
    store = localStorageCache(userID)
    current.value = read()
    void keptFiles.sweep(filesOf(current.value))
  },
  change(edit: (log: AnswerLog) => AnswerLog) {
    if (!owner) deviceLog.open()
    const former = isKept.value ? read() : current.value
    current.value = edit(former)
    const text = JSON.stringify(current.value)
    store?.setText(key, text, true)
    isKept.value = store?.getText(key) === text
    const needed = filesOf(current.value).map(file => file.key)
    void keptFiles.remove(filesOf(former).filter(file => !needed.includes(file.key)))
  },
}
