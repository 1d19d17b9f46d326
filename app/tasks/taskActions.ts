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
  const [userID, offeredToUser] = Object.entries(actions)[0] ?? []
  const action = offeredToUser?.[0]
  if (userID === undefined || !action) return undefined
  return buttonOf(action, userID, me)
}

export const actionsFor = (entry: Offered, recipientID: Id, me: Id) => listOf(entry, recipientID, me)

/**
 * Returns the actions that the user can take as a recipient. If the server offers the actions of only one recipient,
 * returns those, even if it is another user.
 */
export function getUserActions(entry: Offered, me: Id): TaskButton[] {
  const userIDs = Object.keys(entry.actions?.elements ?? {})
  const userID = userIDs.length === 1 ? userIDs[0]! : String(me)
  return userID === 'global' ? [] : listOf(entry, userID, me)
}

/** Returns the actions for the whole entry. If the user is the only recipient, omits those in the user's own list. */
export function getGlobalActions(entry: Offered, me: Id): TaskButton[] {
  const actionsByUser = entry.actions?.elements ?? {}
  const globalButtons = listOf(entry, 'global', me)
  // With two lists, one is "global", and the other one that of the only recipient.
  const isOnlyRecipient = Object.keys(actionsByUser).length === 2 && actionsByUser[me]
  if (!isOnlyRecipient) return globalButtons
  const ownNames = listOf(entry, me, me).map(button => button.name)
  return globalButtons.filter(({ name, action }) => !ownNames.includes(name) && !ownNames.includes(action.action))
}

const fieldsOf = ({ action }: TaskButton, ...types: GenericField['type'][]) =>
  (action.additionalFields ?? []).filter(({ type }) => types.includes(type))

/** Returns all actions that the entry offers to the user. */
export function offeredActions(entry: Offered, me: Id): TaskButton[] {
  const buttons = [...getUserActions(entry, me), ...getGlobalActions(entry, me)]
  const allActions = Object.values(entry.actions?.elements ?? {}).flat()
  const reminderCount = allActions.filter(({ action }) => action === 'remind').length
  if (reminderCount > 1) buttons.push(remindAll)
  return buttons
}

/** Status actions by priority: the first available one becomes the main button of an entry. */
const likelyActions = ['accept', 'submitResult', 'do', 'finish', 'dispatch', 'dispatchWithChanges', 'markDone']

export function mainAction(buttons: TaskButton[]): TaskButton | undefined {
  const mainName = likelyActions.find(name => buttons.some(button => button.name === name))
  return buttons.find(({ name }) => name === mainName)
}

/** Returns the label of a button. The short one is for buttons in a row. */
export function actionText({ name, userID }: TaskButton, type: string, short = false): string {
  const { section, tool } = kindOf(type)
  // For tools, "Give back" would be wrong: lost property is given back to its owner.
  if (tool && name === 'cancel') return lang.t('Decline', section)
  // The keys of these texts are codes, such as "globaldoTaskActionShort".
  const prefix = userID === 'global' ? 'global' : ''
  const suffix = short ? 'Short' : ''
  return lang.t(`${prefix}${name}TaskAction${suffix}`, section)
}

/** Whether the action needs input from the user. */
export const needsInput = (button: TaskButton) =>
  Boolean(button.action.needsResult) ||
  fieldsOf(button, 'hidden').length < (button.action.additionalFields ?? []).length

/** Returns the field that asks for a new entry, if the action needs no other input. */
export function requiredEntryField({ action }: TaskButton): GenericField | undefined {
  const visibleFields = (action.additionalFields ?? []).filter(({ type }) => type !== 'hidden')
  const [firstField] = visibleFields
  if (action.needsResult || visibleFields.length !== 1 || firstField?.type !== 'post') return undefined
  return firstField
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
  const request: StatusActionRequest = { action: action.action, taskID, dayID }
  if (userID !== undefined) request.userID = userID
  if (text) request.result = text
  if (ticket) request.ticket = ticket
  if (additionalFields) request.additionalFields = additionalFields
  return request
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

/** Returns the progress after an action. `userID` is the recipient for whom it is taken, or "global". */
const progressAfter = (
  progress: TaskProgress,
  { action, userID = 'global' }: Pick<StatusActionRequest, 'action' | 'userID'>,
  me: Id,
) => applyAction(progress, action, userID === 'global' ? userID : Number(userID), Number(me))

/** Predicts the status after an action. It is shown until the server has responded. */
export function predictedState(entry: TaskEvent, { action, userID }: TaskButton, me: Id, now = new Date()) {
  const nextProgress = progressAfter(progressOf(entry), { action: action.action, userID }, me)
  return displayedState(taskStateOf(nextProgress), entry.deadline, now.getTime() / 1000)
}

/** Predicts the state of an entry after queued actions, and the actions that the user can take next. */
export function withActions(entry: TaskEvent, queued: StatusActionRequest[], me: Id, now = new Date()): TaskEvent {
  let progress = progressOf(entry)
  for (const action of queued) progress = progressAfter(progress, action, me)

  const recipients = entry.recipients.map((recipient, index) => {
    const { state } = progress.recipients[index]!
    if (state === recipient.stateString) return recipient
    return { ...recipient, stateString: state, since: queued.at(-1)?.createTime }
  })
  const actions = nextActions(entry, progress, me)
  return {
    ...entry,
    stateString: displayedState(taskStateOf(progress), entry.deadline, now.getTime() / 1000),
    recipients,
    actions: actions.length ? { length: 1, elements: { [me]: actions } } : { length: 0, elements: {} },
  }
}

/** Returns the actions that a recipient can take, according to the expected progress. */
function nextActions(entry: TaskEvent, progress: TaskProgress, me: Id): TaskAction[] {
  const ownState = progress.recipients.find(({ userID }) => sameId(userID, me))?.state
  // Offer no actions for a pending entry: only the server knows whether the user can still accept it.
  if (!ownState || ownState === 'pending' || !isOpenState(ownState)) return []
  const fields = kindOf(entry.type, entry.quorlID).tool?.actionFields
  return openActions[ownState].map(action => ({
    action,
    needsResult: action === 'do' && Boolean(entry.options.needsResult),
    additionalFields: fields?.[action],
  }))
}
