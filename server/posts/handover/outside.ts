import type { ApiAction } from '../../../api/posts/handovers.ts'
import { setTimeout } from 'node:timers/promises'
import { minute } from '../../core/time/time.ts'

/** What a partner is asked to do. It comes once more with the same `ID` when nobody knows whether it arrived. */
export interface PartnerJob {
  ID: number
  /** How the partner itself calls what the handover is about. */
  reference: string
  action: string
  fields: Record<string, unknown>
}

/** A system whose handovers it can do something with. */
export interface Partner {
  /** Does it, and tells what came of it as markup. Throws `NotDone` for what it refuses; after any other fault it is asked again. */
  run(job: PartnerJob): Promise<string[]>
}

/** The no of a partner, as markup for whoever asked, or of the messenger: it isn't asked again. */
export class NotDone extends Error {}

/** What the hotel writes to a guest. Like a job, it may come again with the same `ID`. */
export interface GuestMessage {
  ID: number
  /** The guest, as the messenger calls her. */
  to: string
  text: string
  /** `file` is its name in the folder of files, `title` the one that people gave it. */
  files: { file: string; title: string; mimeType: string }[]
}

export interface Messenger {
  /** Throws `NotDone` for what the guest can't get; after any other fault it comes again. */
  send(message: GuestMessage): Promise<void>
}

/** The systems that this server is connected to. Whoever connects one keeps its secrets to himself. */
export const outside: { partners: Map<string, Partner>; messenger?: Messenger } = { partners: new Map() }

/** In milliseconds. A film takes its time on a bad line. */
const patience = 5 * minute * 1000

/**
 * Whoever never answers must not keep what comes next: after a while nobody knows whether it arrived. What follows from an
 * answer belongs into `answer`, since it may still come.
 */
export const inTime = <Answer>(answer: Promise<Answer>): Promise<Answer> =>
  Promise.race([
    answer,
    setTimeout(patience, undefined, { ref: false }).then(() => {
      throw new Error('No answer')
    }),
  ])

/** What a handover keeps of the system that it came from. */
export interface HandoverOptions {
  guest?: { name: string; picture?: string; address: string }
  partner?: { apiType: string; reference: string; actions: ApiAction[] }
}
