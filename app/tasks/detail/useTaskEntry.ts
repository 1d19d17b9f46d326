import { ajax, FailedReply } from '@/core/ajax.ts'
import { events } from '@/core/events.ts'
import { whenOnlineAgain } from '@/core/network.ts'
import { isAbout, notifications } from '@/core/notifications.ts'
import { sameId } from '@/core/text.ts'
import type { Answer, Id } from '@api/common.ts'
import type { ItemRef, NotificationRecord } from '@api/notifications.ts'
import type { TaskDetailAnswer, TaskDetailRequest, TaskEvent, TaskUpdate } from '@api/tasks.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { isOffline } from '../statusAction.ts'
import { tappedEntry } from './knownEntries.ts'

/** After so long in the background an entry is read again. */
const stale = 300_000

export type Trouble = 'offline' | 'no access' | 'NO_EVENT_FOUND' | 'unknown'

function troubleOf(failure: unknown): Trouble {
  if (isOffline(failure)) return 'offline'
  const answer = (failure instanceof FailedReply ? failure.data : failure) as Answer | undefined
  const reason = [answer?.errors ?? answer?.error].flat()[0]
  return reason === 'no access' || reason === 'NO_EVENT_FOUND' ? reason : 'unknown'
}

/** Lists and actions tell less of an entry than its own reading: what they leave out stays as it was known. */
export function updated(known: TaskEvent | undefined, news: TaskEvent | undefined): TaskEvent | undefined {
  if (!known || !news || news.commentPool) return news ?? known
  return { ...known, ...news, attachements: known.attachements }
}

/**
 * One day of an entry: at once from the device, then fresh, and again whenever something happens to it elsewhere. Each
 * reading takes the place of the former one while the screen stays as it is.
 */
export function useTaskEntry({ taskID, dayID }: { taskID: Id; dayID: Id }) {
  const request: TaskDetailRequest = { taskID, dayID }
  const detail = ajax('tasks2/detail')
  const stored = detail.getStored<TaskDetailAnswer>(request)

  const entry = shallowRef(updated(stored?.event, tappedEntry(taskID, dayID)))
  const updates = shallowRef<TaskUpdate[]>(stored?.updateHistory ?? [])
  const trouble = ref<Trouble>()
  /** When the reader looked here before; what happened since is new to her. */
  const previousReadTime = ref<number | false>(false)
  /** Comments, answers and results are known, not only what a row tells. */
  const isWhole = ref(Boolean(stored))
  let latest = 0
  let readTime = 0
  /** Of the newest notification that was followed. */
  let toldTime = 0

  /** Takes a changed entry; readings that are still under way know less. */
  function show(changed: TaskEvent) {
    latest++
    entry.value = updated(entry.value, changed)
    detail.setStored(request, { success: true, event: entry.value, updateHistory: updates.value })
  }

  async function reload(background = false): Promise<void> {
    const own = ++latest
    readTime = Date.now()
    try {
      const body = background ? { ...request, background } : request
      const answer = await detail.post<TaskDetailAnswer>(body, !background)
      if (own !== latest) return
      if (!answer.success || !answer.event) throw answer
      updates.value = answer.updateHistory
      trouble.value = undefined
      isWhole.value = true
      show(answer.event)
      events.emit('itemUpdated', { item: answer.event })
      if (background) return
      const { dayID: day = 0, eventID, previousReadTime: before = false } = answer.event
      previousReadTime.value = before
      events.emit('itemRead', { itemType: 'tmEvent', itemID: { taskID, dayID: day, eventID } })
    } catch (failure) {
      if (own !== latest) return
      trouble.value = troubleOf(failure)
      if (trouble.value !== 'no access' && trouble.value !== 'NO_EVENT_FOUND') return
      detail.setStored(request, undefined)
      if (entry.value) events.emit('itemRemoved', { item: entry.value })
    }
  }

  const isOurs = (one: NotificationRecord) => {
    const { eventID = '', dayID: day = dayID } = entry.value ?? {}
    return isAbout(one, { itemType: 'tmEvent', itemID: { taskID, dayID: day, eventID } })
  }
  const isThis = ({ itemID, info, taskID: task = info?.taskID, dayID: day = info?.dayID }: ItemRef) =>
    sameId(itemID, entry.value?.eventID) ||
    (sameId(task, taskID) && Number(day ?? 0) === Number(entry.value?.dayID ?? dayID))

  events.on('resumeApp', ({ data }) => {
    if (data.forced || Date.now() - readTime > stale) void reload()
  })
  whenOnlineAgain(() => trouble.value === 'offline' && reload())
  events.on('notificationChange', ({ data }) => {
    if (data.change !== 'load') return
    const newest = Math.max(0, ...data.notifications.filter(isOurs).map(one => one.timestamp))
    if (newest <= toldTime) return
    toldTime = newest
    void reload(true)
  })
  events.on('openingActivity', event => {
    if (!isThis(event.data.ref)) return
    event.preventDefault()
    void reload()
  })
  // What is known is drawn before the server is asked.
  const timer = setTimeout(() => void reload(), entry.value ? 50 : 0)
  onScopeDispose(() => {
    clearTimeout(timer)
    latest++
  })

  return {
    entry,
    updates,
    trouble,
    isWhole,
    previousReadTime,
    reload,
    show,
    /** Everything new was seen: what told of it is done with. */
    hideNotifications: () => notifications.get().filter(isOurs).forEach(notifications.hideNotification),
  }
}
