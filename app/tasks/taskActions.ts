import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { ActionFieldValue, TaskAction } from '@api/tasks/taskActions.ts'
import type { StatusActionRequest, TaskEvent } from '@api/tasks/tasks.ts'
import { act, entryState, isOpenState, openSteps, shownState, type Work } from '@api/tasks/taskStates.ts'
import { kindOf } from './taskKinds.ts'

/** An action as it is offered on a button. */
export interface TaskButton {
  /** The action's name, or what it is for whoever presses it: "submitResult", "markDone", "remindAll". */
  name: string
  action: TaskAction
  /** For whom it acts: a recipient, or "global" for the whole entry. */
  userID?: Id
}

/** What was typed and added for an action that asks for it. */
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

/** What an answer offers when it has completed a checklist. */
export function firstAction(actions: Record<string, TaskAction[]>, me: Id): TaskButton | undefined {
  const [userID, list] = Object.entries(actions)[0] ?? []
  return userID !== undefined && list?.[0] ? buttonOf(list[0], userID, me) : undefined
}

/** One recipient's actions. */
export const actionsFor = (entry: Offered, recipientID: Id, me: Id) => listOf(entry, recipientID, me)

/** Those of the person herself; where there is only one list, it is hers whomever it is about. */
export function getUserActions(entry: Offered, me: Id): TaskButton[] {
  const keys = Object.keys(entry.actions?.elements ?? {})
  const key = keys.length === 1 ? keys[0]! : String(me)
  return key === 'global' ? [] : listOf(entry, key, me)
}

/** Those for the whole entry, without what her own list offers already when there is no other. */
export function getGlobalActions(entry: Offered, me: Id): TaskButton[] {
  const lists = entry.actions?.elements ?? {}
  const isAlone = Object.keys(lists).length === 2 && lists[me]
  const own = isAlone ? listOf(entry, me, me).map(one => one.name) : []
  return listOf(entry, 'global', me).filter(one => !own.includes(one.name) && !own.includes(one.action.action))
}

const fieldsOf = ({ action }: TaskButton, ...types: GenericField['type'][]) =>
  (action.additionalFields ?? []).filter(({ type }) => types.includes(type))

/** Everything that is offered for the entry as a whole. */
export function offeredActions(entry: Offered, me: Id): TaskButton[] {
  const all = Object.values(entry.actions?.elements ?? {}).flat()
  const canRemindAll = all.filter(one => one.action === 'remind').length > 1
  return [...getUserActions(entry, me), ...getGlobalActions(entry, me), ...(canRemindAll ? [remindAll] : [])]
}

/** What one most likely came for stands first. */
const wanted = ['accept', 'submitResult', 'do', 'finish', 'dispatch', 'dispatchWithChanges', 'markDone']

export const mainAction = (buttons: TaskButton[]): TaskButton | undefined =>
  wanted.flatMap(name => buttons.filter(one => one.name === name))[0]

export function actionText({ name, userID }: TaskButton, type: string, short = false): string {
  const { section, tool } = kindOf(type)
  // "Give back" is what one does with a lost thing when its owner comes.
  if (tool && name === 'cancel') return lang.t('Decline', section)
  const key = `${userID === 'global' ? 'global' : ''}${name}TaskAction${short ? 'Short' : ''}`
  return lang.t(key, section)
}

/** Whether there is something to be entered first. */
export const needsInput = (button: TaskButton) =>
  Boolean(button.action.needsResult) ||
  fieldsOf(button, 'hidden').length < (button.action.additionalFields ?? []).length

/** Another entry that has to be written for it, where nothing else is asked for. */
export const wantedEntry = (button: TaskButton) => {
  const [post, ...others] = (button.action.additionalFields ?? []).filter(({ type }) => type !== 'hidden')
  return !button.action.needsResult && !others.length && post?.type === 'post' ? post : undefined
}

/** What travels with an action without anybody having entered it. */
export const silentResult = (button: TaskButton): TaskResult => {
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

/** What the server decides an entry's state by. */
const workOf = ({ createrID, options, stateString, recipients }: TaskEvent): Work => ({
  createrID: Number(createrID),
  finishType: options.finishType,
  needsAcception: Boolean(options.needsAcception),
  needsEvaluation: Boolean(options.needsEvaluation),
  needsResult: Boolean(options.needsResult),
  inDispatch: stateString === 'inDispatch',
  isDone: stateString === 'done',
  recipients: recipients.map(one => ({ userID: Number(one.recipientID), state: one.stateString })),
})

const workAfter = (work: Work, { action, userID = 'global' }: Pick<StatusActionRequest, 'action' | 'userID'>, me: Id) =>
  act(work, action, userID === 'global' ? userID : Number(userID), Number(me))

/** Where an action will most likely lead: shown until the server has said where it did. */
export function expectedState(entry: TaskEvent, { action, userID }: TaskButton, me: Id, now = new Date()) {
  const after = workAfter(workOf(entry), { action: action.action, userID }, me)
  return shownState(entryState(after), entry.deadline, now.getTime() / 1000)
}

/** Where several will most likely lead that the server hasn't heard of, and what she can do next. */
export function afterActions(entry: TaskEvent, done: StatusActionRequest[], me: Id, now = new Date()): TaskEvent {
  const after = done.reduce((work, one) => workAfter(work, one, me), workOf(entry))
  const own = after.recipients.find(({ userID }) => sameId(userID, me))?.state
  // Whether she may still take it up, the server knows.
  const next = own && own !== 'pending' && isOpenState(own) ? openSteps[own] : []
  const fields = kindOf(entry.type, entry.quorlID).tool?.actionFields
  const actions = next.map(action => ({
    action,
    needsResult: action === 'do' && Boolean(entry.options.needsResult),
    additionalFields: fields?.[action],
  }))
  return {
    ...entry,
    stateString: shownState(entryState(after), entry.deadline, now.getTime() / 1000),
    recipients: entry.recipients.map((one, at) => {
      const { state } = after.recipients[at]!
      return state === one.stateString ? one : { ...one, stateString: state, since: done.at(-1)?.createTime }
    }),
    actions: { length: Number(actions.length > 0), elements: actions.length ? { [me]: actions } : {} },
  }
}
