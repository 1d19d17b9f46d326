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
  /** The current checklist. */
  checklistID: number | null
  /** Whose answers count. */
  mode: ChecklistMode
  quorlID: number
  recipients: number[]
  /**
   * The checklist is answered on one date only, and not again on others. So a changed answer corrects a meter reading,
   * and isn't another one.
   */
  isForOneDate?: boolean
  /** The machine that this work is about. Measuring points that name no machine belong to it. */
  assetID?: number
  /** May overwrite the answers of others. */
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
  /** Base path of the routes, such as "tm2/checklists". */
  base: string
  /**
   * Returns how the entry uses its checklist, or throws if the user may not see it. `answerTime` is when an answer was
   * given, since queued ones arrive later.
   */
  use(request: FastifyRequest, item: ChecklistSubject, answerTime?: number): ChecklistUse
  /**
   * Returns the quorl of the entry, or throws if the user may not save a checklist for it. The entry may not exist yet.
   */
  requireEdit(request: FastifyRequest, item: ChecklistSubject): number
  /** Whether anything else uses this checklist, so that it can't be changed in place. */
  isUsedElsewhere(db: Database, checklistID: number, item: ChecklistSubject): boolean
  /** Whether this is the checklist of the entry. */
  isChecklistOf(db: Database, checklistID: number, item: ChecklistSubject): boolean
  /** Called after a checklist has changed without a change of the entry itself. */
  noteChange?(request: FastifyRequest, item: ChecklistSubject): void
}
