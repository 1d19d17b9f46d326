import type { WorkFlag } from './records.ts'
import type { RoomStates } from '../../roomStates.ts'
import type { Condition } from './rooms.ts'
import type { Wordings } from './settings.ts'
import type { WorkStatus } from './steps.ts'

/** An English text. It is translated, unless the hotel prefers the English term (`isFixed`). */
export interface Phrase {
  text: string
  isFixed: boolean
}

/**
 * Returns the wording that a hotel selected, such as "rework". The ending "fix", as in "reworkFix", keeps it in
 * English.
 */
function phrase(words: Record<string, string> & { default: string }, selected = ''): Phrase {
  return { text: words[selected.replace(/fix$/i, '')] ?? words.default, isFixed: /fix$/i.test(selected) }
}

interface StatusTexts {
  default: string
  housekeeping?: string
  inspection?: string
  miniWork?: string
  maintenance?: string
}

const statusTexts: Record<WorkStatus, StatusTexts> = {
  open: { default: 'Open', housekeeping: 'Dirty', inspection: 'Clean', miniWork: 'Task pending' },
  in_progress: {
    default: 'In progress',
    housekeeping: 'Cleaning in progress',
    inspection: 'Inspection in progress',
    miniWork: 'Task in progress',
  },
  paused: { default: 'Paused', housekeeping: 'Cleaning paused', inspection: 'Inspection paused' },
  inspection_pending: { default: 'Inspection pending' },
  rework: { default: 'Pickup' },
  delay: { default: 'Do not disturb' },
  failed: { default: 'Failed' },
  done: { default: 'Done', housekeeping: 'Inspected', inspection: 'Inspected', miniWork: 'Task done' },
  waiting: {
    default: 'Waiting',
    housekeeping: 'Waiting for checkout',
    inspection: 'Waiting for cleaning',
    miniWork: 'Waiting for task',
  },
  inactive: { default: 'Inactive', maintenance: 'Not done' },
  unassigned: { default: 'Unassigned' },
}

/** Alternative wordings that a hotel can select. */
const alternativeTexts: Record<string, Record<string, string>> = {
  Pickup: { rework: 'Rework needed' },
  Inspected: { checked: 'Checked' },
  'Waiting for checkout': { dueOut: 'Due out' },
}

export interface StatedWork {
  workStatus?: WorkStatus
  routineType?: string
  flags?: WorkFlag[]
  workUnit?: Pick<RoomStates, 'housekeepingStatus'>
  isUninspected?: boolean
}

export const isAdditional = ({ flags }: Pick<StatedWork, 'flags'>) =>
  Boolean(flags?.some(flag => flag === 'miniWork' || flag === 'isRefresh'))

/** Whether the work can be done before its day: a cot for tomorrow's guest can be brought today. */
export const canBeDoneEarly = ({ flags, conditions }: { flags: WorkFlag[]; conditions: string[] }) =>
  isAdditional({ flags }) && conditions.join() === 'checkin'

interface WordingOptions {
  wording?: Wordings
  /** Whether rooms are inspected after cleaning. */
  inspects: boolean
}

/** Returns the status and the type of routine whose text describes the work. */
function describedStatus(work: StatedWork, inspects: boolean): { status?: WorkStatus; type: string } {
  const { workStatus: status, routineType, workUnit, isUninspected } = work
  const type = routineType || 'housekeeping'
  const isRoomClean = workUnit?.housekeepingStatus === 'clean' || workUnit?.housekeepingStatus === 'inspected'
  // In a clean room, an inspection doesn't wait for a cleaning, but for the guest to leave.
  if (status === 'waiting' && isRoomClean) return { status, type: 'housekeeping' }

  const isLastWork = !inspects || isUninspected
  const isCleaned = status === 'inspection_pending' || (status === 'done' && isLastWork)
  // An open inspection is called "Clean".
  if (type === 'housekeeping' && isCleaned && !isAdditional(work)) return { status: 'open', type: 'inspection' }
  return { status, type }
}

/** Returns the text for the status of a work. A cleaned room that awaits its inspection is called "Clean". */
export function workStatusPhrase(work: StatedWork, { wording, inspects }: WordingOptions): Phrase | undefined {
  const { status, type } = describedStatus(work, inspects)
  if (!status) return undefined
  const isExtra = isAdditional(work)

  // There is only one text for "paused" per routine, also for additional tasks.
  const kind = isExtra && status !== 'paused' ? 'miniWork' : type
  const texts = statusTexts[status]
  const defaultText = (Object.hasOwn(texts, kind) && texts[kind as keyof StatusTexts]) || texts.default

  const entry = wording?.[status]
  // A finished inspection has the same wording as a finished cleaning.
  const wordingType = status === 'done' && type === 'inspection' ? 'housekeeping' : type
  const selectedWording = isExtra ? entry?.miniWork : entry?.[wordingType] || entry?.default
  return phrase({ ...alternativeTexts[defaultText], default: defaultText }, selectedWording)
}

const conditionTexts: Record<Condition, Record<string, string> & { default: string }> = {
  checkin: { default: 'Arrival', checkin: 'Checkin' },
  stay: { default: 'Stayover' },
  checkout: { default: 'Departure', checkout: 'Checkout' },
  commonArea: { default: 'Common area' },
}

export const conditionPhrase = (condition: Condition, wording?: Wordings): Phrase =>
  phrase(conditionTexts[condition], wording?.[condition]?.default)

/** All texts of this file, for the translation catalogs. */
export const workPhrases = [
  ...new Set([
    ...Object.values(statusTexts).flatMap(texts => Object.values(texts) as string[]),
    ...Object.values(alternativeTexts).flatMap(words => Object.values(words)),
    ...Object.values(conditionTexts).flatMap(words => Object.values(words)),
  ]),
]
