import { people } from '@/core/people/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { answerOf } from '@/core/requests/refusal.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { hasValue, type Answer, type Id } from '@api/common.ts'
import type { BegunWorks, PassOnRequest, WorkGroup } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { House } from './qvFinishSetup.ts'
import { unitName } from './workTexts.ts'

/** Works of one routine and day. */
type Passed = Pick<WorkGroup, 'ID' | 'quorlID' | 'date' | 'routineID' | 'userID'>

interface Candidate {
  userID: Id
  /** Credits; missing where nobody counts them. */
  capacity?: number
  assigned?: number
}

/** Who is there on that day and can do it, those with the most room first. */
async function candidatesFor({ ID, ...work }: Passed, flavour: Flavour, house: House): Promise<Candidate[]> {
  if (flavour === 'ppm' && hasValue(house.basicSettings.preAssignment)) {
    type Recipients = { possibleRecipients: { ID: Id }[] }
    const { possibleRecipients } = await ajax(`ppm/workGroups/${ID}/possibleRecipients`).get<Recipients>()
    return possibleRecipients.map(one => ({ userID: one.ID }))
  }
  const { quorlID, date: day, routineID } = work
  type Credits = Record<'creditsCapacity' | 'creditsAssigned', Record<string, number>>
  const asked = { quorlID, day, routineID }
  const { result } = await ajax('housekeeping/work/userCredits.json').post<{ result: Credits }>(asked)
  return Object.entries(result.creditsCapacity)
    .map(([userID, capacity]) => ({ userID, capacity, assigned: result.creditsAssigned[userID] ?? 0 }))
    .sort((a, b) => b.capacity - b.assigned - (a.capacity - a.assigned))
}

/** Hands works to somebody. Gives whether somebody else has them now. */
export async function passOnWorks(works: Passed[], headline: string, flavour: Flavour, house: House): Promise<boolean> {
  const hasAll = (userID: Id) => works.every(work => sameId(work.userID, userID))
  const candidates = (await candidatesFor(works[0]!, flavour, house)).filter(({ userID }) => !hasAll(userID))
  if (!candidates.length) {
    await confirmModal.tell({ headline, text: lang.t('There is nobody else to do this work.', 'housekeeping') })
    return false
  }
  const credits = house.getCreditsWording()
  const userID = await choose(
    headline,
    candidates.map(({ userID, capacity, assigned }) => ({
      value: userID,
      text: [
        people.fromName(userID),
        people.amongNamesakes(userID),
        capacity !== undefined &&
          `${lang.t('%assigned of %capacity', 'housekeeping', { '%assigned': lang.amount(assigned!), '%capacity': lang.amount(capacity) })} ${credits}`,
      ]
        .filter(Boolean)
        .join(' · '),
    })),
  )
  if (!userID) return false
  return handOver(works, { userID, keepBegun: true }, (begun, all) => askAboutBegun(begun, all, headline, house))
}

type Wish = 'all' | 'others' | undefined

async function handOver(
  works: Passed[],
  to: Pick<PassOnRequest, 'userID' | 'keepBegun'>,
  ask: (begun: WorkGroup[], works: Passed[]) => Promise<Wish>,
): Promise<boolean> {
  const workID = works.length > 1 ? works.map(({ ID }) => ID) : works[0]!.ID
  const request: PassOnRequest = { workID, ...to }
  try {
    await ajax('housekeeping/work/passOnWork').change<Answer>(request)
    return true
  } catch (failure) {
    // Only the server knows who has begun by now.
    const { begun } = answerOf<BegunWorks>(failure)
    if (!begun) throw failure
    const wish = await ask(begun, works)
    if (!wish) return false
    return wish === 'all' ? handOver(works, { ...to, keepBegun: false }, ask) : handOver(without(works, begun), to, ask)
  }
}

const without = (works: Passed[], begun: WorkGroup[]) =>
  works.filter(({ ID }) => !begun.some(one => sameId(one.ID, ID)))

/** Somebody stands in these rooms, or has been there. The others can be passed on without them. */
const askAboutBegun = (begun: WorkGroup[], works: Passed[], headline: string, house: House): Promise<Wish> =>
  confirmModal
    .ask<'no' | 'all' | 'others'>({
      headline,
      description: begun.map(work => ({
        content: lang.labelled(
          unitName(work.workUnit),
          lang.list([people.fromName(work.userID), house.translateWorkStatusToText(work)]),
        ),
      })),
      buttons: [
        { id: 'no', text: lang.t('Cancel', 'api') },
        ...(without(works, begun).length
          ? [{ id: 'others' as const, text: lang.t('Pass on only the others', 'housekeeping') }]
          : []),
        { id: 'all', text: lang.t('Pass on', 'housekeeping'), kind: 'primary' },
      ],
    })
    .then(answer => (answer === 'no' ? undefined : answer))
