import { lang } from '@/i18n/lang.ts'
import type { WorkStatus } from '@api/operations/works/steps.ts'
import type { OperationsConfig } from '../../qvFinishSetup.ts'
import { countOf, type HousekeepingStatusCounts, type RoomState } from './statusCounts.ts'

/** A part of the chart, as it is passed on when the user taps it. */
export interface StatusChartSegment {
  value: number
  label: string
  color: string
  /** Room states that are counted in this part. */
  states: RoomState[]
  /** Set if occupied and vacant rooms are separate parts of the chart. */
  frontOfficeStatus?: 'vacant' | 'occupied'
}

export interface SegmentOptions {
  /** The type of routine whose work is shown; cleaning by default. */
  routineType?: string
  splitOccupiedVacant?: boolean
  splitDirtyPickup?: boolean
  /** Label of the selected part. It is included even without rooms, so that a second tap can reset the filter. */
  chosen?: string
}

type Texts = Pick<OperationsConfig, 'translateWorkStatusToText' | 'colors' | 'inspects'>

interface Part {
  states: RoomState[]
  label: string
  color: string
  /** Whether the part is for closed rooms. These have no guests, so they aren't split into occupied and vacant. */
  isClosed?: true
}

/** Returns the parts of the status chart in reading order, beginning with the rooms that need work. */
function partsOf(config: Texts, { routineType = 'housekeeping', splitDirtyPickup }: SegmentOptions): Part[] {
  const textOf = (workStatus: WorkStatus) =>
    config.translateWorkStatusToText({ workStatus, routineType: 'housekeeping' })
  const { waiting, open, done } = partsOfRoutine(config, routineType)

  // Rooms that were sent back have their own part, or count as open.
  const pickup: Part = { states: ['pickup'], label: textOf('rework'), color: 'rework' }
  const openWithPickup: Part = { ...open, states: [...open.states, 'pickup'] }
  return [
    { states: ['unassigned'], label: textOf('unassigned'), color: 'unassigned' },
    ...waiting,
    ...(splitDirtyPickup ? [open, pickup] : [openWithPickup]),
    { states: ['failed'], label: textOf('failed'), color: 'failed' },
    ...done,
    { states: ['outOfOrder'], label: lang.t('Out of order', 'housekeeping'), color: 'out_of_order', isClosed: true },
    {
      states: ['outOfService'],
      label: lang.t('Out of service', 'housekeeping'),
      color: 'out_of_service',
      isClosed: true,
    },
  ]
}

/** The parts of the chart that differ between types of routines. */
interface RoutineParts {
  /** Empty if waiting rooms count as open. */
  waiting: Part[]
  open: Part
  done: Part[]
}

function partsOfRoutine(config: Texts, routineType: string): RoutineParts {
  if (routineType === 'housekeeping') return partsOfCleaning(config)
  if (routineType === 'inspection') return partsOfInspection(config)
  return {
    waiting: [{ states: ['waiting'], label: lang.t('Waiting', 'housekeeping'), color: 'waiting' }],
    open: { states: ['dirty'], label: lang.t('Open / in progress', 'housekeeping'), color: 'open' },
    done: [{ states: ['clean', 'cleanInspected'], label: lang.t('Done', 'housekeeping'), color: 'done' }],
  }
}

function partsOfCleaning(config: Texts): RoutineParts {
  const textOf = (workStatus: WorkStatus, routineType = 'housekeeping') =>
    config.translateWorkStatusToText({ workStatus, routineType })
  return {
    waiting: [],
    open: {
      states: ['dirty', 'waiting'],
      label: `${textOf('open')} / ${textOf('in_progress', 'general')}`,
      color: 'open',
    },
    done: [
      {
        states: ['clean'],
        label: textOf('inspection_pending'),
        color: config.inspects ? 'inspection_pending' : 'done',
      },
      { states: ['cleanInspected'], label: textOf('done'), color: 'done' },
    ],
  }
}

/** For inspectors, clean rooms still have to be inspected, so they are open. */
function partsOfInspection(config: Texts): RoutineParts {
  const textOf = (workStatus: WorkStatus, routineType = 'inspection') =>
    config.translateWorkStatusToText({ workStatus, routineType })
  return {
    waiting: [{ states: ['waiting'], label: textOf('waiting'), color: 'waiting' }],
    open: { states: ['dirty', 'clean'], label: `${textOf('open')} / ${textOf('in_progress')}`, color: 'open' },
    done: [{ states: ['cleanInspected'], label: textOf('done', 'housekeeping'), color: 'done' }],
  }
}

const sum = (counts: HousekeepingStatusCounts, states: RoomState[], guest?: 'vacant' | 'occupied') =>
  states.reduce((total, state) => total + countOf(counts, state, guest), 0)

/**
 * Returns the counts for a hotel without inspections, where a clean room is finished: inspected rooms count as clean,
 * too.
 */
function withoutInspection(counts: HousekeepingStatusCounts): HousekeepingStatusCounts {
  const merged = { ...counts }
  for (const guest of ['', 'occupied_', 'vacant_'] as const) {
    const [clean, inspected] = [`${guest}statusCount_clean`, `${guest}statusCount_cleanInspected`] as const
    merged[clean] = Number(counts[clean] ?? 0) + Number(counts[inspected] ?? 0)
    merged[inspected] = 0
  }
  return merged
}

/** Returns the segments of the status chart, one for each room state that occurs. */
export function segmentsOf(
  allCounts: HousekeepingStatusCounts,
  config: Texts,
  options: SegmentOptions = {},
): StatusChartSegment[] {
  const counts = config.inspects ? allCounts : withoutInspection(allCounts)
  const guests = [
    { guest: 'vacant', name: lang.t('Vacant', 'housekeeping') },
    { guest: 'occupied', name: lang.t('Occupied', 'housekeeping') },
  ] as const
  const segments = partsOf(config, options).flatMap(({ states, label, color, isClosed }): StatusChartSegment[] => {
    const segment = { label, states, color: config.colors[color] ?? '' }
    if (!options.splitOccupiedVacant || isClosed) return [{ ...segment, value: sum(counts, states) }]
    return guests.map(({ guest, name }) => ({
      ...segment,
      label: `${name} & ${label}`,
      value: sum(counts, states, guest),
      frontOfficeStatus: guest,
    }))
  })
  return segments.filter(({ value, label }) => value > 0 || label === options.chosen)
}

/**
 * Returns the segments in the order of the ring chart, clockwise from the top: finished rooms, then the others, and
 * closed rooms last.
 */
export function ringOrder(segments: StatusChartSegment[]): StatusChartSegment[] {
  const isClosed = ({ states }: StatusChartSegment) => states[0] === 'outOfOrder' || states[0] === 'outOfService'
  const closedSegments = segments.filter(isClosed)
  const otherSegments = segments.filter(segment => !isClosed(segment))
  return [...otherSegments.reverse(), ...closedSegments]
}
