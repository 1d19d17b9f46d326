import { ajax } from '@/core/requests/ajax.ts'
import { answerOf } from '@/core/requests/refusal.ts'
import type { TicketAnswer, UploadTicket } from '@api/entries/attachments.ts'
import { shallowRef } from 'vue'
import { tooLargeText, type Fields } from './uploadQueue.ts'

/** In bytes, as the server said with the last ticket. */
let maxFileSize: number | undefined

/** Spares a file a way on which it would be refused. */
export function refuseTooLarge({ size }: File) {
  if (maxFileSize && size > maxFileSize) throw tooLargeText(maxFileSize)
}

interface TicketOptions {
  /** A session that is open already. */
  first?: UploadTicket | null
  /** Whoever asks for the first one under it gets the same: another tab may be sending the same files. */
  key?: string
  /** A ticket has come, in place of an older one where `isReplaced`. Nobody gets it before this is done. */
  begin(answer: TicketAnswer, isReplaced: boolean): unknown
  /** She has just chosen the files. Else they have waited, and are sent by themselves. */
  isHers?: boolean
}

/** Under its ticket the server collects what one form changes about its files. It is asked for when it is first needed. */
export function uploadTicket(path: string, subject: Fields, { first, key, begin, isHers }: TicketOptions) {
  const current = shallowRef(first ?? null)
  let asked: Promise<UploadTicket> | undefined = first ? Promise.resolve(first) : undefined

  async function ask(): Promise<UploadTicket> {
    const isReplaced = current.value !== null
    const asked = ajax(`${path}/getTicket`, { quiet: true, isHers })
    const answer = await asked.post<TicketAnswer>(subject, isReplaced ? undefined : key)
    maxFileSize = answer.maxFileSize
    current.value = answer.ticket
    await begin(answer, isReplaced)
    return answer.ticket
  }
  const get = () =>
    (asked ??= ask().catch(failure => {
      asked = undefined
      throw failure
    }))

  return {
    /** None while nothing has changed. */
    get current() {
      return current.value
    },
    get,
    /** There is one, or it is on its way. */
    isAsked: () => asked !== undefined,
    /** One that the server no longer knows is replaced once. */
    async use<T>(send: (ticket: UploadTicket) => Promise<T>): Promise<T> {
      const ticket = await get()
      try {
        return await send(ticket)
      } catch (failure) {
        if (answerOf(failure).error !== 'invalidTicket') throw failure
        if (current.value === ticket) asked = undefined
        return send(await get())
      }
    },
  }
}
