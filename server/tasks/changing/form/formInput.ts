import type { AppointmentEditRequest } from '../../../../api/tasks/calendar.ts'
import { hasValue, type Id, type RecipientsJson } from '../../../../api/common.ts'
import { startsOnIntendedDay, type Series } from '../../../../api/time/repeats.ts'
import type { TaskEditRequest } from '../../../../api/tasks/taskEditing.ts'
import type { Database } from '../../../core/data/database.ts'
import { recipientsInQuorl } from '../../../core/org/recipientsInQuorl.ts'
import { HttpError } from '../../../core/httpError.ts'
import { localTime, parseDay, type Day } from '../../../core/time/localTime.ts'
import { cleanHtml } from '../../../entries/richText.ts'
import { inheritedField, rootNodeID } from '../../categories.ts'
import type { TaskList } from '../../taskLists.ts'
import { priorities } from '../../reading/record.ts'
import type { TaskOptions } from '../../rows.ts'

/** Content of one version of a task. The occurrences of a series may have different versions. */
export interface Content {
  type: string
  title: string
  text: string
  priority: number
  categoryID: number | null
  catExtra: string
  locationID: number | null
  locExtra: string
  isPublic: 0 | 1
  options: TaskOptions
}

/** Input of the task form, converted for the database. */
export interface TaskInput extends Content {
  /** Unix seconds; 0 without a deadline. */
  deadline: number
  /** The time of day of the deadline in the hotel, in seconds since midnight. */
  seconds: number
  series: Series
  isTemplate: boolean
  isDraft: boolean
  /** Undefined if the form doesn't say: older apps only send `true`. */
  includeInAnalytics?: boolean
  /** Whether the escalation keeps its time, because the user hasn't changed it. */
  keepsEscalation: boolean
}

const maxTitleLength = 250

function parseTitle(head: string): string {
  const title = head.replace(/\s+/g, ' ').trim()
  if (title.length > maxTitleLength) throw new HttpError(400, 'HEADLINE_TOO_LONG', { errors: ['HEADLINE_TOO_LONG'] })
  return title
}

/** Returns when to send reminders: the minutes before the deadline, by role. */
function parseReminders(options: TaskEditRequest['notificationOptions']): TaskOptions['reminder'] {
  const minutesByRole = Object.entries(options?.role ?? {})
  const existing = minutesByRole.filter(([, minutes]) => minutes !== undefined && minutes !== null)
  return Object.fromEntries(existing.map(([role, minutes]) => [role, String(minutes)]))
}

/** Parses a time such as "@1735689600". Returns unix seconds, or 0. */
export const readTime = (text: string | undefined) => Math.round(Number(text?.replace('@', ''))) || 0

/** Parses the fields that the forms of tasks and appointments have in common. */
export function parseCommonFields(db: Database, request: TaskEditRequest | AppointmentEditRequest) {
  const { basicData, stateOptions } = request
  const quorlID = Number(basicData.quorlID)
  const tags = (basicData.tags ?? '').split(',').map(tag => tag.trim())
  const notificationFlags = Object.entries(basicData.notificationConfig ?? {})
  return {
    title: parseTitle(basicData.head),
    text: cleanHtml(basicData.text ?? ''),
    locationID: nodeInQuorl(db, quorlID, basicData.locationID),
    locExtra: basicData.location ?? '',
    options: {
      recipients: recipientsInQuorl(db, quorlID, request.recipients),
      observers: recipientsInQuorl(db, quorlID, request.observers),
      recipientEdit: hasValue(stateOptions.recipientEdit),
      tags: tags.filter(tag => tag !== ''),
      notificationConfig: Object.fromEntries(notificationFlags.map(([flag, value]) => [flag, hasValue(value)])),
      reminder: parseReminders(request.notificationOptions),
      templateID: Number(basicData.templateID) || undefined,
    },
  }
}

/**
 * Returns the ID of a type or location if it belongs to this hotel. Otherwise, the task would reveal the name of
 * another hotel's type or location.
 */
function nodeInQuorl(db: Database, quorlID: number, nodeID: Id | undefined): number | null {
  const node = db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE ID = ? AND quorlID = ?',
    Number(nodeID) || 0,
    quorlID,
  )
  return node?.ID ?? null
}

