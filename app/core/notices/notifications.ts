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

const everyMinute = 60_000
/** While the server can't be reached this tells when it can be again, and all that waits for it goes on. */
const whileOffline = 5_000
const apart = 5_000
const taskFamily = ['taskEvent', 'todoEvent', 'repairEvent', 'guestEvent', 'tmEvent']

/** Nothing as long as neither the device nor the server has told. */
const known = shallowRef<NotificationRecord[]>()
const list = computed(() => known.value ?? [])
const request = () => ajax('notifications.json', { quiet: true })
const openIDs = computed(() => new Set(list.value.flatMap(one => one.notificationIDs.map(String))))
let lastNotificationID: Id = 0
let started = -apart
let isLoading = false
/** Something was read or put away since the list was asked for. */
let isOutdated = false
let timer: ReturnType<typeof setTimeout> | undefined

function change(notifications: NotificationRecord[], what: AppEvents['notificationChange']['change']) {
  isOutdated = what !== 'load'
  if (known.value || what === 'load') {
    known.value = notifications
    request().setStored({}, { notifications })
  }
  events.emit('notificationChange', { notifications, change: what })
}

/** Asks what is new, or with `full` for everything. Failures are silent: the next minute asks again. */
async function load(full = false) {
  const now = performance.now()
  if (full && isLoading) isOutdated = true
  // Whoever is still on her way in has it read once she is there.
  if (!user.isLoggedIn() || inBackground.value || isLoading || (!full && now - started < apart)) return
  started = now
  isLoading = true
  isOutdated = false
  const body: NotificationsRequest = full || !lastNotificationID ? {} : { lastNotificationID }
  const answer = await request()
    .post<NotificationsAnswer>(body)
    .catch(() => undefined)
  isLoading = false
  if (answer && isOutdated) {
    started = -apart
    return notifications.reload()
  }
  if (!answer?.notifications) return
  lastNotificationID = answer.lastNotificationID ?? 0
  change(answer.notifications, 'load')
}

/** Whether a notification, or whatever else opens an entry, is about the one that was read. */
export function isAbout(one: ItemRef, read: AppEvents['itemRead']): boolean {
  const { itemType = one.type, itemID = one.ID, info } = one
  if (typeof read.itemID !== 'object') return itemType === read.itemType && sameId(itemID, read.itemID)
  const { taskID, dayID, eventID } = read.itemID
  const sameTask = sameId(itemID, eventID) || sameId(info?.taskID ?? one.taskID, taskID)
  return taskFamily.includes(read.itemType) && sameTask && sameId(info?.dayID ?? one.dayID, dayID)
}

/** What happened on the entries that the person takes part in; fresh every minute while the app is in front. */
export const notifications = {
  get: () => list.value,
  isKnown: () => known.value !== undefined,
  /** Neither read nor put away yet. */
  isOpen: ({ notificationIDs }: Pick<NotificationRecord, 'notificationIDs'>) =>
    notificationIDs.some(ID => openIDs.value.has(String(ID))),
  load,
  reload() {
    clearTimeout(timer)
    if (!user.isLoggedIn()) return
    void load()
    timer = setTimeout(notifications.reload, isOnline.value ? everyMinute : whileOffline)
  },
  hideNotification(one: NotificationRecord) {
    if (!list.value.includes(one)) return
    change(
      list.value.filter(other => other !== one),
      'hide',
    )
    const params = { notificationIDString: one.notificationIDs.join('|') }
    // Whether it worked shows with the next load, which brings back what is still there.
    ajax('notification/delete', { quiet: true, params })
      .get()
      .catch(() => (lastNotificationID = 0))
  },
  openNotification(one: NotificationRecord) {
    openActivity(one)
    if (one.info?.deactivateOnClick === true) notifications.hideNotification(one)
  },
}

export function followNotifications() {
  events.on('loginComplete', () => {
    known.value ??= request().getStored<NotificationsAnswer>({})?.notifications
    void whenIdle(notifications.reload)
  })
  events.on('resumeApp', () => notifications.reload())
  // What she may read decides what stands there, and her language how. Nothing of that counts as new.
  events.on('cacheUpdated', ({ data }) => {
    if (!data.names.includes('rights')) return
    lastNotificationID = 0
    void load(true)
  })
  // One request alone may have got lost. Whoever is back from a cellar hears within seconds what is new.
  watch(isOnline, online => {
    if (online) return
    started = -apart
    notifications.reload()
  })
  events.on('logoutComplete', () => {
    clearTimeout(timer)
    // What the server need not send again goes with the list.
    known.value = undefined
    lastNotificationID = 0
  })
  events.on('itemRead', ({ data }) =>
    change(
      list.value.filter(one => !isAbout(one, data)),
      'read',
    ),
  )
}
