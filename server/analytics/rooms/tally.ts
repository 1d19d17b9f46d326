import { sums, type WorkSum } from './schema.ts'

export type WorkSums = Record<WorkSum, number>
export type Tally = ReturnType<typeof createTally>

const emptySums = Object.fromEntries(sums.map(name => [name, 0])) as WorkSums

/** Adds up the work of each user. The user ID 0 stands for the whole hotel, including unassigned work. */
export function createTally() {
  const total = { ...emptySums }
  const people = new Map([[0, total]])
  const labels = new Map<number, Map<number, number>>()

  /** Whatever counts for a user also counts for the hotel. */
  function add(userID: number | null, name: WorkSum, value = 1) {
    total[name] += value
    if (!userID) return
    const userSums = people.get(userID) ?? { ...emptySums }
    userSums[name] += value
    people.set(userID, userSums)
  }

  return {
    people,
    /** Credits by user and label. */
    labels,
    add,
    /** Counts a user only once, regardless of how much they did. */
    addPerson(userID: number, name: WorkSum) {
      const isCounted = Boolean(people.get(userID)?.[name])
      if (!isCounted) add(userID, name)
    },
    addLabel(userID: number, labelID: number, credits: number) {
      for (const ID of [0, userID]) {
        const creditsByLabel = labels.get(ID) ?? new Map<number, number>()
        creditsByLabel.set(labelID, (creditsByLabel.get(labelID) ?? 0) + credits)
        labels.set(ID, creditsByLabel)
      }
    },
  }
}
