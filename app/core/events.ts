import type { Id } from '@api/common.ts'
import type { QuorlLock } from '@api/org/directory.ts'
import type { ItemRef, NotificationRecord } from '@api/entries/notifications.ts'
import type { SessionUser } from '@api/account/session.ts'
import { getCurrentScope, onScopeDispose } from 'vue'

/** Events that concern more than one folder of the app, with their data. */
export interface AppEvents {
  /** The session was stored, and is sent with all requests from now on. */
  authComplete: void
  loginProgress: { set?: number; add?: number }
  /**
   * The directory of users and hotels is ready. `isCache` is true for the first event, whose lists may come from the
   * cache. It is false once the lists have arrived from the server.
   */
  loginComplete: { isCache: boolean }
  /** The login is waiting for a step that the user has to complete first. */
  loginInterupt: void
  loginFailed: { reason?: string }
  /** The session is ending. It waits for the promises passed to `waitFor`, but not for long. */
  logoutProcess: { waitFor: (work: Promise<unknown>) => void }
  logoutComplete: void
  importantSettingsComplete: void
  /** The last session was restored without signing in. The first page waits for the promises passed to `waitFor`. */
  sessionRestored: { waitFor: (work: Promise<unknown>) => void }
  /** A different user has signed in in another tab of this browser. */
  userChanged: { other: SessionUser }
  /** The server has returned the hotels that have not approved this device yet. */
  quorlsLocked: { locked: Record<string, QuorlLock> }
  newUserLoaded: { userID: Id }
  language_changed: { id: string }
  /** The server reports that cached data such as "baseData" or "rights" has changed. */
  cacheUpdated: { names: string[] }
  /** The app is in the foreground again, or the user tapped the title to reload the data (`forced`). */
  resumeApp: { forced: boolean }
  /** The page is about to be reloaded for a new version. Handlers prevent that if data would be lost. */
  renewing: void
  /** A dialog that the user didn't ask for is about to open. Handlers prevent that while there is unsaved text. */
  interrupting: void
  /** An entry is about to be opened. A page that already shows it handles this itself, and prevents the default. */
  openingActivity: { ref: ItemRef }
  /** The user has seen an entry, so its notifications are removed. */
  itemRead: { itemType: string; itemID: Id | { taskID: Id; dayID: Id; eventID?: Id } }
  /** An entry was created, changed or deleted. Lists that contain it update themselves. */
  itemCreated: { item: object }
  itemUpdated: { item: object }
  itemRemoved: { item: object }
  /** A draft was saved or deleted. */
  draftChange: void
  notificationChange: { notifications: NotificationRecord[]; change: 'load' | 'hide' | 'read' }
}

export interface AppEvent<Data> {
  readonly data: Data
  readonly defaultPrevented: boolean
  /** Tells the emitter to skip its default action, if it has one. */
  preventDefault(): void
}

type Handler<Data> = (event: AppEvent<Data>) => void

const handlers = new Map<keyof AppEvents, Set<Handler<never>>>()

export const events = {
  /** Subscribes until the surrounding component or effect scope ends, or until the returned function is called. */
  on<Name extends keyof AppEvents>(name: Name, handler: Handler<AppEvents[Name]>): () => void {
    const list = handlers.get(name) ?? new Set()
    handlers.set(name, list.add(handler))
    const off = () => void list.delete(handler)
    if (getCurrentScope()) onScopeDispose(off)
    return off
  },

  once<Name extends keyof AppEvents>(name: Name, handler: Handler<AppEvents[Name]>): () => void {
    const off = events.on(name, event => {
      off()
      handler(event)
    })
    return off
  },

  emit<Name extends keyof AppEvents>(
    name: Name,
    ...[data]: AppEvents[Name] extends void ? [] : [AppEvents[Name]]
  ): AppEvent<AppEvents[Name]> {
    let defaultPrevented = false
    const event = {
      data: data as AppEvents[Name],
      get defaultPrevented() {
        return defaultPrevented
      },
      preventDefault() {
        defaultPrevented = true
      },
    }
    // Iterate over a copy, since a handler may remove itself or others.
    for (const handler of [...(handlers.get(name) ?? [])] as Handler<AppEvents[Name]>[]) handler(event)
    return event
  },
}
