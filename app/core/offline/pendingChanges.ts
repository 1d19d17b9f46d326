import type { UploadTicket } from '@api/entries/attachments.ts'
import { watch } from 'vue'
import { makeid } from '../random.ts'
import { ajax } from '../requests/ajax.ts'
import { errorText, isNetworkError, isTemporary } from '../requests/errors.ts'
import { isOnline } from '../requests/network.ts'
import type { RequestError } from '../requests/request.ts'
import { toSeconds } from '../time/dateTexts.ts'
import { changeResults } from './changeResults.ts'
import { createFileStore } from './fileStore.ts'
import {
  add,
  confirm,
  hasLeftQueue,
  isQueued,
  noLocalChanges,
  queuedChanges,
  reject,
  rejectedChanges,
  remove,
  update,
  type LocalChanges,
  type PendingChange,
  type PendingFiles,
} from './localChanges.ts'
import { outbox, type AttemptResult } from './outbox.ts'
import { createUserStore } from './userStore.ts'

export type { PendingChange, PendingFiles }
type NewChange = Omit<PendingChange, 'key'>

/** Functions of higher folders. `start()` injects them. */
interface Senders {
  /** Sends the queued answers of a checklist. Returns false if that failed. */
  sendAnswers(checklistKey: string): Promise<boolean>
  /** Uploads the files of a change, and stores the progress, so that the next attempt can resume it. */
  uploadFiles(
    files: PendingFiles,
    storeProgress: (files: PendingFiles) => void,
    key: string,
    whenDiscarded: Promise<void>,
  ): Promise<UploadTicket>
}

export const pendingFiles = createFileStore('waitingFiles')
const store = createUserStore('waitingChanges', noLocalChanges, {
  ...pendingFiles.cleanUpHooks(({ changes }: LocalChanges) => changes.flatMap(({ files }) => files?.kept ?? [])),
  // If another tab has sent a change that this one shows as pending, it would disappear here without a reload.
  changedInOtherTab(now, previous) {
    if (hasLeftQueue(now, previous)) changeResults.reloadPages()
  },
})

/**
 * Resolves when the change is no longer queued, for example because the user discarded it. That may happen in another
 * tab.
 */
const whenDiscarded = ({ key }: PendingChange) =>
  new Promise<void>(done =>
    watch(
      () => isQueued(store.value, key),
      () => done(),
      { once: true },
    ),
  )

/** Takes a change that the server has rejected out of the queue, and reports the error. */
function handleRejection(change: PendingChange, failure: unknown) {
  const reason = { refusal: errorText(failure), isOutdated: (failure as RequestError).status === 409 }
  // If a screen is waiting for the response, it shows the error itself.
  const isShownByScreen = changeResults.isAwaited(change.key)
  store.change(local => reject(local, change, isShownByScreen ? undefined : reason))
  changeResults.deliver(change, { failure })
}

/**
 * Attempts to send a change.
 *
 * | Result                                    | The change         | What has to wait for it                       |
 * | ----------------------------------------- | ------------------ | --------------------------------------------- |
 * | The server accepts it                     | is removed         | nothing                                       |
 * | The server rejects it                     | leaves the queue   | nothing                                       |
 * | No response, or a temporary error         | stays in the queue | all without files, and those for its resource |
 * | The same, and the change has files        | stays in the queue | later changes for the same resource           |
 * | Its checklist (`after`) can't be sent yet | stays in the queue | later changes for the same resource           |
 */
async function sendChange(next: PendingChange, { sendAnswers, uploadFiles }: Senders): Promise<AttemptResult> {
  const { key, path, files, after = [] } = next
  for (const checklistKey of after) {
    const isSent = await sendAnswers(checklistKey)
    if (!isSent) return 'held up'
  }
  const storeProgress = (progress: PendingFiles) => store.change(local => update(local, next, { files: progress }))
  let response: { since?: number }
  try {
    const ticket = files && (await uploadFiles(files, storeProgress, key, whenDiscarded(next)))
    if (!isQueued(store.value, key)) return 'gone'
    const body = ticket ? { ...next.body, ticket } : next.body
    // Show the busy bar if any screen is waiting: its change may be queued behind this one.
    response = await ajax(path, { quiet: !changeResults.isAnyAwaited() }).post(body, key)
  } catch (failure) {
    // A large file may break the connection each time, while smaller ones get through. So don't block the whole queue.
    if (isNetworkError(failure) || isTemporary(failure)) return files ? 'held up' : 'offline'
    handleRejection(next, failure)
    return 'gone'
  }
  store.change(local => confirm(local, next, response.since))
  changeResults.deliver(next, { response })
  return 'gone'
}

