import { people } from '@/core/people/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorBody } from '@/core/requests/errors.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { hasValue, type Answer, type Id } from '@api/common.ts'
import type { StartedWorks, PassOnRequest, WorkGroup } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { OperationsConfig } from './qvFinishSetup.ts'
import { unitName } from './workTexts.ts'

/** A work item to reassign. All items that are reassigned together have the same routine and day. */
type WorkToAssign = Pick<WorkGroup, 'ID' | 'quorlID' | 'date' | 'routineID' | 'userID'>

interface Candidate {
  userID: Id
  /**
   * Credits of work that the user can do on that day, and has already. Undefined if the hotel doesn't count credits.
   */
  capacity?: number
  assigned?: number
}

/** Returns the users who are available on that day and can do the work, those with the most free credits first. */
async function loadCandidates(
  { ID, ...work }: WorkToAssign,
  flavour: Flavour,
  config: OperationsConfig,
): Promise<Candidate[]> {
  if (flavour === 'ppm' && hasValue(config.basicSettings.preAssignment)) {
    type Recipients = { possibleRecipients: { ID: Id }[] }
    const { possibleRecipients } = await ajax(`ppm/workGroups/${ID}/possibleRecipients`).get<Recipients>()
    return possibleRecipients.map(one => ({ userID: one.ID }))
  }
  const { quorlID, date: day, routineID } = work
  type Credits = Record<'creditsCapacity' | 'creditsAssigned', Record<string, number>>
  const params = { quorlID, day, routineID }
  const { result } = await ajax('housekeeping/work/userCredits.json').post<{ result: Credits }>(params)
  return Object.entries(result.creditsCapacity)
    .map(([userID, capacity]) => ({ userID, capacity, assigned: result.creditsAssigned[userID] ?? 0 }))
    .sort((a, b) => b.capacity - b.assigned - (a.capacity - a.assigned))
}

/** Lets the user choose another assignee for these works. Returns whether somebody else has them now. */
export async function reassignWorks(
  works: WorkToAssign[],
  headline: string,
  flavour: Flavour,
  config: OperationsConfig,
): Promise<boolean> {
  const hasAll = (userID: Id) => works.every(work => sameId(work.userID, userID))
  const candidates = (await loadCandidates(works[0]!, flavour, config)).filter(({ userID }) => !hasAll(userID))
  if (!candidates.length) {
    await confirmModal.showMessage({ headline, text: lang.t('There is nobody else to do this work.', 'housekeeping') })
    return false
  }
  const credits = config.getCreditsWording()
  const userID = await chooseOption(
    headline,
    candidates.map(({ userID, capacity, assigned }) => ({
      value: userID,
      text: [
        people.fromName(userID),
        people.distinguishingText(userID),
        capacity !== undefined &&
          `${lang.t('%assigned of %capacity', 'housekeeping', { '%assigned': lang.amount(assigned!), '%capacity': lang.amount(capacity) })} ${credits}`,
      ]
        .filter(Boolean)
        .join(' · '),
    })),
  )
  if (!userID) return false
  return reassign(works, { userID, keepBegun: true }, (begun, all) => askAboutStarted(begun, all, headline, config))
}

type StartedWorkChoice = 'all' | 'others' | undefined

async function reassign(
  works: WorkToAssign[],
  to: Pick<PassOnRequest, 'userID' | 'keepBegun'>,
  ask: (begun: WorkGroup[], works: WorkToAssign[]) => Promise<StartedWorkChoice>,
): Promise<boolean> {
  const workID = works.length > 1 ? works.map(({ ID }) => ID) : works[0]!.ID
  const request: PassOnRequest = { workID, ...to }
  try {
    await ajax('housekeeping/work/passOnWork').change<Answer>(request)
    return true
  } catch (failure) {
    // Only the server knows whether somebody has started a work. Then ask the user what to do with it.
    const { begun } = errorBody<StartedWorks>(failure)
    if (!begun) throw failure
    const choice = await ask(begun, works)
    if (!choice) return false
    return choice === 'all'
      ? reassign(works, { ...to, keepBegun: false }, ask)
      : reassign(without(works, begun), to, ask)
  }
}

const without = (works: WorkToAssign[], begun: WorkGroup[]) =>
  works.filter(({ ID }) => !begun.some(one => sameId(one.ID, ID)))

/** Asks whether to reassign work that has been started, too, or only the rest. */
const askAboutStarted = (
  begun: WorkGroup[],
  works: WorkToAssign[],
  headline: string,
  config: OperationsConfig,
): Promise<StartedWorkChoice> =>
  confirmModal
    .ask<'no' | 'all' | 'others'>({
      headline,
      description: begun.map(work => ({
        content: lang.labelled(
          unitName(work.workUnit),
          lang.list([people.fromName(work.userID), config.translateWorkStatusToText(work)]),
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
