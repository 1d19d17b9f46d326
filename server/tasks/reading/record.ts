import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { ChecklistMeta, QuestState } from '../../../api/tasks/checklists.ts'
import type { TaskEvent, TaskHistoryRow, TaskPriority, TaskRole } from '../../../api/tasks/tasks.ts'
import { activeRecipientsOf, isOpen, displayedState, type TaskProgress } from '../../../api/tasks/taskStates.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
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

export const priorities: TaskPriority[] = ['low', 'normal', 'high', 'max']

/** Returns tasks as the API sends them, with the rights and actions of this user. */
export function taskEvents(db: Database, userID: number, occurrences: OccurrenceRow[]): TaskEvent[] {
  const loaded = loadAll(db, userID, occurrences)
  return occurrences.map(occurrence => taskEvent(loaded, userID, occurrence))
}

function taskEvent(loaded: Loaded, userID: number, occurrence: OccurrenceRow): TaskEvent {
  const options = optionsOf(occurrence)
  const recipients = loaded.recipients.get(occurrence.eventID) ?? []
  const dispatchers = (loaded.dispatchers.get(occurrence.eventID) ?? []).map(dispatcher => dispatcher.userID)
  const progress = taskProgress(occurrence, recipients)
  const rights = taskRights(occurrence, {
    isAdmin: !!loaded.admins.get(occurrence.quorlID),
    isCreater: occurrence.createrID === userID,
    isRecipient: activeRecipientsOf(progress).some(recipient => recipient.userID === userID),
    isDispatcher: dispatchers.includes(userID),
    editsTemplate: !!occurrence.isTemplate && loaded.editsTemplate(occurrence),
  })
  const readers = loaded.readers.get(occurrence.eventID) ?? []
  const filesByPart = Map.groupBy(loaded.files.get(occurrence.eventID) ?? [], ({ part }) => part)
  const files = filesByPart.get('') ?? []
  const room = loaded.rooms.get(occurrence.locationID ?? 0)
  return {
    taskID: occurrence.taskID,
    dayID: occurrence.dayID,
    eventID: occurrence.eventID,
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
    ...omitNulls({
      categoryID: occurrence.categoryID,
      catName: loaded.names.get(occurrence.categoryID ?? 0) ?? null,
      locationID: occurrence.locationID,
      locName: loaded.names.get(occurrence.locationID ?? 0) ?? null,
      catExtra: occurrence.catExtra || null,
      locExtra: occurrence.locExtra || null,
      dataTypeID: occurrence.dataTypeID,
      customFieldPoolID: occurrence.customFieldPoolID,
      ticket: occurrence.ticket && String(occurrence.ticket),
      templateID: options.templateID ?? null,
    } as object),
    tags: options.tags,
    options: stateOptions(options),
    recipients: toRecipientRecords(progress, recipients),
    realRecipients: options.recipients,
    observers: options.observers,
    roles: rolesOf(occurrence, recipients, dispatchers, readers),
    rights: { edit: rights.edit, comment: rights.comment, delete: rights.manage, park: rights.park },
    actions: offeredActions(progress, { userID, ...rights }, loaded.actionFields(occurrence)),
    history: (loaded.history.get(occurrence.eventID) ?? []).map(row =>
      toHistoryRecord(row, mayReadResult(rights, row, userID), filesByPart.get(filesOfResult(row))),
    ),
    repeat: repeatOf(occurrence),
    includeInAnalytics: !!occurrence.includeInAnalytics,
    taskGroupID: occurrence.taskID,
    ...(occurrence.checklistID && {
      clMeta: readableMeta(checklistMeta(loaded, occurrence, progress), progress, rights),
    }),
    attachements: files.map(attachmentRecord).map(withoutItem),
    attachementPoolID: files[0]?.poolID ?? '0',
    commentCount: loaded.comments.get(occurrence.eventID) ?? 0,
    ...distributionOf(progress),
    ...(options.dispatcher && { dispatcher: options.dispatcher }),
    detailMeta: {
      parkingReason: occurrence.parkingReason,
      escalationType: options.escalationType,
      escalationTime: options.escalationTime,
    },
    isPublic: occurrence.isPublic,
    ...(room && occurrence.state !== 'done' && { housekeeping: room }),
  }
}

