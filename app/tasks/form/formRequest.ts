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
  const words = items.filter(({ type }) => type === 'tag').map(({ name }) => name)
  return { ID: items.findLast(({ ID }) => ID)?.ID ?? undefined, words: words.join(', ') }
}

const escalationFlags: NotificationFlag[] = ['escalationCreater', 'escalationRecipient', 'escalationSubscriber']

/** Returns the escalation for the request. There is none if nobody would be notified. */
function escalationOf(form: TaskForm, { type: kind, before }: SaveContext) {
  const { notificationConfig, escalationTime, escalationType } = form
  if (escalationTime === 'keep') {
    const { escalationType: type, escalationTime: minutes } = before?.detailMeta ?? {}
    return { escalationType: type, escalationTime: minutes }
  }
  const isHeard = escalationFlags.some(flag => notificationConfig[flag])
  if (!isHeard || escalationTime === 'no') return { escalationType: 'createTime', escalationTime: 'no' }
  const bases = escalationBases(form, kind)
  return {
    escalationType: bases.includes(escalationType) ? escalationType : bases[0],
    escalationTime: Number(escalationTime),
  }
}

function editOptions({ newCreater }: TaskForm, { type, changed, before, role }: SaveContext, isRepeated: boolean) {
  const word = role ? `${type === 'TODO' ? 'TASK' : type}_TEMPLATE` : type
  const newCreaterID = newCreater[0]?.ID ?? undefined
  if (!changed) return { taskID: 0, type: word, newCreaterID }
  // A new repeat rule begins with this occurrence.
  const occurrence = occurrenceOf(changed)
  const editMode = isRepeated && !(before && isRepeating(before)) ? ('future' as const) : occurrence.editMode
  return { ...occurrence, editMode, type: word, newCreaterID }
}

/** Converts the form's values to a request. */
export function toRequest(form: TaskForm, context: SaveContext): TaskEditRequest {
  const { quorlID, type, role, templateID, ticket, additionalFields } = context
  const category = separateNodes(form.category)
  const location = separateNodes(form.location)
  const time = timeOptions(form, context)
  const isRepeated = Boolean(time.repeatType && time.repeatType !== 'noRepeat')
  return {
    editOptions: { ...editOptions(form, context, isRepeated), sendCreateNotification: form.sendCreateNotification },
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
    basicData: {
      head: form.headline,
      text: form.body,
      quorlID,
      notifyType: form.sendCreateNotification ? 'RECIPIENTS' : 'NONE',
      isDraft: role === 'draft',
      ...(!role && templateID && { templateID }),
      includeInAnalytics: form.includeInAnalytics,
      priority: form.priority,
      ...(ticket && { ticket }),
      notificationConfig: flagsToJson(form.notificationConfig),
      detailMeta: escalationOf(form, context),
      tags: form.tags.map(({ name }) => name).join(','),
      categoryID: category.ID,
      category: category.words,
      locationID: location.ID,
      location: location.words,
      // A task for everybody is always visible to everybody. A template may leave the visibility undecided.
      isPublic: Number(form.toAll || (form.public ?? -1)),
      ...(hasDeadline(type) && { deadlineType: form.deadline === null ? 'noDeadline' : 'deadline' }),
      ...(additionalFields && { additionalFields }),
    },
    recipients: recipientsToJson(form.recipientList, form.toAll),
    observers: recipientsToJson(form.observers),
    ...(type === 'REPAIR' && {
      dataTypeID: context.dataTypeID ?? undefined,
      customFieldsValues: context.customFieldsValues,
    }),
    ...(!role && form.escalationTime === 'keep' && { ignoreEscalationData: true }),
    ...(role && { silent: true }),
  }
}

/** Functions that look up the names for the IDs in an entry. */
export interface Names {
  people(json: RecipientsJson): TagInputItem[]
  category(id: Id): TagInputItem | undefined
  location(id: Id): TagInputItem | undefined
}

export function nodeAndText(node: TagInputItem | undefined, words: string | undefined): TagInputItem[] {
  return [...(node ? [node] : []), ...(words ? [freeTag(words)] : [])]
}

/** Converts an entry, template or draft to the form's values. */
export function fromEvent(event: TaskEvent, names: Names, editMode?: EditMode, timezone?: string): TaskForm {
  const { options, realRecipients, detailMeta, reminder, deadline, categoryID, locationID } = event
  const { escalationTime = 'no', escalationType } = detailMeta ?? {}
  const isPublic = Number(event.isPublic)
  return {
    headline: event.title,
    body: event.text,
    category: nodeAndText(categoryID ? names.category(categoryID) : undefined, event.catExtra),
    location: nodeAndText(locationID ? names.location(locationID) : undefined, event.locExtra),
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