/** One queue for changes without files, and one for those with files. Empty until `start()`: nothing is sent before. */
const queues: ReturnType<typeof outbox>[] = []
const createQueue = (name: string, senders: Senders, isOwn: (change: PendingChange) => boolean) =>
  outbox<PendingChange>({
    name,
    store,
    queuedItems: () => queuedChanges(store.value),
    resourceOf: ({ thing, about }) => thing ?? about,
    isOwn,
    async attempt(next) {
      const result = await sendChange(next, senders)
      if (result === 'offline' || !isOnline.value) {
        changeResults.stopAllWaiting()
      } else if (result === 'gone') {
        // The other queue may contain changes to the same resource, which had to wait for this one.
        queues.forEach(({ ensureRunning }) => ensureRunning())
      }
      return result
    },
  })
const send = () => Promise.all(queues.map(queue => queue.send()))

function enqueue(change: NewChange): string {
  const key = makeid()
  const body = { ...change.body, createTime: toSeconds(new Date()) }
  store.change(local => add(local, { ...change, body, key }))
  return key
}

/**
 * The offline queue of changes. Each change is stored on the device before it is sent, and stays until the server
 * accepts or rejects it. All tabs of a user share this store.
 *
 * Changes to the same resource (`thing`, or else `about`) are sent in order. Changes with files have a queue of their
 * own, since an upload may take minutes or keep failing. Example: a comment on task 1 has a large video. Comments on
 * task 2 are sent meanwhile. Another one on task 1 has to wait, until the upload succeeds or the user discards the first
 * comment.
 *
 * Screens show the last loaded state with the pending changes applied. `localChanges.ts` defines what is stored, and
 * `changeResults.ts` who gets the response. Answers to checklists have a queue of their own, `answerQueue.ts`.
 */
export const pendingChanges = {
  get pending() {
    return queuedChanges(store.value)
  },
  /** Rejected changes for which no screen was waiting. Every screen shows them, until the user retries or discards them. */
  get rejectedChanges() {
    return rejectedChanges(store.value)
  },
  /** Returns the pending changes of a page, except those that a screen is still waiting for. */
  ofPage: (name: string) =>
    queuedChanges(store.value).filter(({ key, about }) => about === name && !changeResults.isAwaited(key)),
  /**
   * Returns the steps that the server has recently accepted for a room or machine. They are applied to pages from the
   * cache, which don't contain them yet.
   */
  confirmedSteps: (name: string) => store.value.taken.filter(({ about }) => about === name),
  isStored: store.isStored,
  /** Starts sending changes, now and after every login. This includes changes from earlier sessions. */
  start(senders: Senders) {
    queues.push(
      createQueue('waitingChanges', senders, ({ files }) => !files),
      createQueue('waitingFiles', senders, ({ files }) => Boolean(files)),
    )
    queues.forEach(queue => queue.start())
  },
  add(change: NewChange) {
    enqueue(change)
    void send()
  },
  /**
   * Like `add()`, for a screen that needs the response. Rejects if the server rejects the change. Resolves with
   * undefined if the response takes more than six seconds, or if the device is offline; the change stays queued then.
   */
  addAndWait<Reply>(change: NewChange): Promise<Reply | undefined> {
    const response = changeResults.waitFor<Reply>(enqueue(change))
    void send()
    return response
  },
  /**
   * Call this when the user leaves the last screen of a page. Nothing waits for the results of its queued changes then,
   * so they go to `onResult`.
   */
  leavePage(name: string) {
    for (const { key, about } of queuedChanges(store.value)) {
      if (about === name) changeResults.stopWaiting(key)
    }
  },
  send,
  retry(rejected: PendingChange) {
    store.change(local => update(local, rejected, { refusal: undefined }))
    void send()
  },
  /**
   * Removes a change that was rejected, or whose upload the user has given up. The changes queued behind it can be sent
   * then.
   */
  discard(change: PendingChange) {
    store.change(local => remove(local, change))
    void send()
  },
  onResult: changeResults.onResult,
  reloadAfterChanges: changeResults.reloadAfterChanges,
}