const stateOptions = (options: TaskOptions): TaskEvent['options'] => {
  const { finishType, needsAcception, needsEvaluation, needsResult, recipientEdit, privateResult, notifyType } = options
  return {
    finishType,
    needsAcception,
    needsEvaluation,
    needsResult,
    recipientEdit,
    privateResult,
    notificationType: notifyType,
  }
}

/**
 * Returns the recipients as the API sends them. If one recipient has done the task for all, the others are shown as
 * inactive.
 */
function toRecipientRecords(progress: TaskProgress, recipients: RecipientRow[]): TaskEvent['recipients'] {
  const isOver =
    progress.finishType === 'one' && activeRecipientsOf(progress).some(recipient => recipient.state === 'done')
  return recipients.map(({ userID, state, since }) => ({
    recipientID: userID,
    stateString: isOver && isOpen({ state }) ? 'inactive' : state,
    since,
  }))
}

function rolesOf(
  occurrence: OccurrenceRow,
  recipients: RecipientRow[],
  dispatchers: number[],
  readers: OccurrenceReaderRow[],
) {
  const roles: Record<string, TaskRole[]> = {}
  const add = (userID: number, role: TaskRole) => (roles[userID] ??= []).push(role)
  add(occurrence.createrID, 'CREATER')
  for (const { userID, state } of recipients) if (state !== 'inactive') add(userID, 'RECIPIENT')
  for (const userID of dispatchers) add(userID, 'DISPATCHER')
  for (const { userID, isObserver, isIgnorer } of readers) {
    if (isObserver) add(userID, 'SUBSCRIBER')
    if (isIgnorer) add(userID, 'IGNORER')
  }
  return roles
}

function toHistoryRecord(row: HistoryRow, hasResult: boolean, files: AttachmentRow[] | undefined): TaskHistoryRow {
  return {
    userID: row.userID ?? '0',
    createrID: row.createrID,
    createTime: row.createTime,
    action: row.action,
    stateString: row.state,
    ...(hasResult && row.result && { [row.action === 'park' ? 'reason' : 'result']: row.result }),
    ...(hasResult && files && { attachements: files.map(attachmentRecord) }),
  }
}

export function checklistMeta(
  { questCounts, answerCounts }: Pick<Loaded, 'questCounts' | 'answerCounts'>,
  occurrence: OccurrenceRow,
  progress: TaskProgress,
): Required<ChecklistMeta> {
  const recipients = activeRecipientsOf(progress).map(recipient => recipient.userID)
  // If every recipient does the task separately, answers of other users don't count.
  const answers = (answerCounts.get(`${occurrence.taskID} ${occurrence.dayID}`) ?? []).filter(
    ({ userID }) => progress.finishType !== 'all' || recipients.includes(userID),
  )
  const count = (wantedState: QuestState) =>
    answers.reduce((sum, { state, count }) => (state === wantedState ? sum + count : sum), 0)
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
  if (readResults || finishType !== 'all') return meta
  return { ...meta, done: Number(meta.done) + Number(meta.problem), problem: 0 }
}

/** Returns how many recipients are in which state, if every recipient does the task separately. */
function distributionOf(progress: TaskProgress): Pick<TaskEvent, 'stateDistribution'> {
  const active = activeRecipientsOf(progress)
  if (progress.finishType !== 'all' || active.length < 2) return {}
  const counts: Record<string, number> = {}
  for (const { state } of active) counts[state] = (counts[state] ?? 0) + 1
  return { stateDistribution: counts }
}

/**
 * Removes the linked entry from an attachment, since the user may have no access to that entry. Only the details of a
 * task check this.
 */
const withoutItem = ({ item: _, ...file }: AttachmentRecord): AttachmentRecord => file
