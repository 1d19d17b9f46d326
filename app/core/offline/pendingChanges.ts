import type { UploadTicket } from '@api/entries/attachments.ts'
import { shallowReactive, watch } from 'vue'
import { makeid } from '../random.ts'
import { createFileStore, type PendingFile } from './fileStore.ts'
import { createUserStore } from './userStore.ts'
import { toSeconds } from '../time/dateTexts.ts'
import { ajax } from '../requests/ajax.ts'
import { isOnline } from '../requests/network.ts'
import { outbox, type AttemptResult } from './outbox.ts'
import { errorText, isNetworkError, isTemporary } from '../requests/errors.ts'
import type { RequestError } from '../requests/request.ts'

/** Files to upload before their change is sent, and how many of them the server already has. */
export interface PendingFiles {
  path: string
  subject: Record<string, unknown>
  kept: PendingFile[]
  ticket?: UploadTicket
  uploaded?: number
  /**
   * IDs of the uploaded files that still belong to the change, if the form has already uploaded files under this
   * ticket. The server removes the others.
   */
  shown?: number[]
}

/**
 * A change that is queued until the server has accepted it, such as a minibar charge or a new status of a room. Users
 * make these changes on their rounds, where they are often offline.
 */
export interface PendingChange {
  key: string
  path: string
  /** Body of the request. Includes the time of the tap as `createTime`. */
  body: object
  /** Description of the change for the user who made it, including any text they typed. */
  title: string
  /** The room or machine whose page shows the change while it is pending, such as "asset 7". */
  about: string
  /**
   * The resource that the change applies to, if several pages can change it: a room has one page for its cleaning, and
   * one for the inspection. Changes to the same resource are sent in order.
   */
  thing?: string
  /** Checklists whose pending answers must be sent before this change. */
  after?: string[]
  files?: PendingFiles
  /**
   * Whether this change is a step of a room or machine, such as "done". It removes earlier rejected changes of that
   * page, since the user has seen them.
   */
  isStep?: boolean
  /** URL of the form in which the user can enter the change again, if it conflicts with the current state. */
  formUrl?: string
  /** The server's reason for rejecting the change. */
  refusal?: string
  /** Whether the change conflicts with the current state (status 409), so that sending it again won't help. */
  isOutdated?: boolean
}

type NewChange = Omit<PendingChange, 'key'>

/** Settles the promise of a screen that waits for the response to its change. */
interface ResponseHandler {
  resolve(response: unknown): void
  reject(failure: unknown): void
}
const maxWaitMs = 6_000
const responseHandlers = shallowReactive(new Map<string, ResponseHandler>())
function takeResponseHandler(key: string) {
  const handler = responseHandlers.get(key)
  responseHandlers.delete(key)
  return handler
}
/** Tells the waiting screen to go on without a response. The change stays queued. */
const stopWaiting = (key: string) => takeResponseHandler(key)?.resolve(undefined)

/** A step that the server has accepted, and the time from which it applies there (Unix seconds). */
interface ConfirmedStep extends Pick<PendingChange, 'about' | 'body'> {
  since: number
}
const maxConfirmedSteps = 100

const withoutRejected = (changes: PendingChange[]) => changes.filter(({ refusal }) => !refusal)

export const pendingFiles = createFileStore('waitingFiles')
const store = createUserStore(
  'waitingChanges',
  { changes: [] as PendingChange[], taken: [] as ConfirmedStep[] },
  {
    ...pendingFiles.cleanUpHooks(({ changes }) => changes.flatMap(({ files }) => files?.kept ?? [])),
    // If another tab has sent a change that this one shows as pending, it would disappear here without a reload.
    // Compare the keys, not the number of changes: rejected ones stay in the store, and a new one may have been added.
    changedInOtherTab(now, previous) {
      const queuedKeys = new Set(withoutRejected(now.changes).map(({ key }) => key))
      if (withoutRejected(previous.changes).some(({ key }) => !queuedKeys.has(key))) scheduleReload()
    },
  },
)
/** Called without `reply` if the server rejected the change. */
type ResultListener = (sent: PendingChange, reply?: unknown) => void
const listeners = new Set<ResultListener>()

const reloadCallbacks = new Set<() => unknown>()
/** Changes that are sent within this time (in milliseconds) cause a single reload. */
const reloadBatchMs = 300
let reloadTimer: ReturnType<typeof setTimeout> | undefined
function scheduleReload() {
  reloadTimer ??= setTimeout(() => {
    reloadTimer = undefined
    for (const read of [...reloadCallbacks]) void read()
  }, reloadBatchMs)
}

