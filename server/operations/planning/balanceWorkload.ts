export interface AssignableWork {
  ID: number
  sectionID: number | null
  credits: number
  /** Whether an inspector has sent the work back. It is then assigned even if nobody has time. */
  isSentBack?: 0 | 1
}

export interface StaffMember {
  userID: number
  /** Maximum credits per day, minus those of works that can't be reassigned. */
  capacity: number
  /** IDs of the sections where the user works. Empty means all. */
  sections: number[]
  /** Current works that may be reassigned to make space for others. */
  works: AssignableWork[]
}

interface StaffLoad extends StaffMember {
  load: number
}

/**
 * Number of rounds. In each of them, users are filled up by another tenth of their capacity, so that their workload
 * stays even.
 */
const fillRounds = 10
/**
 * How many reassignments to try in order to make space for one more work. The fewer there are, the more rooms of a user
 * stay side by side.
 */
const chainLengths = [0, 1, 2, 3, 4, 5, 6]

export const creditsIn = (works: AssignableWork[]) => works.reduce((credits, work) => credits + work.credits, 0)
const withLoad = (staff: StaffMember[]): StaffLoad[] =>
  staff.map(member => ({ ...member, works: [...member.works], load: creditsIn(member.works) }))

function assign(work: AssignableWork, to: StaffLoad) {
  to.works.push(work)
  to.load += work.credits
}
function unassign(work: AssignableWork, from: StaffLoad) {
  from.works.splice(from.works.indexOf(work), 1)
  from.load -= work.credits
}

/**
 * Assigns a work to a user who has time for it in this part of the day. If there is none, up to `maxReassigned` other
 * works are reassigned to make space.
 */
function placeWork(
  work: AssignableWork,
  team: StaffLoad[],
  dayFraction: number,
  maxReassigned: number,
  tried = new Set<string>(),
): boolean {
  const candidates = team.filter(({ sections }) => !sections.length || sections.includes(work.sectionID ?? 0))
  const freeCredits = ({ capacity, load }: StaffLoad) => capacity * dayFraction - load
  const [freeMember] = candidates
    .filter(member => work.isSentBack || freeCredits(member) >= work.credits)
    .sort((a, b) => a.load * b.capacity - b.load * a.capacity)
  if (freeMember) assign(work, freeMember)
  if (freeMember || !maxReassigned) return Boolean(freeMember)
  return candidates.some(member =>
    member.works.slice().some(ownWork => {
      // Works of the same user, section and length are interchangeable, so try only one of them.
      const kind = [member.userID, ownWork.sectionID, ownWork.credits].join()
      const isAsLong = ownWork.sectionID === work.sectionID && ownWork.credits >= work.credits
      if (isAsLong || tried.has(kind) || freeCredits(member) + ownWork.credits < work.credits) return false
      tried.add(kind)
      unassign(ownWork, member)
      assign(work, member)
      if (placeWork(ownWork, team, dayFraction, maxReassigned - 1, tried)) return true
      unassign(work, member)
      assign(ownWork, member)
      return false
    }),
  )
}

/** Assigns as many of these works as the users have time for in this part of the day. */
function placeWorks(team: StaffLoad[], works: AssignableWork[], dayFraction: number, chainLengths: number[]) {
  const smallestUnplaced = new Map<number | null, number>()
  for (const work of works) {
    if (!work.isSentBack && work.credits >= (smallestUnplaced.get(work.sectionID) ?? Infinity)) continue
    if (!chainLengths.some(maxReassigned => placeWork(work, team, dayFraction, maxReassigned)))
      smallestUnplaced.set(work.sectionID, work.credits)
  }
}

type CreditsBySection = Map<number | null, number>

/**
 * If two users both work in the same two sections, they swap works until one of them has a section less. Each user's
 * total stays the same.
 */
function swapSections(first: CreditsBySection, second: CreditsBySection) {
  const shared = [...first.keys()].filter(section => second.has(section))
  const creditsOf = (bySection: CreditsBySection, section: number | null) => bySection.get(section) ?? 0
  for (const [at, sectionA] of shared.entries()) {
    for (const sectionB of shared.slice(at + 1)) {
      if (!creditsOf(first, sectionA) || !creditsOf(second, sectionB)) continue
      const credits = Math.min(creditsOf(first, sectionB), creditsOf(second, sectionA))
      first.set(sectionA, creditsOf(first, sectionA) + credits).set(sectionB, creditsOf(first, sectionB) - credits)
      second.set(sectionA, creditsOf(second, sectionA) - credits).set(sectionB, creditsOf(second, sectionB) + credits)
    }
  }
}

/**
 * Distributes works, which have to be sorted by location. As few as possible stay unassigned, all users get about the
 * same part of their capacity, and each has rooms side by side, in few sections. Returns the user IDs by work ID.
 */
export function balanceWorkload(works: AssignableWork[], staff: StaffMember[]): Map<number, number> {
  const unassignedIn = (team: StaffLoad[]) => {
    const assigned = new Set(team.flatMap(member => member.works))
    return works.filter(work => !assigned.has(work))
  }
  // First, a rough draft decides how many credits each user gets in each section.
  const draft = withLoad(
    staff.map(member => ({ ...member, capacity: member.capacity - creditsIn(member.works), works: [] })),
  )
  for (let step = 1; step <= fillRounds; step++) placeWorks(draft, unassignedIn(draft), step / fillRounds, [3])
  const draftCredits = draft.map(
    ({ works: sectionWorks }): CreditsBySection =>
      new Map([...Map.groupBy(sectionWorks, work => work.sectionID)].map(([ID, all]) => [ID, creditsIn(all)])),
  )
  for (const [at, one] of draftCredits.entries())
    for (const other of draftCredits.slice(at + 1)) swapSections(one, other)
  // Then the real distribution: in each section, every user gets a row of neighbouring rooms worth about as many
  // credits as in the draft.
  const team = withLoad(staff)
  const targetLoads = team.map(({ load }) => load)
  for (const [sectionID, row] of Map.groupBy(works, work => work.sectionID)) {
    const rooms = row.slice()
    for (const [at, member] of team.entries()) {
      const own = draftCredits[at]!.get(sectionID) ?? 0
      targetLoads[at]! += own
      const hasSpace = ({ credits }: AssignableWork) =>
        member.load + credits / 2 <= targetLoads[at]! && member.load + credits <= member.capacity
      while (own && rooms[0] && hasSpace(rooms[0])) assign(rooms.shift()!, member)
    }
  }
  placeWorks(team, unassignedIn(team), 1, chainLengths)
  return new Map(team.flatMap(({ userID, works: own }) => own.map(({ ID }): [number, number] => [ID, userID])))
}
