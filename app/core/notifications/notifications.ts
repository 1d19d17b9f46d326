import { inBackground } from '@/device/lifecycle.ts'
import type { Id } from '@api/common.ts'
import type {
  ItemRef,
  NotificationRecord,
  NotificationsAnswer,
  NotificationsRequest,
} from '@api/entries/notifications.ts'
import { computed, shallowRef, watch } from 'vue'
import { events, type AppEvents } from '../events.ts'
import { openActivity } from '../links/openActivity.ts'
import { ajax } from '../requests/ajax.ts'
import { isOnline } from '../requests/network.ts'
import { user } from '../session/user.ts'
import { sameId } from '../text.ts'
import { whenIdle } from '../whenIdle.ts'

const pollIntervalMs = 60_000
/**
 * While offline, notifications are requested this often to detect when the server can be reached again. Everything that
 * waits for a connection then continues.
 */
const offlinePollIntervalMs = 5_000
const minIntervalMs = 5_000
/** The types of entries that are identified by a task and an occurrence. */
const taskFamily = ['taskEvent', 'todoEvent', 'repairEvent', 'guestEvent', 'tmEvent']

/** Undefined until the list was loaded from the device or the server. */
const loadedList = shallowRef<NotificationRecord[]>()
const list = computed(() => loadedList.value ?? [])
const request = () => ajax('notifications.json', { quiet: true })
const unreadIDs = computed(() => new Set(list.value.flatMap(({ notificationIDs }) => notificationIDs.map(String))))
let lastNotificationID: Id = 0
let lastLoadAt = -minIntervalMs
let isLoading = false
/** Whether a notification was read or dismissed since the list was requested. */
let isOutdated = false
let timer: ReturnType<typeof setTimeout> | undefined

function change(notifications: NotificationRecord[], what: AppEvents['notificationChange']['change']) {
  isOutdated = what !== 'load'
  if (loadedList.value || what === 'load') {
    loadedList.value = notifications
    request().setStored({}, { notifications })
  }
  events.emit('notificationChange', { notifications, change: what })
}

/**
 * Loads the notifications if there are new ones, or in any case with `full`. Errors are ignored, since the next request
 * follows within a minute.
 */
async function load(full = false) {
  const now = performance.now()
  if (full && isLoading) isOutdated = true
  // During the login, don't load anything: `loginComplete` does that.
  if (!user.isLoggedIn() || inBackground.value || isLoading) return
  const isTooSoon = now - lastLoadAt < minIntervalMs
  if (isTooSoon && !full) return

  lastLoadAt = now
  isLoading = true
  isOutdated = false
  const body: NotificationsRequest = full || !lastNotificationID ? {} : { lastNotificationID }
  const response = await request()
    .post<NotificationsAnswer>(body)
    .catch(() => undefined)
  isLoading = false
  if (response && isOutdated) {
    // Load again at once.
    lastLoadAt = -minIntervalMs
    return notifications.reload()
  }
  // Without a list, nothing has changed.
  if (!response?.notifications) return
  lastNotificationID = response.lastNotificationID ?? 0
  change(response.notifications, 'load')
}

/** Whether a notification, or any other reference to an entry, is about the entry that was read. */
export function isAbout(ref: ItemRef, read: AppEvents['itemRead']): boolean {
  const { itemType = ref.type, itemID = ref.ID, info } = ref
  if (typeof read.itemID !== 'object') return itemType === read.itemType && sameId(itemID, read.itemID)
  const { taskID, dayID, eventID } = read.itemID
  if (!taskFamily.includes(read.itemType)) return false
  const isSameTask = sameId(itemID, eventID) || sameId(info?.taskID ?? ref.taskID, taskID)
  return isSameTask && sameId(info?.dayID ?? ref.dayID, dayID)
}

/** The user's notifications, refreshed every minute while the app is in the foreground. */
export const notifications = {
  get: () => list.value,
  isKnown: () => loadedList.value !== undefined,
  /** Whether a notification was neither read nor dismissed yet. */
  isOpen: ({ notificationIDs }: Pick<NotificationRecord, 'notificationIDs'>) =>
    notificationIDs.some(ID => unreadIDs.value.has(String(ID))),
  /** Loads the whole list, even if the server has reported nothing new. */
  loadAll: () => load(true),
  reload() {
    clearTimeout(timer)
    if (!user.isLoggedIn()) return
    void load()
    timer = setTimeout(notifications.reload, isOnline.value ? pollIntervalMs : offlinePollIntervalMs)
  },
  hideNotification(notification: NotificationRecord) {
    if (!list.value.includes(notification)) return
    const otherNotifications = list.value.filter(other => other !== notification)
    change(otherNotifications, 'hide')
    const params = { notificationIDString: notification.notificationIDs.join('|') }
    // If this fails, the next load returns the notification again.
    ajax('notification/delete', { quiet: true, params })
      .get()
      .catch(() => (lastNotificationID = 0))
  },
  openNotification(notification: NotificationRecord) {
    openActivity(notification)
    if (notification.info?.deactivateOnClick === true) notifications.hideNotification(notification)
  },
}

export function initNotifications() {
  events.on('loginComplete', () => {
    loadedList.value ??= request().getStored<NotificationsAnswer>({})?.notifications
    void whenIdle(notifications.reload)
  })
  events.on('resumeApp', () => notifications.reload())
  // The user's permissions and language determine the content of the list. The server doesn't count such a change as
  // new, so request the whole list.
  events.on('cacheUpdated', ({ data }) => {
    if (!data.names.includes('rights')) return
    lastNotificationID = 0
    void load(true)
  })
  // Retry immediately if a request failed. If the device is offline, requests are repeated every few seconds, so that
  // the user gets new notifications soon after reconnecting.
  watch(isOnline, online => {
    if (online) return
    lastLoadAt = -minIntervalMs
    notifications.reload()
  })
  events.on('logoutComplete', () => {
    clearTimeout(timer)
    // The list is discarded, so the next response has to contain all notifications.
    loadedList.value = undefined
    lastNotificationID = 0
  })
  events.on('itemRead', ({ data }) => {
    const otherNotifications = list.value.filter(notification => !isAbout(notification, data))
    change(otherNotifications, 'read')
  })
}
