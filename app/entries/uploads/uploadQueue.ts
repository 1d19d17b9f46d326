import { isOnline } from '@/core/requests/network.ts'
import { FailedReply } from '@/core/requests/reply.ts'
import { answerOf, failureText, isOffline } from '@/core/requests/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import type { AttachmentRecord, TicketAnswer } from '@api/entries/attachments.ts'
import { reactive, shallowReactive, watch } from 'vue'

/** A file that isn't on the server yet. */
export interface UploadProgress {
  title: string
  state: 'waiting' | 'running' | 'failed'
  /** Percent. */
  progress: number
  /** When something of it has left last, in milliseconds. */
  movedAt: number
  /** Why it failed. */
  error?: string
  /** The server doesn't want this file, however often it is sent. */
  refused?: boolean
}

export type Fields = Record<string, unknown>

export interface Transfer {
  file: File
  parameters: Fields
  /** Bytes that have left, of all. */
  progress(sent: number, total: number): void
  /** Resolves when nobody wants the file any more. */
  timeout: Promise<void>
}

interface Job extends Transfer {
  entry: UploadProgress
  /** How often it was sent, if the connection alone was to blame each time. */
  lost: number
  giveUp(): void
  /** With the record, or with nothing when the file was given up. */
  settle(record?: AttachmentRecord): void
}

interface Server {
  send(transfer: Transfer): Promise<AttachmentRecord>
  arrived(record: AttachmentRecord): void
  takeBack(record: AttachmentRecord): Promise<unknown>
}

export const isTooLarge = (failure: unknown) => failure instanceof FailedReply && failure.status === 413
/** The server has judged the file itself. Other failures are about the moment. */
const isRefused = (failure: unknown) => !(failure instanceof FailedReply) || [200, 413].includes(failure.status)

/** A proxy that refuses a file doesn't say how large one may be. */
export const tooLargeText = (maxFileSize?: number) =>
  maxFileSize
    ? lang.t('This file is too large. The limit is %size MB.', 'attachments', {
        '%size': Math.floor(maxFileSize / 1_000_000),
      })
    : lang.t('Error! Uploaded file is too large!', 'attachments')

/** A file that breaks the connection each time isn't sent for ever. */
const mostAttempts = 4

/** On a dead line nothing fails for long, and nothing moves. In milliseconds. */
const stillness = 5_000

/** Those of the files that nothing but the connection keeps from the server: they can wait for it on the device. */
export function lackConnection<One extends UploadProgress>(files: One[], isOnline: boolean, now = Date.now()) {
  // What has left completely may be there.
  const isStuck = ({ progress, movedAt }: One) => progress < 100 && now - movedAt >= stillness
  const isDead = files.every(file => file.state === 'failed' || isStuck(file))
  return files.filter(({ state, refused }) => (state === 'failed' ? !isOnline && !refused : isDead))
}

/** Files in line, one at a time: a weak connection is better spent on one file than on five halves. */
export function uploadQueue({ send, arrived, takeBack }: Server) {
  const jobs = shallowReactive<Job[]>([])
  let isBusy = false
  /** The server may have a file whose answer got lost. */
  let isUnclear = false

  const leave = (job: Job) => void jobs.splice(jobs.indexOf(job), 1)

  async function next() {
    const job = jobs.find(({ entry }) => entry.state === 'waiting')
    if (isBusy || !job) return
    isBusy = true
    job.entry.state = 'running'
    try {
      const record = await send(job)
      if (jobs.includes(job)) {
        leave(job)
        arrived(record)
        job.settle(record)
      } else await takeBack(record)
    } catch (failure) {
      const error = isTooLarge(failure)
        ? tooLargeText(answerOf<TicketAnswer>(failure).maxFileSize)
        : failureText(failure)
      isUnclear ||= isOffline(failure)
      job.lost = isOffline(failure) ? job.lost + 1 : 0
      Object.assign(job.entry, { state: 'failed', progress: 0, error, refused: isRefused(failure) })
    }
    isBusy = false
    void next()
  }

  function retry(entry: UploadProgress) {
    Object.assign(entry, { state: 'waiting', error: undefined })
    void next()
  }

  return {
    get uploading() {
      return jobs.map(({ entry }) => entry)
    },
    /** Asks `settle` to find out what the server has of files that seem not to have arrived, once none is on its way. */
    async clear(settle: () => Promise<unknown>) {
      if (!isUnclear || isBusy) return
      await settle()
      isUnclear = false
    },
    /** What isn't on the server yet. */
    files: () => jobs.map(({ file }) => file),
    /** Of those, what only lacks a connection. */
    heldUp(): File[] {
      const files = jobs.map(({ entry, file }) => ({ ...entry, file }))
      return lackConnection(files, isOnline.value).map(({ file }) => file)
    },
    /** Settles when nothing is on its way any more, or after so many milliseconds. */
    settled: (patience: number) =>
      new Promise<void>(done => {
        const areSettled = () => jobs.every(({ entry }) => entry.state === 'failed')
        watch(areSettled, are => are && done(), { immediate: true })
        setTimeout(done, patience)
      }),
    /** Settles when the file has arrived, or was given up. What fails stays in line, to be tried again. */
    doUpload(file: File, parameters: Fields = {}): Promise<AttachmentRecord | undefined> {
      const entry = reactive<UploadProgress>({ title: file.name, state: 'waiting', progress: 0, movedAt: Date.now() })
      const progress = (sent: number, total: number) =>
        void Object.assign(entry, { progress: (100 * sent) / total, movedAt: Date.now() })
      return new Promise(settle => {
        let giveUp!: () => void
        const timeout = new Promise<void>(done => (giveUp = done))
        jobs.push({ file, parameters, progress, timeout, entry, lost: 0, giveUp, settle })
        void next()
      })
    },
    retry,
    /** The server can be reached again: what only lacked a connection goes on by itself. */
    retryLost() {
      for (const { entry, lost } of jobs) {
        if (entry.state === 'failed' && lost && lost < mostAttempts) retry(entry)
      }
    },
    cancelUpload(entry: UploadProgress) {
      const job = jobs.find(one => one.entry === entry)
      if (!job) return
      leave(job)
      // What has left completely is there already; its answer tells how to take it back.
      if (entry.progress < 100) job.giveUp()
      job.settle()
    },
  }
}
