import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { hasValue, type Id } from '@api/common.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { OperationsConfig } from './qvFinishSetup.ts'

/** A group of work items with a heading. */
export interface WorkSection {
  quorlID: Id
  /** The two parts of the heading, which are styled differently: the kind of work, and whose work it is. */
  text: string
  whose: string
  isOwn: boolean
  /** Sort key among sections with the same `isOwn`. */
  rank: string
}

/** Other work, such as evening service, comes after cleaning and inspection. */
const routineOrder = ['housekeeping', 'inspection', '']

/** Returns the section of a room's work, such as "Housekeeping (mine)". */
export function sectionOfRoom(work: WorkGroup, config: OperationsConfig | undefined): WorkSection {
  const { quorlID, userID, routineType } = work
  // The list contains only the user's own work and unassigned work.
  const isOwn = Boolean(Number(userID))
  const orderedType = routineOrder.includes(routineType) ? routineType : ''
  return {
    quorlID,
    text: routineText(work, config),
    whose: isOwn ? lang.t('(mine)', 'housekeeping') : lang.t('(all)', 'housekeeping'),
    isOwn,
    rank: `${routineOrder.indexOf(orderedType)} ${routineType}`,
  }
}

function routineText({ routineType, routineID }: WorkGroup, config: OperationsConfig | undefined): string {
  if (routineType === 'housekeeping') return lang.t('Housekeeping', 'housekeeping')
  if (routineType === 'inspection') return lang.t('Inspection', 'housekeeping')
  return config?.getRoutineByID(routineID)?.name || routineType
}

/**
 * Returns the section of a maintenance. If the hotel uses `preAssignment`, it depends on whether the user has accepted
 * the work, otherwise on the task.
 */
export function sectionOfMaintenance(
  { quorlID, userID, tasks }: WorkGroup,
  config: OperationsConfig | undefined,
): WorkSection {
  const isOwn = sameId(userID, user.get()?.ID)
  if (hasValue(config?.basicSettings.preAssignment)) {
    const text = isOwn ? lang.t('Accepted tasks', 'housekeeping') : lang.t('Open tasks', 'housekeeping')
    return { quorlID, text, whose: '', isOwn, rank: '' }
  }
  const name = tasks?.[0]?.name ?? ''
  const whose = isOwn ? lang.t('Mine', 'housekeeping') : lang.t('All', 'housekeeping')
  return { quorlID, text: name, whose: `(${whose})`, isOwn, rank: name }
}

/** Identifies a section. */
const keyOf = ({ quorlID, text, whose }: WorkSection) => JSON.stringify([quorlID, text, whose])

/**
 * Sorts work items into sections: the selected hotel first, and in each hotel the user's own work before unassigned
 * work.
 */
export function groupIntoSections(works: WorkGroup[], sectionOf: (work: WorkGroup) => WorkSection, quorlIDs: Id[]) {
  const groups = new Map<string, { section: WorkSection; works: WorkGroup[] }>()
  const sectionKeys = new Map<WorkGroup, string>()
  for (const work of works) {
    const section = sectionOf(work)
    const key = keyOf(section)
    const group = groups.get(key) ?? { section, works: [] }
    groups.set(key, group)
    group.works.push(work)
    sectionKeys.set(work, key)
  }

  const quorlIndex = ({ quorlID }: WorkSection) => quorlIDs.findIndex(ID => sameId(ID, quorlID))
  function compareSections(a: WorkSection, b: WorkSection): number {
    const quorlDifference = quorlIndex(a) - quorlIndex(b)
    if (quorlDifference) return quorlDifference
    if (a.isOwn !== b.isOwn) return a.isOwn ? -1 : 1
    if (a.rank === b.rank) return 0
    return a.rank < b.rank ? -1 : 1
  }
  const sortedGroups = [...groups.values()].sort((a, b) => compareSections(a.section, b.section))
  return {
    /** The work items, sorted by section. */
    works: sortedGroups.flatMap(group => group.works),
    /** Returns the key of the section that contains the work. */
    nameOf: (work: WorkGroup) => sectionKeys.get(work) ?? '',
    sectionOf: (key: string) => groups.get(key)?.section,
  }
}
