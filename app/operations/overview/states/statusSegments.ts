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
  const textOf = (workStatus: WorkStatus, type = 'housekeeping') =>
    config.translateWorkStatusToText({ workStatus, routineType: type })
  const isCleaning = routineType === 'housekeeping'
  const isInspection = routineType === 'inspection'
  const others = 'general'

  const dirty = isCleaning
    ? `${textOf('open')} / ${textOf('in_progress', others)}`
    : isInspection
      ? `${textOf('open', routineType)} / ${textOf('in_progress', routineType)}`
      : lang.t('Open / in progress', 'housekeeping')
  const done: Part[] = isCleaning
    ? [
        {
          states: ['clean'],
          label: textOf('inspection_pending'),
          color: config.inspects ? 'inspection_pending' : 'done',
        },
        { states: ['cleanInspected'], label: textOf('done'), color: 'done' },
      ]
    : [
        {
          states: ['clean', 'cleanInspected'],
          label: isInspection ? textOf('done') : lang.t('Done', 'housekeeping'),
          color: 'done',
        },
      ]
  // For inspectors, clean rooms still have to be inspected, so only inspected rooms are done.
  if (isInspection) done[0]!.states = ['cleanInspected']
  return [
    { states: ['unassigned'], label: textOf('unassigned'), color: 'unassigned' },
    ...(isCleaning
      ? []
      : [
          {
            states: ['waiting' as const],
            label: isInspection ? textOf('waiting', routineType) : lang.t('Waiting', 'housekeeping'),
            color: 'waiting',
          },
        ]),
    {
      states: [
        'dirty',
        ...(isCleaning ? ['waiting' as const] : []),
        ...(isInspection ? ['clean' as const] : []),
        ...(splitDirtyPickup ? [] : ['pickup' as const]),
      ],
      label: dirty,
      color: 'open',
    },
    ...(splitDirtyPickup ? [{ states: ['pickup' as const], label: textOf('rework'), color: 'rework' }] : []),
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
  return partsOf(config, options)
    .flatMap(({ states, label, color, isClosed }): StatusChartSegment[] => {
      const segment = { label, states, color: config.colors[color] ?? '' }
      if (!options.splitOccupiedVacant || isClosed) return [{ ...segment, value: sum(counts, states) }]
      return guests.map(({ guest, name }) => ({
        ...segment,
        label: `${name} & ${label}`,
        value: sum(counts, states, guest),
        frontOfficeStatus: guest,
      }))
    })
    .filter(({ value, label }) => value > 0 || label === options.chosen)
}

/**
 * Returns the segments in the order of the ring chart, clockwise from the top: finished rooms, then the others, and
 * closed rooms last.
 */
export const ringOrder = (segments: StatusChartSegment[]) => {
  const isClosed = ({ states }: StatusChartSegment) => states[0] === 'outOfOrder' || states[0] === 'outOfService'
  return [...segments.filter(one => !isClosed(one)).reverse(), ...segments.filter(isClosed)]
}

/** Returns a summary: finished rooms, those awaiting inspection, and the rest, each with its percentage. */
export function summaryBar(
  allCounts: HousekeepingStatusCounts,
  config: Texts,
  { routineType = 'housekeeping' }: SegmentOptions = {},
) {
  const counts = config.inspects ? allCounts : withoutInspection(allCounts)
  const isCleaning = routineType === 'housekeeping'
  const isInspection = routineType === 'inspection'
  const textOf = (workStatus: WorkStatus, type = routineType) =>
    config.translateWorkStatusToText({ workStatus, routineType: type })
  const open = { label: textOf('open', isInspection ? 'general' : routineType), color: 'open' }
  const parts: Part[] = [
    { states: ['outOfOrder', 'outOfService'], label: '', color: 'out_of_order' },
    {
      states: isCleaning ? ['cleanInspected'] : ['cleanInspected', 'clean'],
      label: textOf('done', isInspection ? 'housekeeping' : routineType),
      color: 'done',
    },
    ...(isCleaning
      ? [
          {
            states: ['clean' as const],
            label: textOf('inspection_pending'),
            color: config.inspects ? 'inspection_pending' : 'done',
          },
        ]
      : []),
    { ...open, states: ['dirty', 'pickup', 'failed', 'unassigned', ...(isInspection ? [] : ['waiting' as const])] },
    ...(isInspection ? [{ states: ['waiting' as const], label: textOf('waiting'), color: 'waiting' }] : []),
  ]
  const total = Number(counts.overallCount) || 1
  return parts
    .filter(({ states }) => config.inspects || !isCleaning || states[0] !== 'cleanInspected')
    .map(({ states, label, color }) => {
      const value = sum(counts, states)
      return { label, value, color: config.colors[color] ?? '', percent: (value / total) * 100 }
    })
}
