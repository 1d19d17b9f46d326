import type { Id } from '@api/common.ts'
import { groupBy } from '@api/groupBy.ts'
import type { DayStatusChange, WorkTimeEntry } from '@api/operations/works/records.ts'

export interface TimelineBubble {
  /** "present" is work in progress. */
  type: 'work' | 'present' | 'pause'
  unitName: string
  /** Unix seconds. */
  begin: number
  end: number
  /** Distance to both ends of the axis, in percent. */
  leftPercent: number
  rightPercent: number
  /** Whole minutes. */
  duration: number
}

export interface Timeline {
  /** The bars of each user, by user ID. */
  bubbles: Map<string, TimelineBubble[]>
  startTimestamp: number
  endTimestamp: number
  /** Unix seconds of each full hour on the axis, including the first and the last. */
  hours: number[]
}

const minute = 60
const hour = 60 * minute
const minAxisSeconds = 6 * hour

interface TimelineInput {
  statusChanges: DayStatusChange[]
  breaks?: WorkTimeEntry[]
  /** Shows only the row of this user. */
  userId?: Id
  /** Only changes in routines of this type. */
  routineType?: string
  /** Unix seconds. Work can only be in progress if the day is today. */
  now: number
  isToday?: boolean
}

interface Span {
  unitName: string
  begin: number
  /** Unix seconds. Undefined while the work is in progress. */
  end?: number
}

/**
 * Returns the periods from starting a room to finishing it, or leaving it to somebody else. They include pauses, but no
 * aborted work.
 */
function spansOf(changes: DayStatusChange[]): Span[] {
  const spans: Span[] = []
  let begin: number | undefined
  /** Start of the current pause. If the work isn't continued afterwards, it counts as ended at this time. */
  let pausedSince: number | undefined
  for (const { newStatus, createTime, unitName } of changes) {
    if (newStatus === 'in_progress') {
      begin ??= createTime
      pausedSince = undefined
      continue
    }
    if (newStatus === 'paused') {
      pausedSince = createTime
      continue
    }
    // Done, sent back, closed or "do not disturb": the user is no longer working there.
    const isAborted = newStatus === 'open' || newStatus === 'abort'
    if (begin !== undefined && !isAborted) spans.push({ unitName, begin, end: pausedSince ?? createTime })
    begin = undefined
  }
  if (begin !== undefined) spans.push({ unitName: changes[0]!.unitName, begin, end: pausedSince })
  return spans
}

/** Rounds down to the full hour in local time, since time zones may differ by half an hour. */
function fullHour(time: number): number {
  const date = new Date(time * 1000)
  return time - date.getMinutes() * minute - date.getSeconds()
}

/**
 * Returns when each user worked in which room, on a common axis of whole hours. Undefined if there is nothing to show.
 */
export function timelineOf(input: TimelineInput): Timeline | undefined {
  const { breaks = [], now } = input
  const spansByUser = findSpans(input)
  if (!spansByUser.size) return undefined

  const axis = axisOf([...spansByUser.values()].flat(), now)
  const breaksByUser = groupBy(breaks, ({ userID }) => String(userID))
  const bubbles = new Map<string, TimelineBubble[]>()
  for (const [userID, spans] of spansByUser) {
    const workBubbles = spans.map(span => bubbleOf(span.end === undefined ? 'present' : 'work', span, axis, now))
    const breakBubbles = (breaksByUser.get(userID) ?? []).map(({ startTime, endTime = now }) => {
      const begin = Math.max(startTime, axis.startTimestamp)
      const end = Math.min(endTime, axis.endTimestamp)
      return bubbleOf('pause', { unitName: '', begin, end }, axis, now)
    })
    // Leave out breaks that are too short to see, or outside of the axis.
    const visibleBreaks = breakBubbles.filter(({ duration }) => duration > 1)
    // The arrow keys and screen readers go through the bars in this order.
    bubbles.set(
      userID,
      [...workBubbles, ...visibleBreaks].sort((a, b) => a.begin - b.begin),
    )
  }
  return { ...axis, hours: hoursOf(axis), bubbles }
}

/** Returns the periods of work of each user, by user ID. Work in progress only counts today. */
function findSpans({ statusChanges, userId, routineType, isToday = false }: TimelineInput): Map<string, Span[]> {
  const relevantChanges = statusChanges.filter(change => {
    if (!Number(change.assignedUserID)) return false
    if (userId !== undefined && String(change.assignedUserID) !== String(userId)) return false
    return !routineType || change.routineType === routineType
  })
  const spansByUser = new Map<string, Span[]>()
  for (const [userID, userChanges] of groupBy(relevantChanges, change => String(change.assignedUserID))) {
    const changesByWork = groupBy(userChanges, change => `${change.unitID} ${change.routineType}`)
    const spans = [...changesByWork.values()].flatMap(spansOf).filter(({ end }) => end !== undefined || isToday)
    if (spans.length) spansByUser.set(userID, spans)
  }
  return spansByUser
}

/** Both ends of the axis, in Unix seconds. */
type Axis = Pick<Timeline, 'startTimestamp' | 'endTimestamp'>

/** Returns an axis of whole hours with room for all spans. It has at least six hours. */
function axisOf(spans: Span[], now: number): Axis {
  const firstBegin = spans.reduce((first, { begin }) => Math.min(first, begin), Infinity)
  const lastEnd = spans.reduce((last, { end = now }) => Math.max(last, end), 0)
  const startTimestamp = fullHour(firstBegin)
  const endTimestamp = Math.max(fullHour(lastEnd) + hour, startTimestamp + minAxisSeconds)
  return { startTimestamp, endTimestamp }
}

function hoursOf({ startTimestamp, endTimestamp }: Axis): number[] {
  const hourCount = Math.round((endTimestamp - startTimestamp) / hour)
  return Array.from({ length: hourCount + 1 }, (_, index) => startTimestamp + index * hour)
}

function bubbleOf(
  type: TimelineBubble['type'],
  span: Span,
  { startTimestamp, endTimestamp }: Axis,
  now: number,
): TimelineBubble {
  const { unitName, begin, end = now } = span
  const toPercent = (seconds: number) => (seconds / (endTimestamp - startTimestamp)) * 100
  return {
    type,
    unitName,
    begin,
    end,
    leftPercent: toPercent(begin - startTimestamp),
    rightPercent: toPercent(endTimestamp - end),
    duration: Math.round((end - begin) / minute),
  }
}