/** Converts the input of the task form for the database. */
export function parseTaskInput(
  db: Database,
  request: TaskEditRequest,
  { tree, list }: TaskList,
  timezone: string,
): TaskInput {
  const quorlID = Number(request.basicData.quorlID)
  const { basicData, stateOptions, timeOptions, editOptions } = request
  const basics = parseCommonFields(db, request)
  const isTemplate = !!editOptions.type?.endsWith('_TEMPLATE')
  const deadline = basicData.deadlineType === 'noDeadline' ? 0 : readTime(timeOptions.start)
  const { day, seconds } = localTime(deadline, timezone)
  const categoryID = nodeInQuorl(db, quorlID, basicData.categoryID)
  // Tasks have no dispatchers, only repairs, guest requests and tools do.
  const dispatcher = list === 'tasks' ? undefined : dispatcherOf(db, categoryID ?? rootNodeID(db, tree, quorlID))
  return {
    type: (editOptions.type ?? 'TASK').replace('_TEMPLATE', ''),
    ...basics,
    priority: Math.max(0, priorities.indexOf(basicData.priority ?? 'normal')),
    categoryID,
    catExtra: basicData.category ?? '',
    isPublic: Number(basicData.isPublic) === 1 ? 1 : 0,
    options: {
      ...basics.options,
      finishType: stateOptions.finishType ?? 'one',
      needsAcception: hasValue(stateOptions.needsAcception),
      needsEvaluation: hasValue(stateOptions.needsEvaluation),
      needsResult: hasValue(stateOptions.needsResult),
      privateResult: hasValue(stateOptions.privateResult),
      dispatcher: dispatcher && recipientsInQuorl(db, quorlID, dispatcher),
      notifyType: basicData.notifyType,
      escalationType: basicData.detailMeta?.escalationType,
      escalationTime: basicData.detailMeta?.escalationTime,
      additionalFields: serializeFields(basicData.additionalFields),
    },
    deadline,
    seconds,
    series: parseSeries(timeOptions, deadline && day, timezone),
    isTemplate,
    isDraft: isTemplate && !!basicData.isDraft,
    includeInAnalytics: basicData.includeInAnalytics,
    keepsEscalation: hasValue(request.ignoreEscalationData),
  }
}

/** Returns who dispatches the tasks of a type. Types inherit this setting from the one above. */
const dispatcherOf = (db: Database, nodeID: number | null) =>
  nodeID ? (inheritedField(db, nodeID, 'dispatcher') as RecipientsJson | undefined) : undefined

/** Values that are lists of users or nodes are stored as JSON text, as forms expect them. */
function serializeFields(fields: TaskEditRequest['basicData']['additionalFields']) {
  if (!fields?.length) return undefined
  const serialize = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : value)
  return Object.fromEntries(fields.map(({ name, value }) => [name, serialize(value)]))
}

/**
 * Maximum length of a task's options as JSON. Enough for thousands of recipients, but every list that shows the task
 * has to parse them.
 */
const maxOptionsLength = 200_000

export function serializeOptions(options: object): string {
  const text = JSON.stringify(options)
  if (text.length > maxOptionsLength) throw new HttpError(413, 'The text is too long.')
  return text
}

/** Parses the repeat rule. Nothing repeats without a date (`firstDay` is 0). */
export function parseSeries(time: Partial<TaskEditRequest['timeOptions']>, firstDay: Day, timezone: string): Series {
  const { repeatEndDate, dayOfWeek = [], dayInMonth = null } = time
  const type = (firstDay && time.repeatType) || 'noRepeat'
  if (type === 'noRepeat') return { type, rate: 1, dayOfWeek: [], firstDay, lastDay: null }
  const rate = Math.min(1000, Math.max(1, Math.round(Number(time.rate)) || 1))
  const isDayInMonthValid = startsOnIntendedDay({ type, firstDay, dayInMonth })
  return {
    type,
    rate,
    dayOfWeek,
    firstDay,
    lastDay: parseLastDay(repeatEndDate, timezone),
    dayInMonth: isDayInMonthValid ? dayInMonth : null,
  }
}

/** Parses a date such as "24.12.2026", or a time such as "@1735689600". Returns null without an end. */
function parseLastDay(text: string | undefined, timezone: string): Day | null {
  const day = parseDay(text)
  if (day !== undefined) return day
  const time = readTime(text)
  return time ? localTime(time, timezone).day : null
}
