import type { Id } from '@api/common.ts'
import { events } from '../events.ts'

/** What asks for an entry. Unlike a promise it outlasts the app, with what stands in the form. */
export interface Asking {
  /** The way back there, for whoever goes on with it. */
  url?: string
  /** The question of a checklist whose answer is to name the new entry. */
  question?: { place: string; questID: Id }
  /** The entry whose files are to name it, by their path and their subject. */
  source?: { path: string; subject: Record<string, unknown>; place: Record<string, unknown>; role: string }
}

/** What is known of the entry that is asked for. */
export interface IntentInfos {
  quorlID?: Id
  /** The kind of entry in capitals, such as "REPAIR". */
  type?: string
  /** The entry that the new one follows up. */
  subject?: unknown
  locationID?: Id
  categoryID?: Id
  locExtra?: string
  catExtra?: string
  locName?: string
  /** What whoever found it has written about it already. */
  words?: string
  /** The same as markup, where a title can't hold it. */
  text?: string
  /** The pool of the photos beside them, and those that the server doesn't have yet. */
  photosIn?: Id
  photos?: File[]
  useTemplateID?: Id
  asking?: Asking
  /** Whoever asked goes on with the saved entry, so it is not opened. */
  preventOpening?: boolean
  /** The draft to go on with, of the type "editDraft". */
  draft?: unknown
}

/** "Make an entry of this kind, and tell me which": travels from the screen that asks to the one that saves. */
export interface IntentRecord<Answer = unknown> {
  readonly id: string
  /** "editDraft", "createRepair", or "create_" and a kind of entry. */
  readonly type: string
  readonly infos: IntentInfos
  /** Gives the save answer, or fails with "cancel" when the form was left. */
  readonly promise: Promise<Answer>
  resolve(answer: Answer): void
  reject(reason: unknown): void
}

export interface IntentListener {
  match(intent: IntentRecord): boolean
  handle(intent: IntentRecord): void
}

const open = new Map<string, IntentRecord>()
const listeners = new Map<number, IntentListener>()
let intentCount = 0
let listenerCount = 0

events.on('renewing', event => open.size && event.preventDefault())

export const stavoraIntent = {
  create<Answer = unknown>(type: string, infos: IntentInfos): IntentRecord<Answer> {
    const id = `i${++intentCount}`
    let settle!: { resolve: (answer: Answer) => void; reject: (reason: unknown) => void }
    const promise = new Promise<Answer>((resolve, reject) => (settle = { resolve, reject }))
    // Most who ask don't care when the form is left.
    promise.catch(() => {})
    const intent: IntentRecord<Answer> = {
      id,
      type,
      infos,
      promise,
      resolve(answer) {
        open.delete(id)
        settle.resolve(answer)
      },
      reject(reason) {
        open.delete(id)
        settle.reject(reason)
      },
    }
    open.set(id, intent as IntentRecord)
    return intent
  },

  /** Gives the function that removes the listener. */
  addListener(listener: IntentListener): () => void {
    const key = ++listenerCount
    listeners.set(key, listener)
    return () => void listeners.delete(key)
  },

  /** Hands the intent to the first listener that takes it; false when none does. */
  handle(intent: IntentRecord): boolean {
    const taker = [...listeners.values()].find(listener => listener.match(intent))
    taker?.handle(intent)
    return taker !== undefined
  },

  /** Nothing once the intent is settled. */
  get: (id: string): IntentRecord | undefined => open.get(id),
}
