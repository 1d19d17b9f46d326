import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { ActionFieldValue, TaskAction } from '@api/tasks/taskActions.ts'
import type { StatusActionRequest, TaskEvent } from '@api/tasks/tasks.ts'
import {
  applyAction,
  taskStateOf,
  isOpenState,
  openActions,
  displayedState,
  type TaskProgress,
} from '@api/tasks/taskStates.ts'
import { kindOf } from './taskKinds.ts'

/** An action with the button that offers it. */
export interface TaskButton {
  /** Name of the action, or a more specific one: "submitResult", "markDone", "remindAll". */
  name: string
  action: TaskAction
  /** The recipient for whom the action is taken, or "global" for the whole entry. */
  userID?: Id
}

/** What the user enters for an action, such as a text or the values of custom fields. */
export interface TaskResult {
  text?: string
  ticket?: string | null
  additionalFields?: ActionFieldValue[]
}

type Offered = Pick<TaskEvent, 'actions'>

const remindAll: TaskButton = { name: 'remindAll', action: { action: 'remindAll' } }

function buttonOf(action: TaskAction, userID: Id, me: Id): TaskButton {
  if (action.needsResult) return { name: 'submitResult', action, userID }
  const isForAnother = action.action === 'do' && !sameId(userID, me)
  return { name: isForAnother ? 'markDone' : action.action, action, userID }
}

const listOf = (entry: Offered, userID: Id, me: Id) =>
  (entry.actions?.elements[userID] ?? []).map(action => buttonOf(action, userID, me))

/** Returns the action that the server offers after a checklist was completed. */
export function actionAfterChecklist(actions: Record<string, TaskAction[]>, me: Id): TaskButton | undefined {
  const [userID, list] = Object.entries(actions)[0] ?? []
  return userID !== undefined && list?.[0] ? buttonOf(list[0], userID, me) : undefined
}

export const actionsFor = (entry: Offered, recipientID: Id, me: Id) => listOf(entry, recipientID, me)

/**
 * Returns the actions that the user can take as a recipient. If the server offers the actions of only one recipient,
 * returns those, even if it is another user.
 */
export function getUserActions(entry: Offered, me: Id): TaskButton[] {
  const keys = Object.keys(entry.actions?.elements ?? {})
  const key = keys.length === 1 ? keys[0]! : String(me)
  return key === 'global' ? [] : listOf(entry, key, me)
}

/** Returns the actions for the whole entry. If the user is the only recipient, omits those in the user's own list. */
export function getGlobalActions(entry: Offered, me: Id): TaskButton[] {
  const lists = entry.actions?.elements ?? {}
  const isAlone = Object.keys(lists).length === 2 && lists[me]
  const ownNames = isAlone ? listOf(entry, me, me).map(button => button.name) : []
  return listOf(entry, 'global', me).filter(
    button => !ownNames.includes(button.name) && !ownNames.includes(button.action.action),
  )
}

const fieldsOf = ({ action }: TaskButton, ...types: GenericField['type'][]) =>
  (action.additionalFields ?? []).filter(({ type }) => types.includes(type))

/** Returns all actions that the entry offers to the user. */
export function offeredActions(entry: Offered, me: Id): TaskButton[] {
  const all = Object.values(entry.actions?.elements ?? {}).flat()
  const canRemindAll = all.filter(action => action.action === 'remind').length > 1
  return [...getUserActions(entry, me), ...getGlobalActions(entry, me), ...(canRemindAll ? [remindAll] : [])]
}

/** Status actions by priority: the first available one becomes the main button of an entry. */
const likelyActions = ['accept', 'submitResult', 'do', 'finish', 'dispatch', 'dispatchWithChanges', 'markDone']

export const mainAction = (buttons: TaskButton[]): TaskButton | undefined =>
  likelyActions.flatMap(name => buttons.filter(button => button.name === name))[0]

export function actionText({ name, userID }: TaskButton, type: string, short = false): string {
  const { section, tool } = kindOf(type)
  // For tools, "Give back" would be wrong: lost property is given back to its owner.
  if (tool && name === 'cancel') return lang.t('Decline', section)
  const key = `${userID === 'global' ? 'global' : ''}${name}TaskAction${short ? 'Short' : ''}`
  return lang.t(key, section)
}

