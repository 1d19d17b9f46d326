import { hasValue, type Id } from '../../../api/common.ts'
import type { RecipientsJson, RepeatRule, TaskEditRequest } from '../../../api/tasks.ts'
import { isMeant } from '../../../api/repeats.ts'
import type { Database } from '../../core/database.ts'
import { localTime, type Day } from '../../core/localTime.ts'
import { Refusal } from '../../core/refusal.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { inheritedField, rootOf } from '../categories.ts'
import type { TaskList } from '../kinds.ts'
import { priorities } from '../reading/record.ts'
import type { TaskOptions } from '../reading/rows.ts'

/** What a form says, in the words of the database. */
export interface Wish {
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
  /** 0 without one. */
  deadline: number
  rule: Rule
  isTemplate: boolean
  isDraft: boolean
  includeInAnalytics: boolean
}

export interface Rule {
  repeatType: RepeatRule['type']
  rate: number
  dayOfWeek: number[]
  firstDay: Day | null
  lastDay: Day | null
  dayInMonth: number | null
  seconds: number
}

const longestTitle = 250

export function readTitle(head: string): string {
  const title = head.replace(/\s+/g, ' ').trim()
  if (title.length > longestTitle) throw new Refusal(400, 'HEADLINE_TOO_LONG', { errors: ['HEADLINE_TOO_LONG'] })
  return title
}

/** Tags come joined by commas. */
export const readTags = (tags: string | undefined) => (tags ?? '').split(',').flatMap(tag => tag.trim() || [])

export const readFlags = (flags: object | undefined | null): Record<string, boolean> =>
  Object.fromEntries(Object.entries(flags ?? {}).map(([flag, value]) => [flag, hasValue(value)]))

/** For each role, how long before. */
export const readReminders = (options: TaskEditRequest['notificationOptions']): TaskOptions['reminder'] =>
  Object.fromEntries(
    Object.entries(options?.role ?? {}).flatMap(([role, minutes]) =>
      minutes === undefined || minutes === null ? [] : [[role, String(minutes)]],
    ),
  )

/** Absolute times come as "@" and unix seconds. */
export const readTime = (text: string | undefined) => Math.round(Number(text?.replace('@', ''))) || 0

/** The people and groups of this quorl: a number from elsewhere would tell a name. */
export function chosen(
  db: Database,
  quorlID: number,
  { user = [], group = [], all }: RecipientsJson = {},
): RecipientsJson {
  const here = (sql: string, IDs: Id[]) => {
    const found = db.all<{ ID: number }>(`${sql} AND quorlID = ?`, JSON.stringify(IDs.map(Number)), quorlID)
    const known = new Set(found.map(({ ID }) => ID))
    return IDs.map(Number).filter(ID => known.has(ID))
  }
  return {
    user: here('SELECT userID AS ID FROM memberships WHERE userID IN (SELECT value FROM json_each(?))', user),
    group: here('SELECT ID FROM groups WHERE ID IN (SELECT value FROM json_each(?))', group),
    ...(all && { all }),
  }
}

/** The same for a category or a place. */
export const nodeHere = (db: Database, quorlID: number, nodeID: Id | undefined): number | null =>
  db.get<{ ID: number }>('SELECT ID FROM treeNodes WHERE ID = ? AND quorlID = ?', Number(nodeID) || 0, quorlID)?.ID ??
  null

export function readWish(db: Database, request: TaskEditRequest, { tree, list }: TaskList, timezone: string): Wish {
  const quorlID = Number(request.basicData.quorlID)
  const { basicData, stateOptions, timeOptions, notificationOptions, editOptions } = request
  const isTemplate = !!editOptions.type?.endsWith('_TEMPLATE')
  const deadline = basicData.deadlineType === 'noDeadline' ? 0 : readTime(timeOptions.start)
  const categoryID = nodeHere(db, quorlID, basicData.categoryID)
  // Tasks are never handed out by others.
  const dispatcher = list === 'tasks' ? undefined : dispatcherOf(db, categoryID ?? rootOf(db, tree, quorlID))
  return {
    type: (editOptions.type ?? 'TASK').replace('_TEMPLATE', ''),
    title: readTitle(basicData.head),
    text: cleanHtml(basicData.text ?? ''),
    priority: Math.max(0, priorities.indexOf(basicData.priority ?? 'normal')),
    categoryID,
    catExtra: basicData.category ?? '',
    locationID: nodeHere(db, quorlID, basicData.locationID),
    locExtra: basicData.location ?? '',
    isPublic: Number(basicData.isPublic) === 1 ? 1 : 0,
    options: {
      finishType: stateOptions.finishType ?? 'one',
      needsAcception: hasValue(stateOptions.needsAcception),
      needsEvaluation: hasValue(stateOptions.needsEvaluation),
      needsResult: hasValue(stateOptions.needsResult),
      recipientEdit: hasValue(stateOptions.recipientEdit),
      privateResult: hasValue(stateOptions.privateResult),
      tags: readTags(basicData.tags),
      recipients: chosen(db, quorlID, request.recipients),
      observers: chosen(db, quorlID, request.observers),
      ...(dispatcher && { dispatcher: chosen(db, quorlID, dispatcher) }),
      notifyType: basicData.notifyType,
      notificationConfig: readFlags(basicData.notificationConfig),
      reminder: readReminders(notificationOptions),
      escalationType: basicData.detailMeta?.escalationType,
      escalationTime: basicData.detailMeta?.escalationTime,
      templateID: Number(basicData.templateID) || undefined,
      additionalFields: readFields(basicData.additionalFields),
    },
    deadline,
    rule: readRule(timeOptions, deadline, timezone),
    isTemplate,
    isDraft: isTemplate && !!basicData.isDraft,
    includeInAnalytics: !!basicData.includeInAnalytics,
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

function readRule(time: TaskEditRequest['timeOptions'], deadline: number, timezone: string): Rule {
  const none: Rule = {
    repeatType: 'noRepeat',
    rate: 1,
    dayOfWeek: [],
    firstDay: null,
    lastDay: null,
    dayInMonth: null,
    seconds: 0,
  }
  if (!deadline) return none
  const { day: firstDay, seconds } = localTime(deadline, timezone)
  const repeatType = time.repeatType ?? 'noRepeat'
  if (repeatType === 'noRepeat') return { ...none, firstDay, seconds }
  const end = readTime(time.repeatEndDate)
  const lastDay = end ? localTime(end, timezone).day : null
  if (lastDay !== null && lastDay < firstDay) throw new Refusal(400, 'The last repeat lies before the deadline')
  const rate = Math.min(1000, Math.max(1, Math.round(Number(time.rate)) || 1))
  const { dayOfWeek = [], dayInMonth = null } = time
  const fits = isMeant({ type: repeatType, firstDay, dayInMonth })
  return { repeatType, rate, dayOfWeek, firstDay, lastDay, dayInMonth: fits ? dayInMonth : null, seconds }
}
