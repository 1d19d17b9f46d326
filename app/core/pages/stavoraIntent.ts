import type { Id } from '@api/common.ts'
import { events } from '../events.ts'

/**
 * Where in the app the new entry was requested. Unlike the promise of an intent, this is stored with the form's draft,
 * so it survives a restart of the app.
 */
export interface IntentOrigin {
  /** The page to return to after saving. */
  url?: string
  /** The checklist item whose answer will link to the new entry. */
  question?: { place: string; questID: Id }
  /**
   * The entry that will link to the new one. The link is added to its attachments, hence their `path` and `subject`.
   */
  source?: { path: string; subject: Record<string, unknown>; place: Record<string, unknown>; role: string }
}

/** Values to prefill the new entry with. */
export interface IntentInfos {
  quorlID?: Id
  /** The kind of entry in capitals, such as "REPAIR". */
  type?: string
  /** The entry that the new one is a follow-up of. */
  subject?: unknown
  locationID?: Id
  categoryID?: Id
  locExtra?: string
  catExtra?: string
  locName?: string
  /** The title, from what the user has already written in a checklist. */
  words?: string
  /** The whole text as HTML, if it doesn't fit into the title. */
  text?: string
  /**
   * Photos that belong to the text. `photosIn` is the ID of the uploaded ones, `photos` contains files that aren't
   * uploaded yet.
   */
  photosIn?: Id
  photos?: File[]
  useTemplateID?: Id
  asking?: IntentOrigin
  /** The requesting screen continues with the saved entry, so don't open it. */
  preventOpening?: boolean
  /** The draft to continue, for the type "editDraft". */
  draft?: unknown
}

/**
 * A request to create an entry, sent by the screen that needs the entry to the form. The promise resolves once the
 * entry is saved.
 */
export interface IntentRecord<Answer = unknown> {
  readonly id: string
  /** "editDraft", "createRepair", or "create_" followed by the kind of entry. */
  readonly type: string
  readonly infos: IntentInfos
  /** Resolves with the response to saving, or rejects with "cancel" if the form was left. */
  readonly promise: Promise<Answer>
  resolve(response: Answer): void
  reject(reason: unknown): void
}

export interface IntentListener {
  match(intent: IntentRecord): boolean
  handle(intent: IntentRecord): void
}

const openIntents = new Map<string, IntentRecord>()
const listeners = new Map<number, IntentListener>()
let intentCount = 0
let listenerCount = 0

// A reload would lose the promises of open intents.
events.on('renewing', event => {
  if (openIntents.size) event.preventDefault()
})

export const stavoraIntent = {
  create<Answer = unknown>(type: string, infos: IntentInfos): IntentRecord<Answer> {
    const id = `i${++intentCount}`
    let settle!: { resolve: (response: Answer) => void; reject: (reason: unknown) => void }
    const promise = new Promise<Answer>((resolve, reject) => (settle = { resolve, reject }))
    // Most callers ignore a cancelled form: don't report it as an unhandled rejection.
    promise.catch(() => {})
    const intent: IntentRecord<Answer> = {
      id,
      type,
      infos,
      promise,
      resolve(response) {
        openIntents.delete(id)
        settle.resolve(response)
      },
      reject(reason) {
        openIntents.delete(id)
        settle.reject(reason)
      },
    }
    openIntents.set(id, intent as IntentRecord)
    return intent
  },

  /** Returns the unsubscribe function. */
  addListener(listener: IntentListener): () => void {
    const key = ++listenerCount
    listeners.set(key, listener)
    return () => void listeners.delete(key)
  },

  /** Passes the intent to the first listener that matches. Returns false if none does. */
  handle(intent: IntentRecord): boolean {
    const found = [...listeners.values()].find(listener => listener.match(intent))
    found?.handle(intent)
    return found !== undefined
  },

  /** Returns undefined once the intent is settled. */
  get: (id: string): IntentRecord | undefined => openIntents.get(id),
}
