import { people } from '@/core/people/people.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskHistoryRow, TaskRecipient } from '@api/tasks/tasks.ts'
import { isOpen, recipientStateOrder } from '@api/tasks/taskStates.ts'
import { kindOf } from './taskKinds.ts'

type WithProgress = Pick<TaskEvent, 'recipients' | 'history'>

export interface RecipientRow extends TaskRecipient {
  /** The recipient's result, or the latest text about their part of the task. */
  result?: TaskHistoryRow
  /** Whether the recipient needn't do the task, because somebody else does it. */
  isSpared: boolean
}

/** Whether a row of the history is about the whole entry, not about a single recipient. */
export const isAboutAll = ({ userID }: TaskHistoryRow) => !userID || String(userID) === '0'

const isActive = ({ stateString }: TaskRecipient) => stateString !== 'inactive'

const hasResult = ({ result, attachements }: TaskHistoryRow) => Boolean(result ?? attachements)

const resultOf = ({ history }: Pick<WithProgress, 'history'>, recipientID: Id) =>
  history.findLast(row => hasResult(row) && (sameId(row.userID, recipientID) || sameId(row.createrID, recipientID)))

/**
 * Returns the recipients in this order: the user, those with a result, those who have to do it, those who don't, and
 * inactive ones.
 */
export function recipientRows(entry: WithProgress & Pick<TaskEvent, 'options'>, me: Id): RecipientRow[] {
  const responsible = responsibleRecipients(entry)
  const rows = entry.recipients.map(recipient => ({
    ...recipient,
    result: resultOf(entry, recipient.recipientID),
    isSpared: !responsible.includes(recipient),
  }))
  const rank = (row: RecipientRow) => {
    if (!isActive(row)) return 4
    if (sameId(row.recipientID, me)) return 0
    if (row.result) return 1
    return row.isSpared ? 3 : 2
  }
  return rows.sort((a, b) => rank(a) - rank(b))
}

/** Returns the latest result that concerns the whole entry, not a single recipient. */
export const commonResult = ({ history }: Pick<WithProgress, 'history'>) =>
  history.findLast(row => isAboutAll(row) && hasResult(row))

/** Returns the latest results, which are shown beside the recipients' names. */
export const latestResults = (entry: WithProgress) =>
  new Set([commonResult(entry), ...entry.recipients.map(recipient => resultOf(entry, recipient.recipientID))])

export const activeRecipients = ({ recipients }: Pick<WithProgress, 'recipients'>) => recipients.filter(isActive)

/** Returns the recipients who still have to do the task. */
export const openRecipients = ({ recipients }: Pick<WithProgress, 'recipients'>) =>
  recipients.filter(recipient => isOpen({ state: recipient.stateString }))

const stepOf = ({ stateString }: TaskRecipient) => (recipientStateOrder as readonly string[]).indexOf(stateString)

/**
 * Returns the recipients who are responsible for a task. If only one of several has to do it, these are the ones who
 * have got furthest, and those who have taken over from them, for example during an absence.
 */
function responsibleRecipients({ options, recipients }: Pick<TaskEvent, 'options' | 'recipients'>): TaskRecipient[] {
  const active = activeRecipients({ recipients })
  if (options.finishType !== 'one') return active

  const furthestStep = Math.max(...active.map(stepOf))
  const furthestRecipients = active.filter(recipient => stepOf(recipient) === furthestStep)
  const isInProcess = recipientStateOrder[furthestStep] === 'inProcess'
  if (!isInProcess || !hasValue(options.needsAcception)) return furthestRecipients

  // A recipient who accepts a task after a colleague has begun it takes it over. One who had accepted it before leaves
  // it to the colleague.
  const startTime = Math.min(...furthestRecipients.map(({ since }) => since ?? 0))
  const hasTakenOver = ({ stateString, since = 0 }: TaskRecipient) => stateString === 'inProgress' && since > startTime
  return active.filter(recipient => furthestRecipients.includes(recipient) || hasTakenOver(recipient))
}

/**
 * Returns a text such as "Ben +2" that says who has to do a task: the recipient who was active last, and the number of
 * others. Empty if the user has to do it.
 */
export function whoText(entry: Pick<TaskEvent, 'options' | 'recipients'>): string {
  const responsible = responsibleRecipients(entry).sort((a, b) => (b.since ?? 0) - (a.since ?? 0))
  const [latest] = responsible
  if (!latest || responsible.some(({ recipientID }) => people.isUser(recipientID))) return ''
  const name = people.fromName(latest.recipientID)
  const otherCount = responsible.length - 1
  return otherCount ? `${name} +${otherCount}` : name
}

/** Returns a text that says who of several recipients has to do the task. */
export function finishText({ type, options, recipients }: Pick<TaskEvent, 'type' | 'options' | 'recipients'>): string {
  const { section } = kindOf(type)
  if (options.finishType === 'coop') return lang.t('The recipients can complete the task cooperatively.', 'tasks')
  if (options.finishType === 'one') {
    const count = activeRecipients({ recipients }).length
    return lang.tn('One of %count people will do it', 'One of %count people will do it', count, 'tasks', {
      '%count': count,
    })
  }
  if (section === 'repairs') return lang.t('All recipients have to fullfill the repair order', 'tasks')
  if (section === 'guestRequests') return lang.t('All recipients have to fullfill the guest request', 'tasks')
  return lang.t('All recipients have to fullfill the task', 'tasks')
}
