import { ajax } from '@/core/requests/ajax.ts'
import { errorBody } from '@/core/requests/errors.ts'
import type { TicketAnswer, UploadTicket } from '@api/entries/attachments.ts'
import { shallowRef } from 'vue'
import { tooLargeText, type Fields } from './uploadQueue.ts'

/** Maximum size of an uploaded file in bytes, as the server sent it with the last ticket. */
let maxFileSize: number | undefined

/** Rejects a file that is too large before uploading it. */
export function requireAllowedSize({ size }: File) {
  if (maxFileSize && size > maxFileSize) throw tooLargeText(maxFileSize)
}

interface TicketOptions {
  /** An existing upload ticket to use, instead of requesting a new one. */
  first?: UploadTicket | null
  /**
   * Idempotency key: requests with the same key get the same ticket, since another tab may be sending the same files.
   */
  key?: string
  /** Called with each new ticket before it is used. `isReplaced` means that the old one had expired. */
  onTicket(answer: TicketAnswer, isReplaced: boolean): unknown
  /** Whether the user has just selected the files. Otherwise they are sent from the queue, in the background. */
  isUserInitiated?: boolean
}

/**
 * Manages the upload ticket of a form, under which the server collects the changes to its files. The ticket is
 * requested on first use.
 */
export function uploadTicket(path: string, subject: Fields, { first, key, onTicket, isUserInitiated }: TicketOptions) {
  const current = shallowRef(first ?? null)
  let ticketRequest: Promise<UploadTicket> | undefined = first ? Promise.resolve(first) : undefined

  async function requestTicket(): Promise<UploadTicket> {
    const isReplaced = current.value !== null
    const request = ajax(`${path}/getTicket`, { quiet: true, isUserInitiated })
    // With the same key, the server would return the expired ticket again.
    const answer = await request.post<TicketAnswer>(subject, isReplaced ? undefined : key)
    maxFileSize = answer.maxFileSize
    current.value = answer.ticket
    await onTicket(answer, isReplaced)
    return answer.ticket
  }
  /** Returns the ticket, which is requested on first use. After an error, the next call requests it again. */
  function get(): Promise<UploadTicket> {
    ticketRequest ??= requestTicket().catch(failure => {
      ticketRequest = undefined
      throw failure
    })
    return ticketRequest
  }

  return {
    /** The current ticket. Null until one was needed. */
    get current() {
      return current.value
    },
    get,
    /** Whether there is a ticket, or a request for one. */
    isRequested: () => ticketRequest !== undefined,
    /** Calls `send` with the current ticket. If that has expired, calls it once more with a new one. */
    async use<T>(send: (ticket: UploadTicket) => Promise<T>): Promise<T> {
      const ticket = await get()
      try {
        return await send(ticket)
      } catch (failure) {
        const isExpired = errorBody(failure).error === 'invalidTicket'
        if (!isExpired) throw failure
        // Another upload may have requested a new ticket already.
        if (current.value === ticket) ticketRequest = undefined
        return send(await get())
      }
    },
  }
}
