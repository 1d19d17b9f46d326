import { people } from '@/core/people/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorBody } from '@/core/requests/errors.ts'
import { includesId, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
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
  { ID, quorlID, date: day, routineID }: WorkToAssign,
  flavour: Flavour,
  config: OperationsConfig,
): Promise<Candidate[]> {
  if (flavour === 'ppm' && hasValue(config.basicSettings.preAssignment)) {
    type Recipients = { possibleRecipients: { ID: Id }[] }
    const { possibleRecipients } = await ajax(`ppm/workGroups/${ID}/possibleRecipients`).get<Recipients>()
    return possibleRecipients.map(user => ({ userID: user.ID }))
  }
  type Credits = Record<'creditsCapacity' | 'creditsAssigned', Record<string, number>>
  const { result } = await ajax('housekeeping/work/userCredits.json').post<{ result: Credits }>({
    quorlID,
    day,
    routineID,
  })
  const candidates = Object.entries(result.creditsCapacity).map(([userID, capacity]) => ({
    userID,
    capacity,
    assigned: result.creditsAssigned[userID] ?? 0,
  }))
  return candidates.sort((a, b) => b.capacity - b.assigned - (a.capacity - a.assigned))
}

/** Returns the name of a candidate, and their credits: "Ann Lee · 20 of 80 credits". */
function candidateText({ userID, capacity, assigned }: Candidate, config: OperationsConfig): string {
  const parts = [people.fromName(userID), people.distinguishingText(userID)]
  if (capacity !== undefined) {
    const amounts = { '%assigned': lang.amount(assigned!), '%capacity': lang.amount(capacity) }
    parts.push(`${lang.t('%assigned of %capacity', 'housekeeping', amounts)} ${config.getCreditsWording()}`)
  }
  return parts.filter(Boolean).join(' · ')
}

/** Lets the user choose another assignee for these works. Returns whether somebody else has them now. */
export async function reassignWorks(
  works: WorkToAssign[],
  headline: string,
  flavour: Flavour,
  config: OperationsConfig,
): Promise<boolean> {
  const allCandidates = await loadCandidates(works[0]!, flavour, config)
  const hasAllWorks = (userID: Id) => works.every(work => sameId(work.userID, userID))
  const candidates = allCandidates.filter(({ userID }) => !hasAllWorks(userID))
  if (!candidates.length) {
    await confirmModal.showMessage({ headline, text: lang.t('There is nobody else to do this work.', 'housekeeping') })
    return false
  }
  const userID = await chooseOption(
    headline,
    candidates.map(candidate => ({ value: candidate.userID, text: candidateText(candidate, config) })),
  )
  if (!userID) return false
  return reassign(works, { userID, keepBegun: true }, (startedWorks, otherWorks) =>
    askAboutStarted(startedWorks, otherWorks, headline, config),
  )
}

type StartedWorkChoice = 'all' | 'others' | undefined

/**
 * Assigns the works to another user. If somebody has started some of them, `askAboutWorks` decides whether to reassign
 * all works, only the others, or none. Returns whether any work was reassigned.
 */
async function reassign(
  works: WorkToAssign[],
  assignment: Pick<PassOnRequest, 'userID' | 'keepBegun'>,
  askAboutWorks: (startedWorks: WorkGroup[], otherWorks: WorkToAssign[]) => Promise<StartedWorkChoice>,
): Promise<boolean> {
  const workID = works.length > 1 ? works.map(({ ID }) => ID) : works[0]!.ID
  const request: PassOnRequest = { workID, ...assignment }
  try {
    await ajax('housekeeping/work/passOnWork').change<Answer>(request)
    return true
  } catch (failure) {
    // Only the server knows whether somebody has started a work.
    const { begun: startedWorks } = errorBody<StartedWorks>(failure)
    if (!startedWorks) throw failure

    const startedIDs = startedWorks.map(({ ID }) => ID)
    const otherWorks = works.filter(({ ID }) => !includesId(startedIDs, ID))
    const choice = await askAboutWorks(startedWorks, otherWorks)
    if (choice === 'all') return reassign(works, { ...assignment, keepBegun: false }, askAboutWorks)
    if (choice === 'others') return reassign(otherWorks, assignment, askAboutWorks)
    return false
  }
}

/** Asks whether to reassign work that has been started, too, or only the rest. */
async function askAboutStarted(
  startedWorks: WorkGroup[],
  otherWorks: WorkToAssign[],
  headline: string,
  config: OperationsConfig,
): Promise<StartedWorkChoice> {
  const buttons: DialogButton<'no' | 'all' | 'others'>[] = [{ id: 'no', text: lang.t('Cancel', 'api') }]
  if (otherWorks.length) buttons.push({ id: 'others', text: lang.t('Only pass on the others', 'housekeeping') })
  buttons.push({ id: 'all', text: lang.t('Pass on', 'housekeeping'), kind: 'primary' })

  const description = startedWorks.map(work => {
    const status = lang.list([people.fromName(work.userID), config.translateWorkStatusToText(work)])
    return { content: lang.labelled(unitName(work.workUnit), status) }
  })
  const choice = await confirmModal.ask({ headline, description, buttons })
  return choice === 'no' ? undefined : choice
}
