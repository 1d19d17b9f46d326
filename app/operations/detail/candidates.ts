import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { WorkDetails } from '@api/works/records.ts'
import type { Flavour } from '@api/works/rooms.ts'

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
    type Recipients = { possibleRecipients: { ID: Id }[] }
    const { possibleRecipients } = await ajax(`ppm/workGroups/${ID}/possibleRecipients`).get<Recipients>()
    return possibleRecipients.map(one => ({ userID: one.ID }))
  }
  type Credits = Record<'creditsCapacity' | 'creditsAssigned', Record<string, number>>
  const asked = { quorlID, day, routineID }
  const { result } = await ajax('housekeeping/work/userCredits.json').post<{ result: Credits }>(asked)
  return Object.entries(result.creditsCapacity)
    .filter(([userID]) => !sameId(userID, owner))
    .map(([userID, capacity]) => ({ userID, capacity, assigned: result.creditsAssigned[userID] ?? 0 }))
}
