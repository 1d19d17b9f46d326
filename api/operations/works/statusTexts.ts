import type { WorkFlag } from './records.ts'
import type { RoomStates } from '../../roomStates.ts'
import type { Condition } from './rooms.ts'
import type { Wordings } from './settings.ts'
import type { WorkStatus } from './steps.ts'

/** An English text, to be translated unless the hotel wants it as it is. */
export interface Phrase {
  text: string
  isFixed: boolean
}

/** "fix", "rework" and "reworkFix" are such choices: a word of the hotel, and whether it stays English. */
function phrase(words: Record<string, string> & { usual: string }, choice = ''): Phrase {
  return { text: words[choice.replace(/fix$/i, '')] ?? words.usual, isFixed: /fix$/i.test(choice) }
}

interface TextsOfStatus {
  usual: string
  housekeeping?: string
  inspection?: string
  miniWork?: string
  maintenance?: string
}

const statusTexts: Record<WorkStatus, TextsOfStatus> = {
  open: { usual: 'Open', housekeeping: 'Dirty', inspection: 'Clean', miniWork: 'Task pending' },
  in_progress: {
    usual: 'In progress',
    housekeeping: 'Cleaning in progress',
    inspection: 'Inspection in progress',
    miniWork: 'Task in progress',
  },
  paused: { usual: 'Paused', housekeeping: 'Cleaning paused', inspection: 'Inspection paused' },
  inspection_pending: { usual: 'Inspection pending' },
  rework: { usual: 'Pickup' },
  delay: { usual: 'Do not disturb' },
  failed: { usual: 'Failed' },
  done: { usual: 'Done', housekeeping: 'Inspected', inspection: 'Inspected', miniWork: 'Task done' },
  waiting: {
    usual: 'Waiting',
    housekeeping: 'Waiting for checkout',
    inspection: 'Waiting for cleaning',
    miniWork: 'Waiting for task',
  },
  inactive: { usual: 'Inactive', maintenance: 'Not done' },
  unassigned: { usual: 'Unassigned' },
}

/** Where a hotel can choose between words. */
const otherWords: Record<string, Record<string, string>> = {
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

/** A cot for whoever arrives tomorrow can be there today. */
export const canBeAhead = ({ flags, conditions }: { flags: WorkFlag[]; conditions: string[] }) =>
  isAdditional({ flags }) && conditions.join() === 'checkin'

interface House {
  wording?: Wordings
  /** Whether rooms are inspected after cleaning. */
  inspects: boolean
}

/** What the state of a work is called. A room that only awaits its inspection is called clean. */
export function workStatusPhrase(work: StatedWork, { wording, inspects }: House): Phrase | undefined {
  if (!work.workStatus) return undefined
  let [status, type] = [work.workStatus, work.routineType || 'housekeeping']
  const isExtra = isAdditional(work)
  const room = work.workUnit?.housekeepingStatus
  if (status === 'waiting' && (room === 'clean' || room === 'inspected')) type = 'housekeeping'
  const isLast = !inspects || work.isUninspected
  const isClean = type === 'housekeeping' && (status === 'inspection_pending' || (status === 'done' && isLast))
  if (isClean && !isExtra) [status, type] = ['open', 'inspection']

  // A pause is called alike whatever is paused.
  const kind = isExtra && status !== 'paused' ? 'miniWork' : type
  const texts = statusTexts[status]
  const usual = (Object.hasOwn(texts, kind) && texts[kind as keyof TextsOfStatus]) || texts.usual
  const entry = wording?.[status]
  const worded = status === 'done' && type === 'inspection' ? 'housekeeping' : type
  return phrase({ ...otherWords[usual], usual }, isExtra ? entry?.miniWork : entry?.[worded] || entry?.default)
}

const conditionTexts: Record<Condition, Record<string, string> & { usual: string }> = {
  checkin: { usual: 'Arrival', checkin: 'Checkin' },
  stay: { usual: 'Stayover' },
  checkout: { usual: 'Departure', checkout: 'Checkout' },
  commonArea: { usual: 'Common area' },
}

export const conditionPhrase = (condition: Condition, wording?: Wordings): Phrase =>
  phrase(conditionTexts[condition], wording?.[condition]?.default)

/** Every text that comes out of this file, for whoever translates them. */
export const workPhrases = [
  ...new Set([
    ...Object.values(statusTexts).flatMap(texts => Object.values(texts) as string[]),
    ...Object.values(otherWords).flatMap(words => Object.values(words)),
    ...Object.values(conditionTexts).flatMap(words => Object.values(words)),
  ]),
]
