import { people } from '@/core/people/people.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskHistoryRow, TaskRecipient } from '@api/tasks/tasks.ts'
import { isOpen, steps } from '@api/tasks/taskStates.ts'
import { kindOf } from './taskKinds.ts'

type Worked = Pick<TaskEvent, 'recipients' | 'history'>

export interface RecipientRow extends TaskRecipient {
  /** What she gave when she was done, or what was last said about her part. */
  result?: TaskHistoryRow
  /** Somebody else has taken it. */
  isSpared: boolean
}

/** Rows without a recipient are about the entry as a whole. */
export const isAboutAll = ({ userID }: TaskHistoryRow) => !userID || String(userID) === '0'

const isActive = ({ stateString }: TaskRecipient) => stateString !== 'inactive'

const hasResult = ({ result, attachements }: TaskHistoryRow) => Boolean(result ?? attachements)

const resultOf = ({ history }: Pick<Worked, 'history'>, recipientID: Id) =>
  history.findLast(row => hasResult(row) && (sameId(row.userID, recipientID) || sameId(row.createrID, recipientID)))

/** Oneself first, then who has said something, then who does it, and at the end those who are out of it. */
export function recipientRows(entry: Worked & Pick<TaskEvent, 'options'>, me: Id): RecipientRow[] {
  const hasIt = doers(entry)
  const rows = entry.recipients.map(one => ({
    ...one,
    result: resultOf(entry, one.recipientID),
    isSpared: !hasIt.includes(one),
  }))
  const rank = (row: RecipientRow) => {
    if (!isActive(row)) return 4
    if (sameId(row.recipientID, me)) return 0
    if (row.result) return 1
    return row.isSpared ? 3 : 2
  }
  return rows.sort((a, b) => rank(a) - rank(b))
}

/** The result that was given for the entry as a whole. */
export const commonResult = ({ history }: Pick<Worked, 'history'>) =>
  history.findLast(row => isAboutAll(row) && hasResult(row))

/** What each has said last stands with her name. */
export const latestResults = (entry: Worked) =>
  new Set([commonResult(entry), ...entry.recipients.map(one => resultOf(entry, one.recipientID))])

export const activeRecipients = ({ recipients }: Pick<Worked, 'recipients'>) => recipients.filter(isActive)

/** Those who still have to do it. */
export const openRecipients = ({ recipients }: Pick<Worked, 'recipients'>) =>
  recipients.filter(one => isOpen({ state: one.stateString }))

const stepOf = ({ stateString }: TaskRecipient) => (steps as readonly string[]).indexOf(stateString)

/** Whose it is: where one of several does it, it is hers who has taken it, also in the place of somebody who is away. */
function doers({ options, recipients }: Pick<TaskEvent, 'options' | 'recipients'>): TaskRecipient[] {
  const active = activeRecipients({ recipients })
  const furthest = Math.max(...active.map(stepOf))
  const begun = Math.min(...active.flatMap(one => (stepOf(one) === furthest ? (one.since ?? 0) : [])))
  // Whoever had accepted it before leaves it to the one who has begun.
  const isTaken = ({ stateString, since = 0 }: TaskRecipient) =>
    hasValue(options.needsAcception) && stateString === 'inProgress' && steps[furthest] === 'inProcess' && since > begun
  return options.finishType === 'one' ? active.filter(one => stepOf(one) === furthest || isTaken(one)) : active
}

/** Whom somebody else's entry waits for: the one who did something last, and how many there are besides. */
export function whoText(entry: Pick<TaskEvent, 'options' | 'recipients'>): string {
  const [first, ...others] = doers(entry).sort((a, b) => (b.since ?? 0) - (a.since ?? 0))
  if (!first || [first, ...others].some(one => people.isUser(one.recipientID))) return ''
  const name = people.fromName(first.recipientID)
  return others.length ? `${name} +${others.length}` : name
}

/** Who has to do it, where several are asked. */
export function finishText({ type, options, recipients }: Pick<TaskEvent, 'type' | 'options' | 'recipients'>): string {
  const { section } = kindOf(type)
  if (options.finishType === 'coop') return lang.t('The recipients can complete the task cooperatively.', 'tasks')
  if (options.finishType === 'one') {
    const count = recipients.length
    return lang.tn('One of %count people does it', 'One of %count people does it', count, 'tasks', {
      '%count': count,
    })
  }
  if (section === 'repairs') return lang.t('All recipients have to fullfill the repair order', 'tasks')
  return section === 'guestRequests'
    ? lang.t('All recipients have to fullfill the guest request', 'tasks')
    : lang.t('All recipients have to fullfill the task', 'tasks')
}
