import type { Day } from '../../../api/days.ts'
import type { HousekeepingLabel } from '../../../api/works/labels.ts'
import type { Condition, WorkFlag } from '../../../api/works/records.ts'
import { comesByItself, intervalOn, isLongEmpty, type LabelRule, type RoomDay } from './labelRules.ts'

export interface PlannedStay {
  arrival: Day
  departure: Day
  eta: number | null
  etd: number | null
  pmsLabelIDs: number[]
}

export interface PlannedRoom {
  ID: number
  roomType: 'room' | 'commonArea'
  /** Nobody has cleaned it since it was used last. */
  isDirty: boolean
  lastUse?: Day
  stays: PlannedStay[]
}

export interface Rule {
  settingID: number
  condition: Condition
  priority: number | null
  credits: number
  checklistID: number | null
}

export interface PlannedLabel extends LabelRule {
  priority: number | null
  defaultCredits: number
  checklistID: number | null
  activeRoutines: HousekeepingLabel['activeRoutines']
  /** None for all. */
  roomTypes: number[] | null
}

export interface WantedLabel {
  labelID: number
  checklistID: number | null
  credits: number
}

export interface WantedEntry {
  condition: Condition
  settingID: number
  checklistID: number | null
  labels: WantedLabel[]
}

export interface WantedWork {
  conditions: Condition[]
  flags: WorkFlag[]
  priority: number | null
  credits: number
  eta: number | null
  etd: number | null
  entries: WantedEntry[]
}

const smallest = (numbers: (number | null)[]) => {
  const given = numbers.filter(one => one !== null)
  return given.length ? Math.min(...given) : null
}

/** What is the case in a room on a day: who stays, leaves and comes. */
function casesOf({ roomType, stays, isDirty }: PlannedRoom, day: Day) {
  const staying = stays.find(({ arrival, departure }) => arrival < day && departure > day)
  const leaving = stays.find(({ departure }) => departure === day)
  const coming = stays.find(({ arrival, departure }) => arrival === day && departure > day)
  const conditions: Condition[] =
    roomType === 'commonArea'
      ? ['commonArea']
      : [
          ...(staying ? (['stay'] as const) : []),
          // What was left undone after a guest is still to be done.
          ...(leaving || (isDirty && !staying) ? (['checkout'] as const) : []),
          ...(coming ? (['checkin'] as const) : []),
        ]
  return { staying, leaving, coming, conditions }
}

/** What one routine has to do in a room on a day; nothing where it has nothing to do. */
export function wantedWork(
  room: PlannedRoom,
  day: Day,
  { routineID, roomTypeID }: { routineID: number; roomTypeID: number },
  rules: Rule[],
  labels: PlannedLabel[],
): WantedWork | undefined {
  const { staying, leaving, coming, conditions } = casesOf(room, day)
  const about: RoomDay = {
    day,
    eta: coming?.eta ?? undefined,
    etd: leaving?.etd ?? undefined,
    since: staying?.arrival,
    lastUse: room.lastUse,
    pmsLabelIDs: (staying ?? coming)?.pmsLabelIDs ?? [],
  }
  const here = labels.filter(label => !label.roomTypes || label.roomTypes.includes(roomTypeID))
  const settingOf = (label: PlannedLabel, condition: Condition) => label.activeRoutines[routineID]?.[condition]
  const wanted = (label: PlannedLabel, condition: Condition): WantedLabel => {
    const setting = settingOf(label, condition)
    return {
      labelID: label.ID,
      checklistID: Number(setting?.checklistID ?? 0) || label.checklistID,
      credits: setting?.credits ?? label.defaultCredits,
    }
  }

  const refresh =
    !conditions.length && here.find(label => label.role === 'refresh' && isLongEmpty(label.options, about))
  const cases: Condition[] = refresh ? ['checkin'] : conditions
  const used: PlannedLabel[] = []
  const entries = rules
    .filter(({ condition }) => cases.includes(condition))
    .flatMap((rule): (WantedEntry & { rule: Rule })[] => {
      const { condition, settingID } = rule
      const own = here.filter(label => settingOf(label, condition) && comesByItself(label, about, condition))
      const interval =
        condition === 'stay' ? here.find(one => one.role === 'interval' && settingOf(one, condition)) : undefined
      const turn = interval && intervalOn(interval, about)
      const isSkipped = turn?.isCleaned === false
      // Some labels bring somebody into the room all the same.
      const allowed = (interval?.options.allowedLabels ?? []).map(Number)
      const kept = isSkipped ? own.filter(({ ID }) => allowed.includes(ID)) : own
      const added = turn?.isCleaned
        ? here.filter(
            ({ ID }) =>
              interval!.options.cleaningDayLabels?.map(Number).includes(ID) && !own.some(one => one.ID === ID),
          )
        : isSkipped && turn?.keepsChecklist
          ? [interval!]
          : []
      if (isSkipped && !kept.length && !added.length) return []
      const all = [...kept, ...added]
      used.push(...all)
      const checklistID = isSkipped || refresh ? null : rule.checklistID
      return [
        {
          condition,
          settingID,
          checklistID,
          labels: all.map(label => wanted(label, condition)),
          rule: isSkipped || refresh ? { ...rule, credits: 0 } : rule,
        },
      ]
    })

  // A room that is ready needs nobody just because a guest comes.
  const hasWork = entries.some(
    ({ condition, checklistID, labels: own, rule }) =>
      condition !== 'checkin' || checklistID || rule.credits || own.length,
  )
  if (!hasWork) return undefined
  const sum = (numbers: number[]) => numbers.reduce((all, one) => all + one, 0)
  return {
    conditions: entries.map(({ condition }) => condition),
    flags: [
      ...(refresh ? (['isRefresh'] as const) : []),
      ...(coming ? (['hasArrival'] as const) : []),
      ...(leaving ? (['hasDeparture'] as const) : []),
    ],
    priority: smallest([...entries.map(({ rule }) => rule.priority), ...used.map(({ priority }) => priority)]),
    credits: sum(entries.map(({ rule, labels: own }) => rule.credits + sum(own.map(({ credits }) => credits)))),
    eta: about.eta ?? null,
    etd: about.etd ?? null,
    entries: entries.map(({ rule: _, ...entry }) => entry),
  }
}
