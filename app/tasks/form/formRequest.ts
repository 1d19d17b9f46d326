import { freeTag, recipientsToJson, type TagInputItem } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import type { OccurrenceRef, SaveDetails } from '@/entries/form/entryFormKind.ts'
import { repeatFromEntry, repeatToRequest } from '@/entries/repeats/repeatRule.ts'
import type { Flag, Id, RecipientsJson } from '@api/common.ts'
import type { CustomFieldValue } from '@api/tasks/customFields.ts'
import type { ActionFieldValue } from '@api/tasks/taskActions.ts'
import type { EditMode, TaskEditRequest } from '@api/tasks/taskEditing.ts'
import type { NotificationFlag, TaskEvent } from '@api/tasks/tasks.ts'
import { hasDeadline } from '@api/tasks/creationRules.ts'
import { isRepeating } from '../repeatText.ts'
import { checklistIn } from './checklistOfForm.ts'
import { occurrenceOf } from '../occurrenceEntries.ts'
import { defaultNotifications, type TaskForm } from './taskForm.ts'
import { escalationBases } from './timeOptions.ts'

/** Everything that the request for saving a task needs besides the form's values. */
export interface SaveContext extends SaveDetails<OccurrenceRef> {
  type: string
  /** The edited entry as it was when the form was opened. */
  before?: TaskEvent
  /** Time zone of the hotel. */
  timezone?: string
  additionalFields?: ActionFieldValue[]
  /** The set of custom fields that the repair has. Only for repairs. */
  dataTypeID?: Id | null
  /** Values of the custom fields. Omitted until the fields are loaded, so that the server keeps the current values. */
  customFieldsValues?: CustomFieldValue[] | null
}

export const unixParam = (seconds: number) => `@${seconds}`

export const flagsToJson = (config: Record<string, boolean>): Record<string, Flag> =>
  Object.fromEntries(Object.entries(config).map(([flag, isOn]) => [flag, isOn ? 1 : 0]))

function timeOptions({ deadline, repeat }: TaskForm, { type, timezone }: SaveContext): TaskEditRequest['timeOptions'] {
  if (!hasDeadline(type) || deadline === null) return {}
  return { start: unixParam(deadline), ...repeatToRequest(repeat, deadline, timezone) }
}

/**
 * Splits the value of a field into the ID of the selected node and free text. If several nodes are selected, the last
 * one counts.
 */
export function separateNodes(items: TagInputItem[]) {
  const lastNode = items.findLast(({ ID }) => ID)
  const freeTexts = items.filter(({ type }) => type === 'tag').map(({ name }) => name)
  return { ID: lastNode?.ID ?? undefined, freeText: freeTexts.join(', ') }
}

const escalationFlags: NotificationFlag[] = ['escalationCreater', 'escalationRecipient', 'escalationSubscriber']

/** Returns the escalation for the request. There is none if nobody would be notified. */
function escalationOf(form: TaskForm, { type, before }: SaveContext) {
  const { notificationConfig, escalationTime, escalationType } = form
  if (escalationTime === 'keep') {
    const stored = before?.detailMeta
    return { escalationType: stored?.escalationType, escalationTime: stored?.escalationTime }
  }
  const notifiesSomebody = escalationFlags.some(flag => notificationConfig[flag])
  if (!notifiesSomebody || escalationTime === 'no') return { escalationType: 'createTime', escalationTime: 'no' }

  // The selected moment may no longer be possible, for example because the task repeats now.
  const possibleTypes = escalationBases(form, type)
  return {
    escalationType: possibleTypes.includes(escalationType) ? escalationType : possibleTypes[0],
    escalationTime: Number(escalationTime),
  }
}

/** Returns which entry and occurrences are saved, and as what type. */
function editOptions(form: TaskForm, { type, changed, before, role }: SaveContext, isRepeated: boolean) {
  const templateType = type === 'TODO' ? 'TASK_TEMPLATE' : `${type}_TEMPLATE`
  const options = {
    type: role ? templateType : type,
    newCreaterID: form.newCreater[0]?.ID ?? undefined,
    sendCreateNotification: form.sendCreateNotification,
  }
  if (!changed) return { ...options, taskID: 0 }

  const occurrence = occurrenceOf(changed)
  const wasRepeated = before !== undefined && isRepeating(before)
  // A new repeat rule begins with this occurrence.
  if (isRepeated && !wasRepeated) return { ...options, ...occurrence, editMode: 'future' as const }
  return { ...options, ...occurrence }
}

