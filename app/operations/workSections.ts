import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { hasValue, type Id } from '@api/common.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { House } from './qvFinishSetup.ts'

/** Under which heading a work stands. */
export interface WorkSection {
  quorlID: Id
  /** What is done there, and whose it is: they are told apart by their looks. */
  text: string
  whose: string
  isOwn: boolean
  /** By this, sections with the same owner are sorted. */
  rank: string
}

/** What else there is comes after cleaning and inspection, such as a service in the evening. */
const dayOrder = ['housekeeping', 'inspection', '']

export function sectionOfRoom(work: WorkGroup, house: House | undefined): WorkSection {
  const { quorlID, userID, routineType, routineID } = work
  const isOwn = Boolean(Number(userID))
  const names: Record<string, string> = {
    housekeeping: lang.t('Housekeeping', 'housekeeping'),
    inspection: lang.t('Inspection', 'housekeeping'),
  }
  const name = house?.getRoutineByID(routineID)?.name
  return {
    quorlID,
    text: names[routineType] ?? (name ? lang.t(name, 'housekeeping') : routineType),
    whose: isOwn ? lang.t('(mine)', 'housekeeping') : lang.t('(all)', 'housekeeping'),
    isOwn,
    rank: `${dayOrder.indexOf(dayOrder.includes(routineType) ? routineType : '')} ${routineType}`,
  }
}

/** Maintenance stands by what is done. Where people take it themselves, it stands by whether they have. */
export function sectionOfMaintenance({ quorlID, userID, tasks }: WorkGroup, house: House | undefined): WorkSection {
  const isOwn = sameId(userID, user.get()?.ID)
  if (hasValue(house?.basicSettings.preAssignment)) {
    const text = isOwn ? lang.t('Accepted tasks', 'housekeeping') : lang.t('Open tasks', 'housekeeping')
    return { quorlID, text, whose: '', isOwn, rank: '' }
  }
  const name = tasks?.[0]?.name ?? ''
  const whose = isOwn ? lang.t('Mine', 'housekeeping') : lang.t('All', 'housekeeping')
  return { quorlID, text: name, whose: `(${whose})`, isOwn, rank: name }
}

const nameOf = ({ quorlID, text, whose }: WorkSection) => JSON.stringify([quorlID, text, whose])

/** Puts works under their headings: the chosen quorl first, in each one's own works before those that nobody has. */
export function intoWorkSections(works: WorkGroup[], sectionOf: (work: WorkGroup) => WorkSection, quorlIDs: Id[]) {
  const sections = new Map<string, WorkSection>()
  const names = new Map<WorkGroup, string>()
  for (const work of works) {
    const section = sectionOf(work)
    const name = nameOf(section)
    sections.set(name, sections.get(name) ?? section)
    names.set(work, name)
  }
  const place = ({ quorlID }: WorkSection) => quorlIDs.findIndex(ID => sameId(ID, quorlID))
  const order = [...sections.entries()]
    .sort(
      ([, a], [, b]) =>
        place(a) - place(b) || Number(b.isOwn) - Number(a.isOwn) || (a.rank < b.rank ? -1 : a.rank > b.rank ? 1 : 0),
    )
    .map(([name]) => name)
  const rank = new Map(order.map((name, at) => [name, at]))
  return {
    /** In the order in which they show. */
    works: works.toSorted((a, b) => rank.get(names.get(a)!)! - rank.get(names.get(b)!)!),
    nameOf: (work: WorkGroup) => names.get(work) ?? '',
    sectionOf: (name: string) => sections.get(name),
  }
}
