import { people } from '@/core/house/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/choose.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { hasValue, type Answer, type Id } from '@api/common.ts'
import type { WorkGroup } from '@api/works/records.ts'
import type { Flavour } from '@api/works/rooms.ts'
import type { House } from '../qvFinishSetup.ts'

interface Candidate {
  userID: Id
  /** Credits; missing where nobody counts them. */
  capacity?: number
  assigned?: number
}

interface Credits {
  creditsCapacity: Record<string, number>
  creditsAssigned: Record<string, number>
}

/** Who can do it, those with the most room first. */
async function candidatesFor(work: WorkGroup, flavour: Flavour, house: House): Promise<Candidate[]> {
  if (flavour === 'ppm' && hasValue(house.basicSettings.preAssignment)) {
    type Recipients = { possibleRecipients: { ID: Id }[] }
    const { possibleRecipients } = await ajax(`ppm/workGroups/${work.ID}/possibleRecipients`).get<Recipients>()
    return possibleRecipients.map(({ ID }) => ({ userID: ID }))
  }
  const { quorlID, date: day, routineID } = work
  const asked = { quorlID, day, routineID }
  const { result } = await ajax('housekeeping/work/userCredits.json').post<{ result: Credits }>(asked)
  return Object.entries(result.creditsCapacity)
    .map(([userID, capacity]) => ({ userID, capacity, assigned: result.creditsAssigned[userID] ?? 0 }))
    .sort((a, b) => b.capacity - b.assigned - (a.capacity - a.assigned))
}

/** Hands a work to somebody. Gives whether somebody has it now. */
export async function passOnWork(work: WorkGroup, name: string, flavour: Flavour, house: House): Promise<boolean> {
  const candidates = (await candidatesFor(work, flavour, house)).filter(({ userID }) => !sameId(userID, work.userID))
  const headline = lang.t('Who does %name?', 'housekeeping', { '%name': name })
  if (!candidates.length) {
    await confirmModal.tell({ headline, text: lang.t('Nobody is set down for this work.', 'housekeeping') })
    return false
  }
  const credits = house.getCreditsWording()
  const userID = await choose(
    headline,
    candidates.map(({ userID, capacity, assigned }) => ({
      value: userID,
      text:
        people.fromName(userID) +
        (capacity === undefined
          ? ''
          : ` · ${lang.t('%assigned of %capacity', 'housekeeping', { '%assigned': assigned!, '%capacity': capacity })} ${credits}`),
    })),
  )
  if (!userID) return false
  await ajax('housekeeping/work/passOnWork').change<Answer>({ workID: work.ID, userID })
  return true
}
