/*
 * Turns occurrence rows into the task records that the API sends to one user. `loadAll()` first
 * collects the related rows for the whole list, and each record is then put together from them,
 * mostly by `eventID`. The order within a record matters: recipients give the progress, the
 * progress helps to decide the rights, and both decide which actions are offered, which history
 * texts are readable and how much of the checklist's progress is shown.
 */
import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { ChecklistMeta, QuestState } from '../../../api/tasks/checklists.ts'
import type { TaskEvent, TaskHistoryRow, TaskPriority, TaskRole } from '../../../api/tasks/tasks.ts'
import { activeRecipientsOf, isOpen, displayedState, type TaskProgress } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { attachmentRecord, type AttachmentRow } from '../../entries/files/attachments.ts'
import { offeredActions } from '../actions.ts'
import { repeatOf } from '../series/rule.ts'
import { mayReadResult, taskRights, type TaskRights } from '../rights.ts'
import { loadAll, type Loaded, type OccurrenceReaderRow } from './loadAll.ts'
import {
  filesOfResult,
  optionsOf,
  taskProgress,
  type OccurrenceRow,
  type HistoryRow,
  type RecipientRow,
  type TaskOptions,
} from '../rows.ts'

/**
 * The stored priority is an index into this array, so the order must not change: 2 is sent as
 * 'high'. A number beyond the end is sent as 'normal'.
 */
export const priorities: TaskPriority[] = ['low', 'normal', 'high', 'max']

/** Returns tasks as the API sends them, with the rights and actions of this user. */
export function taskEvents(db: Database, userID: number, occurrences: OccurrenceRow[]): TaskEvent[] {
  // Loaded once for the whole list. The result has the same order and length as `occurrences`.
  const loaded = loadAll(db, userID, occurrences)
  return occurrences.map(occurrence => taskEvent(loaded, userID, occurrence))
}

/**
 * `loaded` must have been loaded for a list with this occurrence. Otherwise missing entries look
 * like a task without recipients, files, history or comments, and nothing fails.
 */
function taskEvent(loaded: Loaded, userID: number, occurrence: OccurrenceRow): TaskEvent {
  const { eventID, categoryID, locationID } = occurrence
  const options = optionsOf(occurrence)
  const recipients = loaded.recipients.get(eventID) ?? []
  const dispatchers = (loaded.dispatchers.get(eventID) ?? []).map(dispatcher => dispatcher.userID)
  const progress = taskProgress(occurrence, recipients)
  // Being a recipient is read from the active recipients of the progress, not from the raw rows.
  // `editsTemplate()` is asked only if the occurrence is a template.
  const rights = taskRights(occurrence, {
    isAdmin: !!loaded.admins.get(occurrence.quorlID),
    isCreater: occurrence.createrID === userID,
    isRecipient: activeRecipientsOf(progress).some(recipient => recipient.userID === userID),
    isDispatcher: dispatchers.includes(userID),
    editsTemplate: !!occurrence.isTemplate && loaded.editsTemplate(occurrence),
  })
  const history = loaded.history.get(eventID) ?? []
  // Grouped once, since both the attachments of the task itself and those of each history row are
  // taken from here. The latter are found by the key from `filesOfResult()`.
  const filesByPart = Map.groupBy(loaded.files.get(eventID) ?? [], ({ part }) => part)
  const files = filesByPart.get('') ?? []
  // Used to leave out the room states once the work is done.
  const isDone = occurrence.state === 'done'
  // Responses leave out fields that are undefined.
  return {
    taskID: occurrence.taskID,
    dayID: occurrence.dayID,
    eventID,
    type: occurrence.type,
    quorlID: occurrence.quorlID,
    title: occurrence.title,
    text: occurrence.text,
    createrID: occurrence.createrID,
    createTime: occurrence.createTime,
    deadline: occurrence.deadline,
    priority: priorities[occurrence.priority] ?? 'normal',
    stateString: displayedState(occurrence.state, occurrence.deadline, unixNow()),
    secondaryState: occurrence.secondaryState,
    categoryID: categoryID ?? undefined,
    catName: loaded.names.get(categoryID ?? 0),
    locationID: locationID ?? undefined,
    locName: loaded.names.get(locationID ?? 0),
    catExtra: occurrence.catExtra || undefined,
    locExtra: occurrence.locExtra || undefined,
    dataTypeID: occurrence.dataTypeID ?? undefined,
    customFieldPoolID: occurrence.customFieldPoolID ?? undefined,
    ticket: occurrence.ticket === null ? undefined : String(occurrence.ticket),
    templateID: options.templateID,
    tags: options.tags,
    options: stateOptions(options),
    recipients: toRecipientRecords(progress, recipients),
    realRecipients: options.recipients,
    observers: options.observers,
    roles: rolesOf(occurrence, recipients, dispatchers, loaded.readers.get(eventID) ?? []),
    rights: { edit: rights.edit, comment: rights.comment, delete: rights.manage, park: rights.park },
    actions: offeredActions(progress, { userID, ...rights }, loaded.actionFields(occurrence)),
    history: history.map(row => {
      // Decided for each row, since the answer depends on the row and the user as well as on the
      // rights. The same answer covers the text and the files.
      const mayReadText = mayReadResult(rights, row, userID)
      return toHistoryRecord(row, mayReadText, filesByPart.get(filesOfResult(row)))
    }),
    repeat: repeatOf(occurrence),
    includeInAnalytics: !!occurrence.includeInAnalytics,
    taskGroupID: occurrence.taskID,
    clMeta: occurrence.checklistID
      ? readableMeta(checklistMeta(loaded, occurrence, progress), progress, rights)
      : undefined,
    attachements: files.map(attachmentRecord).map(withoutItem),
    attachementPoolID: files[0]?.poolID ?? '0',
    commentCount: loaded.comments.get(eventID) ?? 0,
    stateDistribution: distributionOf(progress),
    dispatcher: options.dispatcher,
    detailMeta: {
      parkingReason: occurrence.parkingReason,
      escalationType: options.escalationType,
      escalationTime: options.escalationTime,
    },
    isPublic: occurrence.isPublic,
    housekeeping: isDone ? undefined : loaded.rooms.get(locationID ?? 0),
  }
}

