import type { ChecklistMode, ChecklistSubject, QuestRespondAnswer } from '../../api/tasks/checklists.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import type { EntryRef } from '../entries/entry.ts'
import type { ShowFollowUp } from './responses.ts'

/**
 * How an entry uses its checklist, and what this user may do with it. The answers are stored under the key of the
 * entry.
 */
export interface ChecklistUse extends EntryRef {
  /** ID of the entry's current checklist. */
  checklistID: number | null
  /** Whose answers count. In mode "each", every recipient answers the checklist separately. */
  mode: ChecklistMode
  quorlID: number
  recipients: number[]
  /**
   * Whether the checklist is answered on one date only, rather than again and again. A changed answer then corrects the
   * meter reading, instead of adding another one.
   */
  isForOneDate?: boolean
  /** The machine that the work is about. Checklist items that measure a value without naming a machine refer to it. */
  assetID?: number
  /** Whether the user may overwrite the answers of others. */
  isManager: boolean
  showFollowUp: ShowFollowUp
  /**
   * Called in the transaction that stores an answer. `time` is when the answer was given. Returns what the app should
   * offer next.
   */
  answered?(userID: number, isComplete: boolean, time: number): Pick<QuestRespondAnswer, 'info' | 'actions'>
}

/** Connects checklists to the entries that use them: tasks, handovers, and work in rooms. */
export interface ChecklistHost {
  /** Base path of the checklist routes, such as "tm2/checklists". */
  base: string
  /**
   * Returns how the entry uses its checklist, or throws if the user may not see it. `answerTime` is when the user gave
   * an answer, since queued answers arrive later.
   */
  use(request: FastifyRequest, item: ChecklistSubject, answerTime?: number): ChecklistUse
  /**
   * Returns the quorl of the entry, or throws if the user may not save a checklist for it. The entry may not exist yet.
   */
  requireEdit(request: FastifyRequest, item: ChecklistSubject): number
  /** Whether other entries use this checklist, too, so that it can't be changed in place. */
  isUsedElsewhere(db: Database, checklistID: number, item: ChecklistSubject): boolean
  /** Whether this is the checklist of the entry. */
  isChecklistOf(db: Database, checklistID: number, item: ChecklistSubject): boolean
  /** Called after a checklist has changed without a change of the entry itself. */
  noteChange?(request: FastifyRequest, item: ChecklistSubject): void
}