const editChanges = (change: (all: PendingChange[]) => PendingChange[]) =>
  store.change(({ changes, taken }) => ({ changes: change(changes), taken }))
const queuedChanges = () => withoutRejected(store.value.changes)
const isQueued = (key: string) => queuedChanges().some(one => one.key === key)
/**
 * Resolves when the change is no longer queued, for example because the user discarded it. That may happen in another
 * tab.
 */
const untilDiscarded = (key: string) =>
  new Promise<void>(done =>
    watch(
      () => isQueued(key),
      () => done(),
      { once: true },
    ),
  )
const remove = ({ key }: PendingChange) => editChanges(all => all.filter(one => one.key !== key))

function markAccepted({ key, about, body }: PendingChange, { since }: { since?: number }) {
  const step = since === undefined ? [] : [{ about, body, since }]
  store.change(({ changes, taken }) => ({
    changes: changes.filter(one => one.key !== key),
    taken: [...taken, ...step].slice(-maxConfirmedSteps),
  }))
}

/** Sends the answers of a checklist; returns false if that failed. Injected by `start()`: nothing is sent before. */
let sendAnswers: ((place: string) => Promise<boolean>) | undefined
type SendFiles = (
  files: PendingFiles,
  note: (files: PendingFiles) => void,
  key: string,
  givenUp: Promise<void>,
) => Promise<UploadTicket>
/** Uploads the files of a change, and reports the progress through `note`. */
let sendFiles: SendFiles | undefined

async function sendAnswersFirst({ after = [] }: PendingChange) {
  for (const checklistKey of after) if (!(await sendAnswers!(checklistKey))) return false
  return true
}

const markRejected = ({ key }: PendingChange, failure: RequestError) =>
  editChanges(all =>
    all.map(one =>
      one.key === key ? { ...one, refusal: errorText(failure), isOutdated: failure.status === 409 } : one,
    ),
  )

async function sendChange(next: PendingChange): Promise<AttemptResult> {
  let handler: ResponseHandler | undefined
  let response: object | undefined
  const note = (files: PendingFiles) =>
    editChanges(all => all.map(one => (one.key === next.key ? { ...one, files } : one)))
  try {
    const ticket = next.files && (await sendFiles!(next.files, note, next.key, untilDiscarded(next.key)))
    if (!isQueued(next.key)) return 'gone'
    const body = { ...next.body, ...(ticket && { ticket }) }
    // Show the busy bar if any screen is waiting: its change may be queued behind this one.
    response = await ajax(next.path, { quiet: !responseHandlers.size }).post<object>(body, next.key)
    handler = takeResponseHandler(next.key)
    markAccepted(next, response)
    handler?.resolve(response)
  } catch (failure) {
    // A large file may break the connection each time, while smaller ones get through. So don't block the whole queue.
    if (isNetworkError(failure) || isTemporary(failure)) return next.files ? 'held up' : 'offline'
    handler = takeResponseHandler(next.key)
    if (handler) remove(next)
    else markRejected(next, failure as RequestError)
    // After a rejection, the server's state isn't what we assumed. Forget the steps that it accepted earlier for this
    // page, since they may no longer apply.
    store.change(one => ({ ...one, taken: one.taken.filter(({ about }) => about !== next.about) }))
    handler?.reject(failure)
  }
  if (!handler) {
    for (const listener of [...listeners]) listener(next, response)
    scheduleReload()
  }
  return 'gone'
}

const createQueue = (name: string, isOwn: (change: PendingChange) => boolean) =>
  outbox<PendingChange>({
    name,
    log: { isOfCurrentUser: () => Boolean(sendAnswers) && store.isOfCurrentUser() },
    queuedItems: queuedChanges,
    resourceOf: ({ thing, about }) => thing ?? about,
    isOwn,
    async attempt(next) {
      const outcome = (await sendAnswersFirst(next)) ? await sendChange(next) : 'held up'
      if (outcome === 'offline' || !isOnline.value) [...responseHandlers.keys()].forEach(stopWaiting)
      // The other queue may contain changes to the same resource, which had to wait for this one.
      else if (outcome === 'gone') queues.forEach(({ ensureRunning }) => ensureRunning())
      return outcome
    },
  })
