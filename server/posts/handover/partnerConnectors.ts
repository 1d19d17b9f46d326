import type { ApiAction } from '../../../api/posts/handovers.ts'
import { setTimeout } from 'node:timers/promises'
import { secondsPerMinute } from '../../core/time/time.ts'

/**
 * A job for the external system of a partner. If it is unclear whether the job has arrived, it is sent again with the
 * same `ID`.
 */
export interface PartnerJob {
  ID: number
  /** The partner's own ID for the subject of the handover. */
  reference: string
  action: string
  fields: Record<string, unknown>
}

/** An external system that sends handovers, and carries out their actions. */
export interface Partner {
  /**
   * Carries out a job, and returns the results as markup. Throws `FinalRejection` if the job is rejected. After any
   * other error it is sent again.
   */
  run(job: PartnerJob): Promise<string[]>
}

/**
 * Thrown if a partner or messenger has rejected a job or message, so that it isn't sent again. The error message of a
 * partner is markup for the user.
 */
export class FinalRejection extends Error {}

/** A message from the hotel to a guest. Like a job, it may be sent again with the same `ID`. */
export interface GuestMessage {
  ID: number
  /** The address of the guest in the messenger. */
  to: string
  text: string
  /** `file` is the name on the disk, `title` the one that users see. */
  files: { file: string; title: string; mimeType: string }[]
}

export interface Messenger {
  /** Throws `FinalRejection` if the guest can't get the message. After any other error it is sent again. */
  send(message: GuestMessage): Promise<void>
}

/** The external systems that this server is connected to. Each connector manages its own credentials. */
export const externalSystems: { partners: Map<string, Partner>; messenger?: Messenger } = { partners: new Map() }

/** Timeout in milliseconds. Sending a video takes long on a bad connection. */
const timeoutMs = 5 * secondsPerMinute * 1000

/**
 * Rejects after a timeout, so that a system that never responds doesn't block what comes next. The response may still
 * arrive later: handle it inside of `answer`.
 */
export const withTimeout = <Answer>(answer: Promise<Answer>): Promise<Answer> =>
  Promise.race([
    answer,
    setTimeout(timeoutMs, undefined, { ref: false }).then(() => {
      throw new Error('No answer')
    }),
  ])

/** Where a handover came from: a guest, or the system of a partner. */
export interface HandoverOptions {
  guest?: { name: string; picture?: string; address: string }
  partner?: { apiType: string; reference: string; actions: ApiAction[] }
}
