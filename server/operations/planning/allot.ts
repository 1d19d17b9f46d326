export interface Helper {
  userID: number
  /** Credits a day. */
  capacity: number
  /** Where she works; everywhere when empty. */
  sections: number[]
}

export interface ToAllot {
  ID: number
  sectionID: number | null
  credits: number
}

/**
 * Gives works to people, as they are in a row: who works in a section gets rooms next to each other, and about as much as
 * the others there. What nobody has room for stays free.
 */
export function allot(works: ToAllot[], helpers: Helper[]): Map<number, number> {
  const given = new Map<number, number>()
  const loads = new Map(helpers.map(({ userID }) => [userID, 0]))
  const left = ({ userID, capacity }: Helper) => capacity - loads.get(userID)!
  for (const [sectionID, rooms] of Map.groupBy(works, work => work.sectionID)) {
    const team = helpers.filter(({ sections }) => !sections.length || sections.includes(sectionID ?? 0))
    let open = rooms.reduce((sum, { credits }) => sum + credits, 0)
    team.forEach((helper, at) => {
      const share = Math.min(left(helper), Math.ceil(open / (team.length - at)))
      let taken = 0
      for (const { ID, credits } of rooms) {
        if (given.has(ID)) continue
        if (taken + credits / 2 > share || credits > left(helper)) break
        given.set(ID, helper.userID)
        loads.set(helper.userID, loads.get(helper.userID)! + credits)
        taken += credits
      }
      open -= taken
    })
  }
  return given
}
