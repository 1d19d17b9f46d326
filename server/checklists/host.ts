import type { ChecklistMode, ChecklistSubject, QuestRespondAnswer } from '../../api/tasks/checklists.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import type { EntryPlace } from '../entries/entry.ts'
import type { ShowFollowUp } from './responses.ts'

/** What a checklist is to whoever uses it, for the person who asks. The place is where its answers belong. */
export interface ChecklistUse extends EntryPlace {
  /** The checklist that holds now. */
  checklistID: number | null
  /** Whose answers count. */
  mode: ChecklistMode
  quorlID: number
  recipients: number[]
  /** It is there for one day, and isn't taken up again on others. */
  isOfDay?: boolean
  /** The machine that is worked at: measuring points that name none are read there. */
  assetID?: number
  /** May overwrite what others answered. */
  isManager: boolean
  showFollowUp: ShowFollowUp
  /** Called in the transaction that keeps an answer, which was given at that time. Says what came of it. */
  answered?(userID: number, isComplete: boolean, time: number): Pick<QuestRespondAnswer, 'info' | 'actions'>
}

/** Tasks, handovers and rooms' work use checklists; each says what it means by its subjects. */
export interface ChecklistHost {
  /** "tm2/checklists" */
  base: string
  /** Refuses whoever may not see it. An answer may have waited for a connection since the time that it was given. */
  use(request: FastifyRequest, item: ChecklistSubject, answerTime?: number): ChecklistUse
  /** Refuses whoever may not keep a checklist for it: an entry, or one that is yet to be made. Gives its quorl. */
  mayEdit(request: FastifyRequest, item: ChecklistSubject): number
  /** Whether anything else shows this checklist, so that it must not change under its readers. */
  isUsedBesides(db: Database, checklistID: number, item: ChecklistSubject): boolean
  /** Whether it is the checklist of the one that is named. */
  isUsedBy(db: Database, checklistID: number, item: ChecklistSubject): boolean
  /** Its checklist has changed without its form. */
  noteChange?(request: FastifyRequest, item: ChecklistSubject): void
}
