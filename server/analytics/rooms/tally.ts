import { sums, type WorkSum } from './schema.ts'

export type WorkSums = Record<WorkSum, number>

const nothing = Object.fromEntries(sums.map(name => [name, 0])) as WorkSums

/** Adds up what people did. Under 0 stands what all of the hotel did, and nobody's works, too. */
export function createTally() {
  const total = { ...nothing }
  const people = new Map([[0, total]])
  const labels = new Map<number, Map<number, number>>()

  function add(userID: number | null, what: WorkSum, value = 1) {
    total[what] += value
    if (!userID) return
    let own = people.get(userID)
    if (!own) people.set(userID, (own = { ...nothing }))
    own[what] += value
  }

  return {
    people,
    /** Credits by person and label. */
    labels,
    add,
    /** She counts once, whatever she did. */
    addPerson(userID: number, what: WorkSum) {
      if (!people.get(userID)?.[what]) add(userID, what)
    },
    addLabel(userID: number, labelID: number, credits: number) {
      for (const ID of [0, userID]) {
        if (!labels.has(ID)) labels.set(ID, new Map())
        const own = labels.get(ID)!
        own.set(labelID, (own.get(labelID) ?? 0) + credits)
      }
    },
  }
}