/**
 * Names each field instead of spreading `options`, which also has tags, recipients, observers and
 * more that `taskEvent()` sends elsewhere. `notifyType` is sent under another name.
 */
const stateOptions = (options: TaskOptions): TaskEvent['options'] => ({
  finishType: options.finishType,
  needsAcception: options.needsAcception,
  needsEvaluation: options.needsEvaluation,
  needsResult: options.needsResult,
  recipientEdit: options.recipientEdit,
  privateResult: options.privateResult,
  notificationType: options.notifyType,
})

/**
 * Returns the recipients as the API sends them. If one recipient has done the task for all, the others are shown as
 * inactive.
 */
function toRecipientRecords(progress: TaskProgress, recipients: RecipientRow[]): TaskEvent['recipients'] {
  // Applies only to finish type 'one'. With 'all', one finished recipient changes nothing for the
  // others.
  const isDoneForAll =
    progress.finishType === 'one' && activeRecipientsOf(progress).some(recipient => recipient.state === 'done')
  // Only the sent state changes, not the row. If ben is done and dora's state is still open, dora
  // is sent as 'inactive', yet `rolesOf()` reads the same rows and still lists her as a recipient.
  // States that are no longer open are kept.
  return recipients.map(({ userID, state, since }) => {
    const isNoLongerNeeded = isDoneForAll && isOpen({ state })
    return { recipientID: userID, stateString: isNoLongerNeeded ? 'inactive' : state, since }
  })
}

/** Returns everybody whom a task concerns, with their roles in it. */
function rolesOf(
  occurrence: OccurrenceRow,
  recipients: RecipientRow[],
  dispatchers: number[],
  readers: OccurrenceReaderRow[],
) {
  // The keys are user IDs. One user can have several roles: a creator who is also a recipient gets
  // CREATER, then RECIPIENT.
  const roles: Record<string, TaskRole[]> = {}
  const addRole = (userID: number, role: TaskRole) => {
    roles[userID] ??= []
    roles[userID].push(role)
  }
  addRole(occurrence.createrID, 'CREATER')
  for (const { userID, state } of recipients) {
    // Inactive recipients get no role here, although `toRecipientRecords()` still sends them.
    if (state !== 'inactive') addRole(userID, 'RECIPIENT')
  }
  for (const userID of dispatchers) addRole(userID, 'DISPATCHER')
  // Both flags are checked separately, so one row can add two roles or none.
  for (const { userID, isObserver, isIgnorer } of readers) {
    if (isObserver) addRole(userID, 'SUBSCRIBER')
    if (isIgnorer) addRole(userID, 'IGNORER')
  }
  return roles
}

