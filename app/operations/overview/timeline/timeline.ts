import type { Id } from '@api/common.ts'
import { groupBy } from '@api/groupBy.ts'
import type { DayStatusChange, WorkTimeEntry } from '@api/operations/works/records.ts'

export interface TimelineBubble {
  /** "present" is what she is at. */
  type: 'work' | 'present' | 'pause'
  unitName: string
  /** Unix seconds. */
  begin: number
  end: number
  /** The free space beside it, in percent of the axis. */
  leftPercent: number
  rightPercent: number
  /** Whole minutes. */
  duration: number
}

export interface Timeline {
  /** By person. */
  bubbles: Map<string, TimelineBubble[]>
  startTimestamp: number
  endTimestamp: number
  /** One for each full hour, the first and the last included. */
  hours: number[]
}

const minute = 60
const hour = 60 * minute
const shortest = 6 * hour

interface Input {
  statusChanges: DayStatusChange[]
  breaks?: WorkTimeEntry[]
  /** Only this person's row. */
  userId?: Id
  /** Only changes of such routines. */
  routineType?: string
  /** Unix seconds; on another day than today nobody is at anything. */
  now: number
  isToday?: boolean
}

interface Span {
  unitName: string
  begin: number
  /** Missing while it goes on. */
  end?: number
}

/**
 * From starting a room to finishing it, or leaving it to somebody else. Whatever lies between them belongs to it, unless it
 * was given up.
 */
function spansOf(changes: DayStatusChange[]): Span[] {
  const spans: Span[] = []
  let begin: number | undefined
  /** When she paused. */
  let end: number | undefined
  for (const { newStatus, createTime, unitName } of changes) {
    if (newStatus === 'in_progress') {
      begin ??= createTime
      end = undefined
    } else if (newStatus === 'paused') end = createTime
    else {
      // Done, sent back, closed, or a guest who doesn't want to be disturbed: she is no longer at it.
      const isGivenUp = newStatus === 'open' || newStatus === 'abort'
      if (begin !== undefined && !isGivenUp) spans.push({ unitName, begin, end: end ?? createTime })
      begin = undefined
    }
  }
  if (begin !== undefined) spans.push({ unitName: changes[0]!.unitName, begin, end })
  return spans
}

/** The clock's last full hour, also where clocks differ by half an hour. */
function fullHour(time: number): number {
  const date = new Date(time * 1000)
  return time - date.getMinutes() * minute - date.getSeconds()
}

/** Who did what when, on one axis of whole hours; nothing where nobody has finished or begun anything. */
export function timelineOf({
  statusChanges,
  breaks = [],
  userId,
  routineType,
  now,
  isToday = false,
}: Input): Timeline | undefined {
  const wanted = statusChanges.filter(
    ({ assignedUserID, routineType: type }) =>
      Number(assignedUserID) &&
      (userId === undefined || String(assignedUserID) === String(userId)) &&
      (!routineType || type === routineType),
  )
  const spans = new Map<string, Span[]>()
  for (const [userID, own] of groupBy(wanted, change => String(change.assignedUserID))) {
    const rooms = groupBy(own, ({ unitID, routineType: type }) => `${unitID} ${type}`)
    const hers = [...rooms.values()].flatMap(spansOf).filter(({ end }) => end !== undefined || isToday)
    if (hers.length) spans.set(userID, hers)
  }
  if (!spans.size) return undefined

  const all = [...spans.values()].flat()
  const startTimestamp = fullHour(all.reduce((first, { begin }) => Math.min(first, begin), Infinity))
  const last = all.reduce((latest, { end = now }) => Math.max(latest, end), 0)
  const endTimestamp = Math.max(fullHour(last) + hour, startTimestamp + shortest)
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