/** Converts the form's values to a request. Fields that are undefined aren't sent. */
export function toRequest(form: TaskForm, context: SaveContext): TaskEditRequest {
  const { type, role } = context
  const time = timeOptions(form, context)
  const isRepeated = Boolean(time.repeatType && time.repeatType !== 'noRepeat')
  const isRepair = type === 'REPAIR'
  const keepsEscalation = !role && form.escalationTime === 'keep'
  return {
    editOptions: editOptions(form, context, isRepeated),
    stateOptions: {
      finishType: form.taskType ?? 'one',
      needsAcception: form.needsAcception,
      needsEvaluation: form.needsEval,
      needsResult: form.needsResult,
      recipientEdit: form.recipientEdit,
      privateResult: form.privateResult,
    },
    timeOptions: time,
    notificationOptions: {
      role: { CREATER: form.remindCreater, RECIPIENTS: form.remindRecipients, SUBSCRIBER: form.remindSubscriber },
    },
    basicData: basicDataOf(form, context),
    recipients: recipientsToJson(form.recipientList, form.toAll),
    observers: recipientsToJson(form.observers),
    dataTypeID: isRepair ? (context.dataTypeID ?? undefined) : undefined,
    customFieldsValues: isRepair ? context.customFieldsValues : undefined,
    ignoreEscalationData: keepsEscalation ? true : undefined,
    silent: role ? true : undefined,
  }
}

/** Returns the part of the request that describes the entry itself, without its people and times. */
function basicDataOf(form: TaskForm, context: SaveContext): TaskEditRequest['basicData'] {
  const { quorlID, type, role, templateID } = context
  const category = separateNodes(form.category)
  const location = separateNodes(form.location)
  const deadlineType = form.deadline === null ? 'noDeadline' : 'deadline'
  return {
    head: form.headline,
    text: form.body,
    quorlID,
    notifyType: form.sendCreateNotification ? 'RECIPIENTS' : 'NONE',
    isDraft: role === 'draft',
    templateID: role ? undefined : templateID || undefined,
    includeInAnalytics: form.includeInAnalytics,
    priority: form.priority,
    ticket: context.ticket || undefined,
    notificationConfig: flagsToJson(form.notificationConfig),
    detailMeta: escalationOf(form, context),
    tags: form.tags.map(({ name }) => name).join(','),
    categoryID: category.ID,
    category: category.freeText,
    locationID: location.ID,
    location: location.freeText,
    // A task for everybody is always visible to everybody. A template may leave the visibility undecided.
    isPublic: Number(form.toAll || (form.public ?? -1)),
    deadlineType: hasDeadline(type) ? deadlineType : undefined,
    additionalFields: context.additionalFields,
  }
}

/** Functions that look up the names for the IDs in an entry. */
export interface Names {
  people(json: RecipientsJson): TagInputItem[]
  category(id: Id): TagInputItem | undefined
  location(id: Id): TagInputItem | undefined
}

/** Returns the items that a field shows for a selected node and free text. Either may be missing. */
export function nodeAndText(node: TagInputItem | undefined, freeText: string | undefined): TagInputItem[] {
  const items: TagInputItem[] = []
  if (node) items.push(node)
  if (freeText) items.push(freeTag(freeText))
  return items
}

/** Converts an entry, template or draft to the form's values. */
export function fromEvent(event: TaskEvent, names: Names, editMode?: EditMode, timezone?: string): TaskForm {
  const { options, realRecipients, detailMeta, reminder, deadline, categoryID, locationID } = event
  const { escalationTime = 'no', escalationType } = detailMeta ?? {}
  const category = categoryID ? names.category(categoryID) : undefined
  const location = locationID ? names.location(locationID) : undefined
  // -1 if the author of a template hasn't decided.
  const isPublic = Number(event.isPublic)
  return {
    headline: event.title,
    body: event.text,
    category: nodeAndText(category, event.catExtra),
    location: nodeAndText(location, event.locExtra),
    tags: (event.tags ?? []).map(freeTag),
    recipientList: names.people(realRecipients),
    toAll: Boolean(realRecipients.all),
    observers: names.people(event.observers),
    public: isPublic < 0 ? null : isPublic > 0,
    taskType: options.finishType,
    needsAcception: hasValue(options.needsAcception),
    needsEval: hasValue(options.needsEvaluation),
    needsResult: hasValue(options.needsResult),
    recipientEdit: hasValue(options.recipientEdit),
    privateResult: hasValue(options.privateResult),
    priority: event.priority ?? 'normal',
    deadline: deadline || null,
    repeat: repeatFromEntry(event.repeat, deadline, timezone, editMode),
    remindRecipients: reminder?.RECIPIENTS ?? 'no',
    remindCreater: reminder?.CREATER ?? 'no',
    remindSubscriber: reminder?.SUBSCRIBER,
    escalationTime: String(escalationTime || 'no'),
    escalationType: escalationTime === 'no' || escalationType === 'deadline' ? 'deadline' : 'createTime',
    notificationConfig: { ...defaultNotifications, ...event.notificationConfig },
    sendCreateNotification: options.notificationType !== 'NONE',
    includeInAnalytics: Boolean(event.includeInAnalytics),
    newCreater: [],
    checklist: checklistIn(event),
    keepsAnswers: true,
  }
}
