import type { TaskActionName } from './taskActions.ts'

export type TaskState = 'pending' | 'inEvaluation' | 'inDispatch' | 'inProgress' | 'inProcess' | 'expired' | 'done'

/** One recipient completes the entry, each does, or all do together. */
export type FinishType = 'one' | 'all' | 'coop'

/** How far a recipient has come. An inactive one has no part in the entry any more. */
export type RecipientState = 'pending' | 'inProgress' | 'inProcess' | 'inEvaluation' | 'done' | 'inactive'

export interface Recipient {
  userID: number
  state: RecipientState
  /** On holiday or ill. */
  isAway?: boolean
}

/** All that an entry's state and its actions follow from. */
export interface Work {
  createrID: number
  finishType: FinishType
  needsAcception: boolean
  needsEvaluation: boolean
  needsResult: boolean
  /** Waits for somebody to hand it out. */
  inDispatch: boolean
  /** Lies there until its owner comes: then whoever is there gives it out, not only who has taken it in. */
  isKept?: boolean
  /** Only asked where nobody is left whose state would tell. */
  isDone: boolean
  recipients: Recipient[]
}

/** A list that people are offered actions in: one recipient's, or the one for the whole entry. */
export type Target = number | 'global'

export const steps = ['pending', 'inProgress', 'inProcess', 'inEvaluation', 'done'] as const

export const activeOf = (work: Work) => work.recipients.filter(one => one.state !== 'inactive')

/** Nobody needs to accept what she gave herself, unless somebody else may do it in her place. */
export function firstState(work: Work, userID: number): RecipientState {
  const isHers = userID === work.createrID && (work.finishType !== 'one' || activeOf(work).length === 1)
  return work.needsAcception && !isHers ? 'pending' : 'inProgress'
}

/** Where somebody still has something to do, and what that is. */
export const openSteps = {
  pending: ['accept'],
  inProgress: ['do', 'process'],
  inProcess: ['do'],
} satisfies Partial<Record<RecipientState, TaskActionName[]>>

export type OpenState = keyof typeof openSteps

export const isOpenState = (state: RecipientState): state is OpenState => Object.hasOwn(openSteps, state)

export const isOpen = ({ state }: Pick<Recipient, 'state'>) => isOpenState(state)

export function entryState(work: Work): Exclude<TaskState, 'expired'> {
  if (work.inDispatch) return 'inDispatch'
  const states = new Set(activeOf(work).map(one => one.state))
  if (!states.size) return work.isDone ? 'done' : 'inProgress'
  const furthest = steps.findLast(step => states.has(step))!
  if (work.finishType !== 'all' || states.size === 1) return furthest
  // Each does it: the entry has only come as far as the last of them.
  if (!states.has('pending') && !states.has('inProgress') && !states.has('inProcess')) return 'inEvaluation'
  return furthest === 'inProgress' ? 'inProgress' : 'inProcess'
}

/** What nobody works on by its deadline is overdue; what is under way keeps its state. */
export const shownState = (state: TaskState, deadline: number, now: number): TaskState =>
  (state === 'pending' || state === 'inProgress') && deadline && deadline < now ? 'expired' : state

/** Where an action leads a recipient; null when it has nothing to do there. */
function stepOf(work: Work, action: string, state: RecipientState, actorID: number): RecipientState | null {
  const open = isOpen({ state })
  switch (action) {
    case 'accept':
      return state === 'pending' ? 'inProgress' : null
    case 'process':
      return open ? 'inProcess' : null
    case 'do':
      return open ? (work.needsEvaluation && actorID !== work.createrID ? 'inEvaluation' : 'done') : null
    case 'finish':
      return state === 'inEvaluation' ? 'done' : null
    case 'regress':
      return state === 'inEvaluation' ? 'inProgress' : null
    case 'reopen':
      return state === 'done' ? 'inProgress' : null
    case 'cancel':
      return open ? 'inactive' : null
    default:
      return null
  }
}

/** Those who complete an entry together stand and fall together. What one has done for all is taken back for all, too. */
const sharedSteps: Record<FinishType, string[]> = {
  one: ['finish', 'regress', 'reopen'],
  all: [],
  coop: ['do', 'finish', 'regress', 'reopen'],
}

/** Everybody's state after an offered action. */
export function act(work: Work, action: string, target: Target, actorID: number): Work {
  if (action === 'dispatch') {
    const recipients = work.recipients.map(one => ({ ...one, state: firstState(work, one.userID) }))
    return { ...work, inDispatch: false, recipients }
  }
  if (!activeOf(work).length) return { ...work, isDone: action === 'do' || (work.isDone && action !== 'reopen') }
  const isForAll = target === 'global' || sharedSteps[work.finishType].includes(action)
  const recipients = work.recipients.map(one =>
    isForAll || one.userID === target ? { ...one, state: stepOf(work, action, one.state, actorID) ?? one.state } : one,
  )
  return { ...work, recipients }
}
