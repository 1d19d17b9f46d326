import { isOnline } from '@/core/requests/network.ts'
import { RequestError } from '@/core/requests/request.ts'
import { errorBody, errorText, isNetworkError } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import type { AttachmentRecord, TicketAnswer } from '@api/entries/attachments.ts'
import { reactive, shallowReactive, watch } from 'vue'

/** An unfinished upload. */
export interface UploadProgress {
  title: string
  state: 'waiting' | 'running' | 'failed'
  /** Percent. */
  progress: number
  /** Time of the last progress, in Unix milliseconds. */
  movedAt: number
  error?: string
  /** Whether the server has rejected the file, so that retrying is pointless. */
  isRejected?: boolean
}

export type Fields = Record<string, unknown>

export interface Transfer {
  file: File
  parameters: Fields
  /** Reports the progress, in bytes. */
  progress(sent: number, total: number): void
  /** Resolves when the upload is cancelled. */
  timeout: Promise<void>
}

interface Job extends Transfer {
  entry: UploadProgress
  /** Number of consecutive attempts that failed because of the connection. */
  lost: number
  abort(): void
  /** Called with the uploaded file, or undefined if it was cancelled. */
  settle(record?: AttachmentRecord): void
}

interface Server {
  send(transfer: Transfer): Promise<AttachmentRecord>
  arrived(record: AttachmentRecord): void
  removeFromServer(record: AttachmentRecord): Promise<unknown>
}

export const isTooLarge = (failure: unknown) => failure instanceof RequestError && failure.status === 413
/** Whether the server has rejected the file itself. Other errors may be temporary. */
const isRejection = (failure: unknown) => !(failure instanceof RequestError) || [200, 413].includes(failure.status)

/** Returns the error for a file that is too large. `maxFileSize` is unknown if a proxy has rejected the file. */
export const tooLargeText = (maxFileSize?: number) =>
  maxFileSize
    ? lang.t('This file is too large. The limit is %size MB.', 'attachments', {
        '%size': Math.floor(maxFileSize / 1_000_000),
      })
    : lang.t('Error! Uploaded file is too large!', 'attachments')

/** Maximum number of automatic retries, since some files may break the connection every time. */
const maxAttempts = 4

/**
 * Milliseconds without progress after which the connection counts as dead. The browser may report an error much later.
 */
const stalledMs = 5_000

/** Returns the files whose upload only fails because of the connection. They can be queued on the device. */
export function stalledUploads<One extends UploadProgress>(files: One[], isOnline: boolean, now = Date.now()) {
  // A file that was sent completely isn't stuck: it may have arrived.
  const isStuck = ({ progress, movedAt }: One) => progress < 100 && now - movedAt >= stalledMs
  const isConnectionDead = files.every(file => file.state === 'failed' || isStuck(file))
  return files.filter(({ state, isRejected }) => {
    if (state !== 'failed') return isConnectionDead
    return !isOnline && !isRejected
  })
}

/** Uploads files one after the other, because a weak connection can handle one file better than several at once. */
export function uploadQueue({ send, arrived, removeFromServer }: Server) {
  const jobs = shallowReactive<Job[]>([])
  let isBusy = false
  /** Whether the server may have a file although its response got lost. */
  let mayHaveUnknownFiles = false

  const leave = (job: Job) => void jobs.splice(jobs.indexOf(job), 1)

  /** Uploads the next file, unless an upload is in progress, and then the one after it. */
  async function next() {
    const job = jobs.find(({ entry }) => entry.state === 'waiting')
    if (isBusy || !job) return
    isBusy = true
    job.entry.state = 'running'
    try {
      const record = await send(job)
      const isCancelled = !jobs.includes(job)
      if (isCancelled) {
        await removeFromServer(record)
      } else {
        leave(job)
        arrived(record)
        job.settle(record)
      }
    } catch (failure) {
      markFailed(job, failure)
    }
    isBusy = false
    void next()
  }

  /** Keeps the file in the queue for a retry, with the error. */
  function markFailed(job: Job, failure: unknown) {
    if (isNetworkError(failure)) {
      mayHaveUnknownFiles = true
      job.lost++
    } else {
      job.lost = 0
    }
    const error = isTooLarge(failure) ? tooLargeText(errorBody<TicketAnswer>(failure).maxFileSize) : errorText(failure)
    Object.assign(job.entry, { state: 'failed', progress: 0, error, isRejected: isRejection(failure) })
  }

  function retry(entry: UploadProgress) {
    Object.assign(entry, { state: 'waiting', error: undefined })
    void next()
  }

  return {
    get uploading() {
      return jobs.map(({ entry }) => entry)
    },
    /** Calls `settle` if lost responses have left unknown files on the server, and no upload is in progress. */
    async clear(settle: () => Promise<unknown>) {
      if (!mayHaveUnknownFiles || isBusy) return
      await settle()
      mayHaveUnknownFiles = false
    },
    /** The files that aren't uploaded yet. */
    files: () => jobs.map(({ file }) => file),
    /** The files whose upload only fails because of the connection. */
    stalledFiles(): File[] {
      const files = jobs.map(({ entry, file }) => ({ ...entry, file }))
      return stalledUploads(files, isOnline.value).map(({ file }) => file)
    },
    /** Resolves when no upload is in progress any more, or after `timeoutMs`. */
    settled(timeoutMs: number): Promise<void> {
      const areSettled = () => jobs.every(({ entry }) => entry.state === 'failed')
      return new Promise(resolve => {
        function resolveIfSettled(isSettled: boolean) {
          if (isSettled) resolve()
        }
        watch(areSettled, resolveIfSettled, { immediate: true })
        setTimeout(resolve, timeoutMs)
      })
    },
    /** Resolves when the file is uploaded or cancelled. After an error, it stays in the queue for a retry. */
    doUpload(file: File, parameters: Fields = {}): Promise<AttachmentRecord | undefined> {
      const entry = reactive<UploadProgress>({ title: file.name, state: 'waiting', progress: 0, movedAt: Date.now() })
      function progress(sentBytes: number, totalBytes: number) {
        entry.progress = (100 * sentBytes) / totalBytes
        entry.movedAt = Date.now()
      }
      let abort!: () => void
      const timeout = new Promise<void>(resolve => {
        abort = resolve
      })
      return new Promise(settle => {
        jobs.push({ file, parameters, progress, timeout, entry, lost: 0, abort, settle })
        void next()
      })
    },
    retry,
    /** Retries uploads that failed because of the connection. Call this when the device is online again. */
    retryLost() {
      for (const { entry, lost } of jobs) {
        if (entry.state === 'failed' && lost && lost < maxAttempts) retry(entry)
      }
    },
    cancelUpload(entry: UploadProgress) {
      const job = jobs.find(candidate => candidate.entry === entry)
      if (!job) return
      leave(job)
      // Don't abort a file that was sent completely: it may have arrived, and the response is needed to remove it from
      // the server.
      if (entry.progress < 100) job.abort()
      job.settle()
    },
  }
}
