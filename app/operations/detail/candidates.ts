import { accepted } from '@/core/accepted.ts'
import { ajax } from '@/core/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { Answer, Id } from '@api/common.ts'
import type { Flavour, WorkDetails } from '@api/works/records.ts'

export interface ReassignCandidate {
  userID: Id
  /** How many credits she takes a day, and how many she has been given, where that is counted. */
  capacity?: number
  assigned?: number
}

/** Who else could do a work. */
export async function findCandidates(
  { ID, quorlID, day, routineID, userID: owner }: WorkDetails,
  flavour: Flavour,
  isPreAssigned: boolean,
): Promise<ReassignCandidate[]> {
  if (flavour === 'ppm' && isPreAssigned) {
    const { possibleRecipients } = await accepted(
      ajax(`ppm/workGroups/${ID}/possibleRecipients`).get<Answer & { possibleRecipients: { ID: Id }[] }>(),
    )
    return possibleRecipients.map(one => ({ userID: one.ID }))
  }
  type Credits = Record<string, number>
  const { result } = await accepted(
    ajax('housekeeping/work/userCredits.json').post<
      Answer & { result: { creditsCapacity: Credits; creditsAssigned: Credits } }
    >({ quorlID, day, routineID }),
  )
  return Object.entries(result.creditsCapacity)
    .filter(([userID]) => !sameId(userID, owner))
    .map(([userID, capacity]) => ({ userID, capacity, assigned: result.creditsAssigned[userID] ?? 0 }))
}