/** Returns a status change as the API sends it. Without `mayReadText`, its text and files are left out. */
function toHistoryRecord(row: HistoryRow, mayReadText: boolean, files: AttachmentRow[] | undefined): TaskHistoryRow {
  // An empty text is treated like a missing one. The text is sent as `reason` for parking and as
  // `result` for any other action, never as both.
  const text = mayReadText && row.result ? row.result : undefined
  const isParked = row.action === 'park'
  return {
    userID: row.userID ?? '0',
    createrID: row.createrID,
    createTime: row.createTime,
    action: row.action,
    stateString: row.state,
    reason: isParked ? text : undefined,
    result: isParked ? undefined : text,
    attachements: mayReadText ? files?.map(attachmentRecord) : undefined,
  }
}

/** Returns the progress of a checklist: how many answers have which state. */
export function checklistMeta(
  { questCounts, answerCounts }: Pick<Loaded, 'questCounts' | 'answerCounts'>,
  occurrence: OccurrenceRow,
  progress: TaskProgress,
): Required<ChecklistMeta> {
  // The occurrence must have a checklist, since its ID is used below without a check.
  // `taskEvent()` tests this before the call.
  const recipients = activeRecipientsOf(progress).map(recipient => recipient.userID)
  // The key joins task and day, so that the days of a series are counted apart. It must be built
  // as in `loadAll()`; without a match, all counts are 0.
  let counts = answerCounts.get(`${occurrence.taskID} ${occurrence.dayID}`) ?? []
  // If every recipient does the task separately, answers of other users don't count.
  if (progress.finishType === 'all') counts = counts.filter(({ userID }) => recipients.includes(userID))
  // There can be several rows for one state, one for each user, so they are added up: 3 done by
  // ben and 2 by dora give 5. With finish type 'all', the sum can therefore exceed `questCount`,
  // which is why the number of recipients is sent too.
  const count = (wantedState: QuestState) =>
    counts.filter(({ state }) => state === wantedState).reduce((sum, { count }) => sum + count, 0)
  return {
    questCount: questCounts.get(occurrence.checklistID!) ?? 0,
    done: count('done'),
    problem: count('problem'),
    skipped: count('skipped'),
    process: count('process'),
    recipients: recipients.length,
  }
}

/** If every recipient has private answers, shows the progress, but not that somebody has a problem. */
function readableMeta(meta: Required<ChecklistMeta>, { finishType }: TaskProgress, { readResults }: TaskRights) {
  // Somebody who may not read results gets problems counted as done: 3 done and 2 problems become
  // 5 done and 0 problems. The total stays right, and skipped items are still shown.
  if (readResults || finishType !== 'all') return meta
  return { ...meta, done: Number(meta.done) + Number(meta.problem), problem: 0 }
}

/** Returns how many recipients are in which state. Undefined unless several recipients do the task separately. */
function distributionOf(progress: TaskProgress): TaskEvent['stateDistribution'] {
  const active = activeRecipientsOf(progress)
  // With a single active recipient, the distribution would only repeat the state of the task.
  if (progress.finishType !== 'all' || active.length < 2) return undefined
  const counts: Record<string, number> = {}
  // States that nobody has are missing rather than 0: two done and one in progress give `{ done:
  // 2, inProgress: 1 }`.
  for (const { state } of active) counts[state] = (counts[state] ?? 0) + 1
  return counts
}

/**
 * Removes the linked entry from an attachment, since the user may have no access to that entry. Only the details of a
 * task check this.
 */
const withoutItem = ({ item: _, ...file }: AttachmentRecord): AttachmentRecord => file
