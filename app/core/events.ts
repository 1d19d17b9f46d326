import type { Id } from '@api/common.ts'
import type { QuorlLock } from '@api/house/directory.ts'
import type { ItemRef, NotificationRecord } from '@api/entries/notifications.ts'
import type { SessionUser } from '@api/account/session.ts'
import { getCurrentScope, onScopeDispose } from 'vue'

/** What happens in the app and concerns more than one folder of it, with what each event tells. */
export interface AppEvents {
  /** The session values are set; requests carry them from now on. */
  authComplete: void
  loginProgress: { set?: number; add?: number }
  /** A session is built: from stored lists (`isCache`), or from fresh ones. */
  loginComplete: { isCache: boolean }
  /** The login waits for something that the person must do first. */
  loginInterupt: void
  loginFailed: { reason?: string }
  /** Who has to leave something in order here is waited for, but not for long. */
  logoutProcess: { waitFor: (work: Promise<unknown>) => void }
  logoutComplete: void
  importantSettingsComplete: void
  /** The session of the last start goes on; nobody has signed in for it. Its first screen waits for what is to come before. */
  sessionRestored: { waitFor: (work: Promise<unknown>) => void }
  /** Another tab of this browser signed in as someone else. */
  userChanged: { other: SessionUser }
  /** Which quorls wait for this device to be admitted, as the server has just said. */
  quorlsLocked: { locked: Record<string, QuorlLock> }
  newUserLoaded: { userID: Id }
  language_changed: { id: string }
  /** The server names lists that changed, such as "baseData" and "rights". */
  cacheUpdated: { names: string[] }
  /** The app is in front again, or someone asked for fresh data by a tap on the title (`forced`). */
  resumeApp: { forced: boolean }
  /** The page is about to begin anew, with a newer app. Whoever holds what would be lost prevents it. */
  renewing: void
  /** Something that runs by itself is about to lay a question over the page. Whoever holds unsaved words prevents it. */
  interrupting: void
  /** An entry is about to be opened; a screen that shows it already takes it over. */
  openingActivity: { ref: ItemRef }
  /** Someone has seen an entry: its notifications are done with. */
  itemRead: { itemType: string; itemID: Id | { taskID: Id; dayID: Id; eventID?: Id } }
  /** An entry is new, has changed, or is gone: lists that hold it follow. */
  itemCreated: { item: object }
  itemUpdated: { item: object }
  itemRemoved: { item: object }
  /** A draft was kept or deleted. */
  draftChange: void
  notificationChange: { notifications: NotificationRecord[]; change: 'load' | 'hide' | 'read' }
}

export interface AppEvent<Data> {
  readonly data: Data
  readonly defaultPrevented: boolean
  /** Takes the matter over from whoever raised the event, where that is possible. */
  preventDefault(): void
}

type Handler<Data> = (event: AppEvent<Data>) => void

const handlers = new Map<keyof AppEvents, Set<Handler<never>>>()

export const events = {
  /** Ends with the component or effect scope in which it is called; elsewhere it lasts until the returned function is called. */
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
    // A copy, since a handler may remove itself or others.
    for (const handler of [...(handlers.get(name) ?? [])] as Handler<AppEvents[Name]>[]) handler(event)
    return event
  },
}
