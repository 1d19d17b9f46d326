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

export function sectionOfRoom(work: WorkGroup, config: OperationsConfig | undefined): WorkSection {
  const { quorlID, userID, routineType, routineID } = work
  const isOwn = Boolean(Number(userID))
  const names: Record<string, string> = {
    housekeeping: lang.t('Housekeeping', 'housekeeping'),
    inspection: lang.t('Inspection', 'housekeeping'),
  }
  const name = config?.getRoutineByID(routineID)?.name
  return {
    quorlID,
    text: names[routineType] ?? (name ? lang.t(name, 'housekeeping') : routineType),
    whose: isOwn ? lang.t('(mine)', 'housekeeping') : lang.t('(all)', 'housekeeping'),
    isOwn,
    rank: `${routineOrder.indexOf(routineOrder.includes(routineType) ? routineType : '')} ${routineType}`,
  }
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

const nameOf = ({ quorlID, text, whose }: WorkSection) => JSON.stringify([quorlID, text, whose])

/**
 * Sorts work items into sections: the selected hotel first, and in each hotel the user's own work before unassigned
 * work.
 */
export function groupIntoSections(works: WorkGroup[], sectionOf: (work: WorkGroup) => WorkSection, quorlIDs: Id[]) {
  const sections = new Map<string, WorkSection>()
  const names = new Map<WorkGroup, string>()
  for (const work of works) {
    const section = sectionOf(work)
    const name = nameOf(section)
    sections.set(name, sections.get(name) ?? section)
    names.set(work, name)
  }
  const quorlIndex = ({ quorlID }: WorkSection) => quorlIDs.findIndex(ID => sameId(ID, quorlID))
  const order = [...sections.entries()]
    .sort(
      ([, a], [, b]) =>
        quorlIndex(a) - quorlIndex(b) ||
        Number(b.isOwn) - Number(a.isOwn) ||
        (a.rank < b.rank ? -1 : a.rank > b.rank ? 1 : 0),
    )
    .map(([name]) => name)
  const rank = new Map(order.map((name, at) => [name, at]))
  return {
    /** The work items, sorted by section. */
    works: works.toSorted((a, b) => rank.get(names.get(a)!)! - rank.get(names.get(b)!)!),
    nameOf: (work: WorkGroup) => names.get(work) ?? '',
    sectionOf: (name: string) => sections.get(name),
  }
}
