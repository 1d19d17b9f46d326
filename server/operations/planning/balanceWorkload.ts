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
 * works are reassigned to make space. Returns false if that isn't possible either.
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
  const freeMembers = candidates.filter(member => work.isSentBack || freeCredits(member) >= work.credits)
  if (freeMembers.length) {
    assign(work, leastOccupied(freeMembers))
    return true
  }
  if (!maxReassigned) return false

  for (const member of candidates) {
    for (const memberWork of [...member.works]) {
      // Don't swap for a longer work in the same section: who has space for that had space for the new one, too.
      const isAsLong = memberWork.sectionID === work.sectionID && memberWork.credits >= work.credits
      if (isAsLong || freeCredits(member) + memberWork.credits < work.credits) continue
      // Works of the same user, section and length are interchangeable, so try only one of them.
      const kind = [member.userID, memberWork.sectionID, memberWork.credits].join()
      if (tried.has(kind)) continue
      tried.add(kind)

      unassign(memberWork, member)
      assign(work, member)
      if (placeWork(memberWork, team, dayFraction, maxReassigned - 1, tried)) return true
      // Nobody can take the other work, so undo the swap.
      unassign(work, member)
      assign(memberWork, member)
    }
  }
  return false
}

/** Returns the user who has the smallest part of their capacity in use. */
const leastOccupied = (members: StaffLoad[]): StaffLoad =>
  members.toSorted((a, b) => a.load * b.capacity - b.load * a.capacity)[0]!

/**
 * Assigns as many of these works as the users have time for in this part of the day. `chainLengths`: how many
 * reassignments to try for each.
 */
function placeWorks(team: StaffLoad[], works: AssignableWork[], dayFraction: number, chainLengths: number[]) {
  const smallestUnplaced = new Map<number | null, number>()
  for (const work of works) {
    // If there was no space for another work in this section, there is none for a longer one either.
    const isTooLong = work.credits >= (smallestUnplaced.get(work.sectionID) ?? Infinity)
    if (isTooLong && !work.isSentBack) continue
    const isPlaced = chainLengths.some(maxReassigned => placeWork(work, team, dayFraction, maxReassigned))
    if (!isPlaced) smallestUnplaced.set(work.sectionID, work.credits)
  }
}

type CreditsBySection = Map<number | null, number>

const creditsOf = (sections: CreditsBySection, sectionID: number | null) => sections.get(sectionID) ?? 0

/**
 * If two users both work in the same two sections, they swap works until one of them has a section less. Each user's
 * total stays the same.
 */
function swapSections(first: CreditsBySection, second: CreditsBySection) {
  const sharedSections = [...first.keys()].filter(sectionID => second.has(sectionID))
  for (const [index, sectionA] of sharedSections.entries()) {
    for (const sectionB of sharedSections.slice(index + 1)) {
      // An earlier swap may have emptied a section.
      if (!creditsOf(first, sectionA) || !creditsOf(second, sectionB)) continue
      const credits = Math.min(creditsOf(first, sectionB), creditsOf(second, sectionA))
      moveCredits(credits, sectionA, { from: second, to: first })
      moveCredits(credits, sectionB, { from: first, to: second })
    }
  }
}

function moveCredits(
  credits: number,
  sectionID: number | null,
  { from, to }: { from: CreditsBySection; to: CreditsBySection },
) {
  from.set(sectionID, creditsOf(from, sectionID) - credits)
  to.set(sectionID, creditsOf(to, sectionID) + credits)
}

/**
 * Distributes works, which have to be sorted by location. As few as possible stay unassigned, all users get about the
 * same part of their capacity, and each has rooms side by side, in few sections. Returns the user IDs by work ID.
 */
export function balanceWorkload(works: AssignableWork[], staff: StaffMember[]): Map<number, number> {
  // A rough draft decides how many credits each user gets in each section. Then the rooms are assigned again, so that
  // they are side by side.
  const draft = draftCredits(works, staff)
  const team = withLoad(staff)
  assignNeighbours(works, team, draft)
  placeWorks(team, findUnassigned(works, team), 1, chainLengths)

  const assignees = new Map<number, number>()
  for (const member of team) {
    for (const work of member.works) assignees.set(work.ID, member.userID)
  }
  return assignees
}

/** Returns how many credits each user should get in each section, in the order of `staff`. */
function draftCredits(works: AssignableWork[], staff: StaffMember[]): CreditsBySection[] {
  const freeStaff = staff.map(member => ({
    ...member,
    capacity: member.capacity - creditsIn(member.works),
    works: [],
  }))
  const draft = withLoad(freeStaff)
  for (let round = 1; round <= fillRounds; round++) {
    placeWorks(draft, findUnassigned(works, draft), round / fillRounds, [3])
  }

  const draftedCredits = draft.map(member => {
    const sections = Map.groupBy(member.works, work => work.sectionID)
    return new Map([...sections].map(([sectionID, sectionWorks]) => [sectionID, creditsIn(sectionWorks)]))
  })
  for (const [index, first] of draftedCredits.entries()) {
    for (const second of draftedCredits.slice(index + 1)) swapSections(first, second)
  }
  return draftedCredits
}

function findUnassigned(works: AssignableWork[], team: StaffLoad[]): AssignableWork[] {
  const assignedWorks = new Set(team.flatMap(member => member.works))
  return works.filter(work => !assignedWorks.has(work))
}

/**
 * In each section, assigns a row of neighbouring rooms to every user, worth about as many credits as in the draft. Some
 * works may stay unassigned.
 */
function assignNeighbours(works: AssignableWork[], team: StaffLoad[], draft: CreditsBySection[]) {
  const targetLoads = team.map(({ load }) => load)
  for (const [sectionID, sectionWorks] of Map.groupBy(works, work => work.sectionID)) {
    const remainingWorks = [...sectionWorks]
    for (const [index, member] of team.entries()) {
      const draftedCredits = draft[index]!.get(sectionID) ?? 0
      if (!draftedCredits) continue
      targetLoads[index]! += draftedCredits
      while (remainingWorks.length) {
        const work = remainingWorks[0]!
        // The last room may exceed the target by half of its credits.
        const isWithinTarget = member.load + work.credits / 2 <= targetLoads[index]!
        const isWithinCapacity = member.load + work.credits <= member.capacity
        if (!isWithinTarget || !isWithinCapacity) break
        assign(work, member)
        remainingWorks.shift()
      }
    }
  }
}