/** The queues for changes without files and for those with files. `pendingChanges` explains how they work together. */
const queues = [
  createQueue('waitingChanges', ({ files }) => !files),
  createQueue('waitingFiles', ({ files }) => Boolean(files)),
]
const send = () => Promise.all(queues.map(queue => queue.send()))

function enqueue(change: NewChange): string {
  const key = makeid()
  const body = { ...change.body, createTime: toSeconds(new Date()) }
  const isDismissed = ({ about, refusal }: PendingChange) => change.isStep && refusal && about === change.about
  editChanges(all => [...all.filter(one => !isDismissed(one)), { ...change, body, key }])
  return key
}

/**
 * The offline queue of changes. Each change is stored on the device before it is sent, under its own idempotency key,
 * and stays until the server accepts or rejects it. All tabs of a user share this store.
 *
 * Two queues send the changes: one those with files, which may take minutes on a weak connection, and one all others.
 * Each runs in one tab at a time, and sends the changes of all tabs. Changes to the same resource (`thing`, or else
 * `about`) are sent in order, even if they are in different queues.
 *
 * | Attempt to send a change                             | The change                 | What has to wait for it       |
 * | ---------------------------------------------------- | -------------------------- | ----------------------------- |
 * | The server accepts it                                | is removed                 | nothing                       |
 * | The server rejects it                                | leaves the queue           | nothing                       |
 * | Failed: no response, or a temporary error            | stays in the queue         | all changes without files     |
 * | Failed, and the change has files                     | stays in the queue         | changes to the same resource  |
 * | The answers of its checklist (`after`) can't be sent | stays in the queue         | changes to the same resource  |
 *
 * Example: a comment on task 1 has a large video, whose upload keeps failing. Comments on task 2 are sent. Another one
 * on task 1 has to wait, until the upload succeeds or the user discards the first comment.
 *
 * Screens show the last loaded state with the pending changes applied. Screens of rooms and machines also apply the
 * steps that were accepted since. A rejection is reported to the screen that waits for the response. If there is none,
 * the change is kept with the reason and shown on every screen, until the user retries or discards it.
 *
 * Answers to checklists follow the same rules in a store of their own, `localAnswers.ts`: a newer answer replaces the
 * older one, and each item shows its own pending or rejected answer.
 */
export const pendingChanges = {
  get pending() {
    return queuedChanges()
  },
  get rejectedChanges() {
    return store.value.changes.filter(({ refusal }) => refusal)
  },
  /** Returns the pending changes of a page, except those that a screen is still waiting for. */
  ofPage: (name: string) => queuedChanges().filter(({ key, about }) => about === name && !responseHandlers.has(key)),
  /**
   * Returns the steps that the server has recently accepted for a room or machine. They are applied to pages from the
   * cache, which don't contain them yet.
   */
  confirmedSteps: (name: string) => store.value.taken.filter(({ about }) => about === name),
  isStored: store.isStored,
  start(answers: typeof sendAnswers, files?: typeof sendFiles) {
    sendAnswers = answers
    sendFiles = files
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
  async addAndWait<Reply>(change: NewChange): Promise<Reply | undefined> {
    const key = enqueue(change)
    const timer = setTimeout(stopWaiting, maxWaitMs, key)
    try {
      return await new Promise<Reply | undefined>((resolve, reject) => {
        responseHandlers.set(key, { resolve: resolve as ResponseHandler['resolve'], reject })
        void send()
      })
    } finally {
      clearTimeout(timer)
    }
  },
  /**
   * Call this when the user leaves the last screen of a page. Nothing waits for the results of its queued changes then,
   * so they go to `onResult`.
   */
  leavePage(name: string) {
    for (const { key, about } of queuedChanges()) if (about === name) stopWaiting(key)
  },
  send,
  retry(refused: PendingChange) {
    editChanges(all => all.map(one => (one.key === refused.key ? { ...one, refusal: undefined } : one)))
    void send()
  },
  /**
   * Removes a change that was rejected, or whose upload the user has given up. The changes queued behind it can be sent
   * then.
   */
  discard(change: PendingChange) {
    remove(change)
    void send()
  },
  /** Subscribes to the results of changes that no screen waited for. Returns the unsubscribe function. */
  onResult(listener: ResultListener) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  /**
   * Calls `read` after changes were sent that no screen waited for, or that another tab has sent. Calls it once for
   * several of them. Returns the unsubscribe function.
   */
  reloadAfterChanges(read: () => unknown) {
    reloadCallbacks.add(read)
    return () => void reloadCallbacks.delete(read)
  },
}