/** Whether the action needs input from the user. */
export const needsInput = (button: TaskButton) =>
  Boolean(button.action.needsResult) ||
  fieldsOf(button, 'hidden').length < (button.action.additionalFields ?? []).length

/** Returns the field that asks for a new entry, if the action needs no other input. */
export const requiredEntryField = (button: TaskButton) => {
  const [post, ...otherFields] = (button.action.additionalFields ?? []).filter(({ type }) => type !== 'hidden')
  return !button.action.needsResult && !otherFields.length && post?.type === 'post' ? post : undefined
}

/** Returns the hidden fields of an action, which are sent without any input. */
export const hiddenFieldValues = (button: TaskButton): TaskResult => {
  const additionalFields = fieldsOf(button, 'hidden').map(({ name, meta, value }) => ({ name, meta, value }))
  return additionalFields.length ? { additionalFields } : {}
}

export function actionRequest(
  { taskID, dayID }: Pick<TaskEvent, 'taskID' | 'dayID'>,
  { action, userID }: TaskButton,
  { text, ticket, additionalFields }: TaskResult = {},
): StatusActionRequest {
  return {
    action: action.action,
    taskID,
    dayID,
    ...(userID === undefined ? {} : { userID }),
    ...(text ? { result: text } : {}),
    ...(ticket ? { ticket } : {}),
    ...(additionalFields ? { additionalFields } : {}),
  }
}

/** Converts an entry to the format by which the server determines its status, too. */
const progressOf = ({ createrID, options, stateString, recipients }: TaskEvent): TaskProgress => ({
  createrID: Number(createrID),
  finishType: options.finishType,
  needsAcception: Boolean(options.needsAcception),
  needsEvaluation: Boolean(options.needsEvaluation),
  needsResult: Boolean(options.needsResult),
  inDispatch: stateString === 'inDispatch',
  isDone: stateString === 'done',
  recipients: recipients.map(recipient => ({ userID: Number(recipient.recipientID), state: recipient.stateString })),
})

const progressAfter = (
  progress: TaskProgress,
  { action, userID = 'global' }: Pick<StatusActionRequest, 'action' | 'userID'>,
  me: Id,
) => applyAction(progress, action, userID === 'global' ? userID : Number(userID), Number(me))

/** Predicts the status after an action. It is shown until the server has responded. */
export function predictedState(entry: TaskEvent, { action, userID }: TaskButton, me: Id, now = new Date()) {
  const after = progressAfter(progressOf(entry), { action: action.action, userID }, me)
  return displayedState(taskStateOf(after), entry.deadline, now.getTime() / 1000)
}

/** Predicts the state of an entry after queued actions, and the actions that the user can take next. */
export function withActions(entry: TaskEvent, done: StatusActionRequest[], me: Id, now = new Date()): TaskEvent {
  const after = done.reduce((progress, action) => progressAfter(progress, action, me), progressOf(entry))
  const ownState = after.recipients.find(({ userID }) => sameId(userID, me))?.state
  // Offer no actions for a pending entry: only the server knows whether the user can still accept it.
  const next = ownState && ownState !== 'pending' && isOpenState(ownState) ? openActions[ownState] : []
  const fields = kindOf(entry.type, entry.quorlID).tool?.actionFields
  const actions = next.map(action => ({
    action,
    needsResult: action === 'do' && Boolean(entry.options.needsResult),
    additionalFields: fields?.[action],
  }))
  return {
    ...entry,
    stateString: displayedState(taskStateOf(after), entry.deadline, now.getTime() / 1000),
    recipients: entry.recipients.map((recipient, at) => {
      const { state } = after.recipients[at]!
      return state === recipient.stateString
        ? recipient
        : { ...recipient, stateString: state, since: done.at(-1)?.createTime }
    }),
    actions: { length: Number(actions.length > 0), elements: actions.length ? { [me]: actions } : {} },
  }
}
