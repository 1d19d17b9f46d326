import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { today } from '@/core/timeZones/today.ts'
import { useEntry } from '@/entries/useEntry.ts'
import type { Id } from '@api/common.ts'
import { parseDay } from '@api/time/days.ts'
import type { WorkDetailAnswer } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { canBeDoneEarly } from '@api/operations/works/statusTexts.ts'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { stepOf, withConfirmedSteps, withPendingSteps } from '../applyStep.ts'
import { mayInQuorl } from '../flavours.ts'
import { useOperationsConfig } from '../qvFinishSetup.ts'
import { refreshOwnWorks } from '../useOwnWorks.ts'
import { workKey } from '../workTexts.ts'
import { availableActions, noActions } from './workActions.ts'

/**
 * Loads a work item, and determines what the user can do with it.
 *
 * There are three versions of the work. Each contains more of the user's steps, such as "Start" (see `applyStep.ts`):
 *
 * 1. `entry` is the work as it was loaded from the cache or the server.
 * 2. `work` also contains the steps that the server has confirmed since. This is the version for the page.
 * 3. `withPendingSteps(work)` also contains the steps that are queued offline. It determines texts and the next steps.
 */
export function useWork(flavour: Flavour, workID: Id) {
  const resource = useEntry<WorkDetailAnswer, 'work'>({
    path: 'housekeeping/work/details',
    body: { workID },
    key: 'work',
    nameOf: () => ({ itemType: 'qvWorkGroup', itemID: workID }),
  })
  const { answer, entry } = resource
  const work = computed(() => entry.value && withConfirmedSteps(entry.value))
  onScopeDispose(() => pendingChanges.leavePage(workKey(workID)))

  watch(
    () => work.value?.workStatus,
    (_status, previousStatus) => {
      // The first status was only loaded, not changed.
      if (previousStatus) refreshOwnWorks()
    },
  )

  const { config, ...configResource } = useOperationsConfig(() => {
    const day = parseDay(work.value?.date ?? '')
    return day === undefined ? undefined : { quorlID: work.value!.quorlID, day, flavour }
  })
  pollEachMinute(() => configResource.failed.value && configResource.reload())

  const isOwn = computed(() => sameId(work.value?.userID, user.get()?.ID))
  /** Whether the work was assigned to this user while the page was open, but no longer is. */
  const wasOwn = ref(false)
  watch(isOwn, isNowOwn => {
    wasOwn.value = !isNowOwn
  })

  /** Days until the date of this work, negative if it has passed. 0 if it can be done today, and always for assets. */
  const daysAhead = computed(() => {
    if (flavour !== 'housekeeping' || !work.value) return 0
    const days = parseDay(work.value.date)! - today(work.value.quorlID)
    return canBeDoneEarly(work.value) ? Math.min(days, 0) : days
  })

  /** The actions that are available to the user: none until the work and the hotel's settings are loaded. */
  const actions = computed(() => {
    if (!answer.value || !work.value || !config.value) return noActions
    return availableActions({
      work: withPendingSteps(work.value),
      answer: answer.value,
      settings: config.value.basicSettings,
      daysAhead: daysAhead.value,
      isStartPending: isStartPending(workID),
    })
  })

  return {
    ...resource,
    flavour,
    work,
    config,
    configResource,
    actions,
    daysAhead,
    isOwn,
    wasOwn,
    mayManage: computed(() => Boolean(work.value && mayInQuorl(flavour, work.value.quorlID, 'manage', 'administrate'))),
  }
}

/**
 * Whether the user has started the work, but the server hasn't confirmed that yet. `withPendingSteps` leaves out this
 * step while the page is waiting for the response, but the checklists are unlocked at once.
 */
function isStartPending(workID: Id): boolean {
  const lastStep = pendingChanges.pending.findLast(({ about }) => about === workKey(workID))
  return lastStep !== undefined && stepOf(lastStep) === 'in_progress'
}

export type ShownWork = ReturnType<typeof useWork>
