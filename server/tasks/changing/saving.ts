import type { AppointmentEditRequest } from '../../../api/tasks/calendar.ts'
import { hasValue, type Id, type RecipientsJson } from '../../../api/common.ts'
import { isMeant, type Series } from '../../../api/time/repeats.ts'
import type { TaskEditRequest } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { chosen } from '../../core/house/chosen.ts'
import { Refusal } from '../../core/refusal.ts'
import { localTime, readDay, type Day } from '../../core/time/localTime.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { inheritedField, rootOf } from '../categories.ts'
import type { TaskList } from '../kinds.ts'
import { priorities } from '../reading/record.ts'
import type { TaskOptions } from '../rows.ts'

/** What a version says. */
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

/** What a form says, in the words of the database. */
export interface Wish extends Content {
  /** 0 without one. */
  deadline: number
  /** The same by the clocks of the hotel, since midnight. */
  seconds: number
  series: Series
  isTemplate: boolean
  isDraft: boolean
  /** Older apps say only that it does. */
  includeInAnalytics?: boolean
  /** Nobody has chosen another escalation: its time goes on. */
  keepsEscalation: boolean
}

const longestTitle = 250

function readTitle(head: string): string {
  const title = head.replace(/\s+/g, ' ').trim()
  if (title.length > longestTitle) throw new Refusal(400, 'HEADLINE_TOO_LONG', { errors: ['HEADLINE_TOO_LONG'] })
  return title
}

/** For each role, how long before. */
const readReminders = (options: TaskEditRequest['notificationOptions']): TaskOptions['reminder'] =>
  Object.fromEntries(
    Object.entries(options?.role ?? {}).flatMap(([role, minutes]) =>
      minutes === undefined || minutes === null ? [] : [[role, String(minutes)]],
    ),
  )

/** Absolute times come as "@" and unix seconds. */
export const readTime = (text: string | undefined) => Math.round(Number(text?.replace('@', ''))) || 0

/** What the forms of tasks and appointments say alike. */
export function readBasics(db: Database, request: TaskEditRequest | AppointmentEditRequest) {
  const { basicData, stateOptions } = request
  const quorlID = Number(basicData.quorlID)
  const flags = Object.entries(basicData.notificationConfig ?? {})
  return {
    title: readTitle(basicData.head),
    text: cleanHtml(basicData.text ?? ''),
    locationID: nodeHere(db, quorlID, basicData.locationID),
    locExtra: basicData.location ?? '',
    options: {
      recipients: chosen(db, quorlID, request.recipients),
      observers: chosen(db, quorlID, request.observers),
      recipientEdit: hasValue(stateOptions.recipientEdit),
      tags: (basicData.tags ?? '').split(',').flatMap(tag => tag.trim() || []),
      notificationConfig: Object.fromEntries(flags.map(([flag, value]) => [flag, hasValue(value)])),
      reminder: readReminders(request.notificationOptions),
      templateID: Number(basicData.templateID) || undefined,
    },
  }
}

/** A category or a place of this quorl: a number from elsewhere would tell a name. */
const nodeHere = (db: Database, quorlID: number, nodeID: Id | undefined): number | null =>
  db.get<{ ID: number }>('SELECT ID FROM treeNodes WHERE ID = ? AND quorlID = ?', Number(nodeID) || 0, quorlID)?.ID ??
  null

export function readWish(db: Database, request: TaskEditRequest, { tree, list }: TaskList, timezone: string): Wish {
  const quorlID = Number(request.basicData.quorlID)
  const { basicData, stateOptions, timeOptions, editOptions } = request
  const basics = readBasics(db, request)
  const isTemplate = !!editOptions.type?.endsWith('_TEMPLATE')
  const deadline = basicData.deadlineType === 'noDeadline' ? 0 : readTime(timeOptions.start)
  const { day, seconds } = localTime(deadline, timezone)
  const categoryID = nodeHere(db, quorlID, basicData.categoryID)
  // Tasks are never handed out by others.
  const dispatcher = list === 'tasks' ? undefined : dispatcherOf(db, categoryID ?? rootOf(db, tree, quorlID))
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
      ...(dispatcher && { dispatcher: chosen(db, quorlID, dispatcher) }),
      notifyType: basicData.notifyType,
      escalationType: basicData.detailMeta?.escalationType,
      escalationTime: basicData.detailMeta?.escalationTime,
      additionalFields: readFields(basicData.additionalFields),
    },
    deadline,
    seconds,
    series: readSeries(timeOptions, deadline && day, timezone),
    isTemplate,
    isDraft: isTemplate && !!basicData.isDraft,
    includeInAnalytics: basicData.includeInAnalytics,
    keepsEscalation: hasValue(request.ignoreEscalationData),
  }
}

const dispatcherOf = (db: Database, nodeID: number | null) =>
  nodeID ? (inheritedField(db, nodeID, 'dispatcher') as RecipientsJson | undefined) : undefined

/** Fields with lists of people or nodes are kept as the text that they are read from again. */
const readFields = (fields: TaskEditRequest['basicData']['additionalFields']) =>
  fields?.length
    ? Object.fromEntries(
        fields.map(({ name, value }) => [name, typeof value === 'object' ? JSON.stringify(value) : value]),
      )
    : undefined

/** Room for thousands of people. Each list that shows the entry reads them. */
const longestOptions = 200_000

export function writeOptions(options: object): string {
  const text = JSON.stringify(options)
  if (text.length > longestOptions) throw new Refusal(413, 'The text is too long.')
  return text
}

/** Without a date (0) nothing repeats. */
export function readSeries(time: Partial<TaskEditRequest['timeOptions']>, firstDay: Day, timezone: string): Series {
  const { repeatEndDate, dayOfWeek = [], dayInMonth = null } = time
  const type = (firstDay && time.repeatType) || 'noRepeat'
  if (type === 'noRepeat') return { type, rate: 1, dayOfWeek: [], firstDay, lastDay: null }
  const end = readTime(repeatEndDate)
  const lastDay = readDay(repeatEndDate) ?? (end ? localTime(end, timezone).day : null)
  const rate = Math.min(1000, Math.max(1, Math.round(Number(time.rate)) || 1))
  const fits = isMeant({ type, firstDay, dayInMonth })
  return { type, rate, dayOfWeek, firstDay, lastDay, dayInMonth: fits ? dayInMonth : null }
}
