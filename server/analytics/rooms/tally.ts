import { sums, type WorkSum } from './schema.ts'

export type WorkSums = Record<WorkSum, number>

const emptySums = Object.fromEntries(sums.map(name => [name, 0])) as WorkSums

/** Adds up the work of each user. The user ID 0 stands for the whole hotel, including unassigned work. */
export function createTally() {
  const total = { ...emptySums }
  const people = new Map([[0, total]])
  const labels = new Map<number, Map<number, number>>()

  function add(userID: number | null, what: WorkSum, value = 1) {
    total[what] += value
    if (!userID) return
    let userSums = people.get(userID)
    if (!userSums) people.set(userID, (userSums = { ...emptySums }))
    userSums[what] += value
  }

  return {
    people,
    /** Credits by user and label. */
    labels,
    add,
    /** Counts a user only once, regardless of how much they did. */
    addPerson(userID: number, what: WorkSum) {
      if (!people.get(userID)?.[what]) add(userID, what)
    },
    addLabel(userID: number, labelID: number, credits: number) {
      for (const ID of [0, userID]) {
        if (!labels.has(ID)) labels.set(ID, new Map())
        const labelCredits = labels.get(ID)!
        labelCredits.set(labelID, (labelCredits.get(labelID) ?? 0) + credits)
      }
    },
  }
}
