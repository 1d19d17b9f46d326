import type { Id, RecipientsJson } from '../../../api/common.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import type { Texts } from '../../core/texts.ts'
import { parkingStatesOf } from '../changing/parking.ts'

/** Returns functions that format names, times and states of tasks for PDFs and tables. */
export function createFormatterForEvents(db: Database, events: TaskEvent[], texts: Texts, timezone: string) {
  const people = events.flatMap(usersNamedIn)
  const groups = events.flatMap(event => event.realRecipients.group ?? [])
  return createTaskFormatter(db, { people, groups }, texts, timezone)
}

/** Returns all users whom the details of a task name. */
const usersNamedIn = ({ createrID, recipients, history, clResponses = [], realRecipients }: TaskEvent): Id[] => [
  createrID,
  ...recipients.map(recipient => recipient.recipientID),
  ...history.flatMap(step => [step.createrID, step.userID ?? 0]),
  ...clResponses.map(answer => answer.activeUserID),
  ...(realRecipients.user ?? []),
]

/** Like `createFormatterForEvents()`, for these users and groups. */
export function createTaskFormatter(
  db: Database,
  IDs: Parameters<typeof createFormatter>[1],
  texts: Texts,
  timezone: string,
) {
  const formatter = createFormatter(db, IDs, texts, timezone)
  const stateName = (state: string) => texts.t(`${state}TaskState`, 'tasks')
  return {
    ...formatter,
    /** Returns the names of the users and groups that were selected. */
    chosen({ user = [], group = [], all }: RecipientsJson): string {
      if (all) return texts.t('Everybody in the hotel', 'tasks')
      return [...group.map(formatter.group), ...user.map(formatter.person)].filter(Boolean).join(', ')
    },
    state: stateName,
    /** Returns the state of a task and, if it is parked, the reason. */
    progress({ quorlID, stateString, secondaryState }: TaskEvent): string {
      const parkingState = secondaryState ? parkingStatesOf(db, Number(quorlID))[secondaryState] : undefined
      if (!parkingState) return stateName(stateString)
      const reason = translateDefaultNames(texts, parkingState.label)
      return [stateName(stateString), reason].filter(Boolean).join(', ')
    },
    priority: (priority = 'normal') => texts.t(`priority_${priority}`, 'tasks'),
  }
}

export type TaskFormatter = ReturnType<typeof createFormatterForEvents>
