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
  let end: number | undefined
  for (const { newStatus, createTime, unitName } of changes) {
    if (newStatus === 'in_progress') {
      begin ??= createTime
      end = undefined
    } else if (newStatus === 'paused') end = createTime
    else {
      // Done, sent back, closed or "do not disturb": the user is no longer working there.
      const isGivenUp = newStatus === 'open' || newStatus === 'abort'
      if (begin !== undefined && !isGivenUp) spans.push({ unitName, begin, end: end ?? createTime })
      begin = undefined
    }
  }
  if (begin !== undefined) spans.push({ unitName: changes[0]!.unitName, begin, end })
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
export function timelineOf({
  statusChanges,
  breaks = [],
  userId,
  routineType,
  now,
  isToday = false,
}: TimelineInput): Timeline | undefined {
  const relevantChanges = statusChanges.filter(
    ({ assignedUserID, routineType: type }) =>
      Number(assignedUserID) &&
      (userId === undefined || String(assignedUserID) === String(userId)) &&
      (!routineType || type === routineType),
  )
  const spans = new Map<string, Span[]>()
  for (const [userID, own] of groupBy(relevantChanges, change => String(change.assignedUserID))) {
    const rooms = groupBy(own, ({ unitID, routineType: type }) => `${unitID} ${type}`)
    const userSpans = [...rooms.values()].flatMap(spansOf).filter(({ end }) => end !== undefined || isToday)
    if (userSpans.length) spans.set(userID, userSpans)
  }
  if (!spans.size) return undefined

  const all = [...spans.values()].flat()
  const startTimestamp = fullHour(all.reduce((first, { begin }) => Math.min(first, begin), Infinity))
  const last = all.reduce((latest, { end = now }) => Math.max(latest, end), 0)
  const endTimestamp = Math.max(fullHour(last) + hour, startTimestamp + minAxisSeconds)
  const width = endTimestamp - startTimestamp
  const percent = (seconds: number) => (seconds / width) * 100
  const bubble = (type: TimelineBubble['type'], { unitName, begin, end = now }: Span): TimelineBubble => ({
    type,
    unitName,
    begin,
    end,
    leftPercent: percent(begin - startTimestamp),
    rightPercent: percent(endTimestamp - end),
    duration: Math.round((end - begin) / minute),
  })

  const rests = groupBy(breaks, ({ userID }) => String(userID))
  return {
    startTimestamp,
    endTimestamp,
    hours: Array.from({ length: Math.round(width / hour) + 1 }, (_, at) => startTimestamp + at * hour),
    bubbles: new Map(
      [...spans].map(([userID, own]) => [
        userID,
        [
          ...own.map(span => bubble(span.end === undefined ? 'present' : 'work', span)),
          ...(rests.get(userID) ?? [])
            .map(({ startTime, endTime = now }) =>
              bubble('pause', {
                unitName: '',
                begin: Math.max(startTime, startTimestamp),
                end: Math.min(endTime, endTimestamp),
              }),
            )
            .filter(({ duration }) => duration > 1),
        ],
      ]),
    ),
  }
}
