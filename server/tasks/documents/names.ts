import type { RecipientsJson } from '../../../api/common.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { namesOf } from '../../core/org/names.ts'
import type { Texts } from '../../core/texts.ts'
import { parkingStatesOf } from '../changing/parking.ts'

/** Returns functions that format names, times and states of tasks for PDFs and tables. */
export function namesFor(db: Database, events: TaskEvent[], texts: Texts, timezone: string) {
  const people = events.flatMap(event => [
    event.createrID,
    ...event.recipients.map(recipient => recipient.recipientID),
    ...event.history.flatMap(row => [row.createrID, row.userID ?? 0]),
    ...(event.clResponses ?? []).map(answer => answer.activeUserID),
    ...(event.realRecipients.user ?? []),
  ])
  const groups = events.flatMap(event => event.realRecipients.group ?? [])
  return taskNames(db, { people, groups }, texts, timezone)
}

export function taskNames(db: Database, IDs: Parameters<typeof namesOf>[1], texts: Texts, timezone: string) {
  const names = namesOf(db, IDs, texts, timezone)
  const state = (state: string) => texts.t(`${state}TaskState`, 'tasks')
  return {
    ...names,
    chosen: ({ user = [], group = [], all }: RecipientsJson) =>
      all
        ? texts.t('Everybody in the hotel', 'tasks')
        : [...group.map(names.group), ...user.map(names.person)].filter(Boolean).join(', '),
    state,
    /** Returns the state of a task and, if it is parked, the reason. */
    progress({ quorlID, stateString, secondaryState }: TaskEvent) {
      const parked = secondaryState && parkingStatesOf(db, Number(quorlID))[secondaryState]
      return [state(stateString), parked && translateDefaultNames(texts, parked.label)].filter(Boolean).join(', ')
    },
    priority: (priority = 'normal') => texts.t(`priority_${priority}`, 'tasks'),
  }
}

export type Names = ReturnType<typeof namesFor>
