export interface ToAllot {
  ID: number
  sectionID: number | null
  credits: number
  /** An inspector doesn't wait until somebody has time. */
  isSentBack?: 0 | 1
}

export interface Helper {
  userID: number
  /** Credits a day, without what she keeps in any case. */
  capacity: number
  /** Where she works; everywhere when empty. */
  sections: number[]
  /** What she has by now, and may pass on where that makes room for more. */
  works: ToAllot[]
}

interface Share extends Helper {
  load: number
}

/** So evenly people are laden: nobody gets a tenth more of her day before the others have as much. */
const steps = 10
/** So many people at most pass something on to make room for one more. The fewer, the more rooms stay side by side. */
const chains = [0, 1, 2, 3, 4, 5, 6]

export const creditsIn = (works: ToAllot[]) => works.reduce((credits, work) => credits + work.credits, 0)
const begin = (helpers: Helper[]): Share[] =>
  helpers.map(one => ({ ...one, works: [...one.works], load: creditsIn(one.works) }))

function give(work: ToAllot, to: Share) {
  to.works.push(work)
  to.load += work.credits
}
function take(work: ToAllot, from: Share) {
  from.works.splice(from.works.indexOf(work), 1)
  from.load -= work.credits
}

/** Finds somebody who has time for a work within this part of her day, or who has it once she passes on another one. */
function place(work: ToAllot, team: Share[], part: number, chain: number, passed = new Set<string>()): boolean {
  const here = team.filter(({ sections }) => !sections.length || sections.includes(work.sectionID ?? 0))
  const timeOf = ({ capacity, load }: Share) => capacity * part - load
  const [idle] = here
    .filter(one => work.isSentBack || timeOf(one) >= work.credits)
    .sort((one, other) => one.load * other.capacity - other.load * one.capacity)
  if (idle) give(work, idle)
  if (idle || !chain) return Boolean(idle)
  return here.some(one =>
    one.works.slice().some(own => {
      // One is like another of the same length beside it.
      const kind = [one.userID, own.sectionID, own.credits].join()
      const isAsLong = own.sectionID === work.sectionID && own.credits >= work.credits
      if (isAsLong || passed.has(kind) || timeOf(one) + own.credits < work.credits) return false
      passed.add(kind)
      take(own, one)
      give(work, one)
      if (place(own, team, part, chain - 1, passed)) return true
      take(work, one)
      give(own, one)
      return false
    }),
  )
}

/** Gives people as many of these works as there is time for in this part of their day. */
function fill(team: Share[], works: ToAllot[], part: number, chains: number[]) {
  const tooMuch = new Map<number | null, number>()
  for (const work of works) {
    if (!work.isSentBack && work.credits >= (tooMuch.get(work.sectionID) ?? Infinity)) continue
    if (!chains.some(chain => place(work, team, part, chain))) tooMuch.set(work.sectionID, work.credits)
  }
}

type CreditsBySection = Map<number | null, number>

/** Two who share two floors trade until one of them goes to one floor less, with as much to do as before. */
function trade(one: CreditsBySection, other: CreditsBySection) {
  const shared = [...one.keys()].filter(section => other.has(section))
  const creditsOf = (hers: CreditsBySection, section: number | null) => hers.get(section) ?? 0
  for (const [at, here] of shared.entries()) {
    for (const there of shared.slice(at + 1)) {
      if (!creditsOf(one, here) || !creditsOf(other, there)) continue
      const credits = Math.min(creditsOf(one, there), creditsOf(other, here))
      one.set(here, creditsOf(one, here) + credits).set(there, creditsOf(one, there) - credits)
      other.set(here, creditsOf(other, here) - credits).set(there, creditsOf(other, there) + credits)
    }
  }
}

/**
 * Gives works to people, as they are in a row: as few as possible stay behind, everybody gets about as much of what she can
 * do, and rooms next to each other, on few floors. Tells who has what from now on.
 */
export function allot(works: ToAllot[], helpers: Helper[]): Map<number, number> {
  const freeIn = (team: Share[]) => {
    const given = new Set(team.flatMap(one => one.works))
    return works.filter(work => !given.has(work))
  }
  // How much everybody does in each section, by a draft that needn't be perfect,
  const draft = begin(helpers.map(one => ({ ...one, capacity: one.capacity - creditsIn(one.works), works: [] })))
  for (let step = 1; step <= steps; step++) fill(draft, freeIn(draft), step / steps, [3])
  const drafted = draft.map(
    ({ works: own }): CreditsBySection =>
      new Map([...Map.groupBy(own, one => one.sectionID)].map(([ID, all]) => [ID, creditsIn(all)])),
  )
  for (const [at, one] of drafted.entries()) for (const other of drafted.slice(at + 1)) trade(one, other)
  // tells where her row ends and the next one's begins.
  const team = begin(helpers)
  const goals = team.map(({ load }) => load)
  for (const [sectionID, row] of Map.groupBy(works, work => work.sectionID)) {
    const rooms = row.slice()
    for (const [at, one] of team.entries()) {
      const own = drafted[at]!.get(sectionID) ?? 0
      goals[at]! += own
      const fits = ({ credits }: ToAllot) => one.load + credits / 2 <= goals[at]! && one.load + credits <= one.capacity
      while (own && rooms[0] && fits(rooms[0])) give(rooms.shift()!, one)
    }
  }
  fill(team, freeIn(team), 1, chains)
  return new Map(team.flatMap(({ userID, works: own }) => own.map(({ ID }): [number, number] => [ID, userID])))
}
