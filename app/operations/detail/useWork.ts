import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { today } from '@/core/timeZones/today.ts'
import { useEntry } from '@/entries/useEntry.ts'
import { hasValue, type Id } from '@api/common.ts'
import { parseDay } from '@api/time/days.ts'
import type { WorkDetailAnswer } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { canBeDoneEarly } from '@api/operations/works/statusTexts.ts'
import { isToDo, availableSteps, type StepConditions } from '@api/operations/works/steps.ts'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { stepOf, withConfirmedSteps, withPendingSteps } from '../applyStep.ts'
import { mayInQuorl, canSeeAllWork } from '../flavours.ts'
import { useOperationsConfig } from '../qvFinishSetup.ts'
import { refreshOwnWorks } from '../useOwnWorks.ts'
import { workKey } from '../workTexts.ts'
import { kindOfWork } from './stepTexts.ts'

/** Loads a work item, and determines what the user may do with it. */
export function useWork(flavour: Flavour, workID: Id) {
  const resource = useEntry<WorkDetailAnswer, 'work'>({
    path: 'housekeeping/work/details',
    body: { workID },
    key: 'work',
    nameOf: () => ({ itemType: 'qvWorkGroup', itemID: workID }),
  })
  const { answer, entry } = resource
  const work = computed(() => entry.value && withConfirmedSteps(entry.value))

  watch(
    () => work.value?.workStatus,
    (_now, before) => before && refreshOwnWorks(),
  )

  const isOwn = computed(() => String(work.value?.userID) === String(user.get()?.ID))
  const wasEverOwn = ref(false)
  watch(isOwn, (_now, before) => (wasEverOwn.value ||= Boolean(before)))

  const { config, ...configResource } = useOperationsConfig(() => {
    const day = parseDay(work.value?.date ?? '')
    return day === undefined ? undefined : { quorlID: work.value!.quorlID, day, flavour }
  })
  pollEachMinute(() => configResource.failed.value && configResource.reload())

  const hasRight = (...actions: Parameters<typeof mayInQuorl>[2][]) =>
    Boolean(work.value && mayInQuorl(flavour, work.value.quorlID, ...actions))
  const mayManage = computed(() => hasRight('manage', 'administrate'))

  /** Whether the user has to scan the room's tag before starting. */
  const needsTag = computed(() =>
    Boolean(answer.value?.mobileTags.length && hasValue(config.value?.basicSettings.forceMobileTagIfAvailable)),
  )
  /** Days until the date of this work, negative if it has passed. 0 if it can be done today, and always for assets. */
  const daysAhead = computed(() => {
    if (flavour !== 'housekeeping' || !work.value) return 0
    const days = parseDay(work.value.date)! - today(work.value.quorlID)
    return canBeDoneEarly(work.value) ? Math.min(days, 0) : days
  })
  // Apply the steps that are queued offline, so that the app offers the ones after them.
  const page = workKey(workID)
  const workWithPending = computed(() => work.value && withPendingSteps(work.value))
  const stepContext = computed((): StepConditions | undefined => {
    if (!workWithPending.value || !answer.value) return undefined
    const { workStatus, workUnit, previousWork } = workWithPending.value
    const { hideStartCleaningButton, hideStartInspectingButton } = config.value?.basicSettings ?? {}
    const isInspection = kindOfWork(workWithPending.value) === 'inspection'
    return {
      status: workStatus,
      mayChange: answer.value.canChangeStatus,
      maySet: answer.value.canSetWorkStatus,
      hidesStart: !needsTag.value && hasValue(isInspection ? hideStartInspectingButton : hideStartCleaningButton),
      previous: previousWork?.workStatus,
      isOccupied: answer.value.isPerhapsOccupied,
      isDnd: workUnit.roomStatus.split(',').includes('dnd'),
      isOfOtherDay: daysAhead.value !== 0,
    }
  })

  onScopeDispose(() => pendingChanges.leavePage(page))
  /** Whether the "Start" of this work is still queued on this device. */
  const isBeginning = () => pendingChanges.pending.some(one => one.about === page && stepOf(one) === 'in_progress')

  return {
    ...resource,
    flavour,
    work,
    config,
    configResource,
    needsTag,
    /** Whether the checklists are locked until the user scans the tag. */
    isLocked: computed(() => needsTag.value && isToDo(stepContext.value?.status ?? 'open') && !isBeginning()),
    /** The status of the work, including steps that are still queued offline. */
    status: computed(() => stepContext.value?.status),
    steps: computed(() => (stepContext.value && config.value ? availableSteps(stepContext.value) : [])),
    /** Whether scanning the tag at the room's door starts the work. */
    mayBegin: computed(() => {
      const { status, maySet } = stepContext.value ?? {}
      return Boolean(maySet && status && ((isToDo(status) && !daysAhead.value) || status === 'paused'))
    }),
    daysAhead,
    isOver: computed(() => daysAhead.value < 0),
    mayManage,
    mayOverlook: computed(() => Boolean(work.value && canSeeAllWork(flavour, work.value.quorlID))),
    isOwn,
    /** Whether the work was reassigned from this user to somebody else while the page was open. */
    wasOwn: computed(() => wasEverOwn.value && !isOwn.value),
    isObserver: computed(() => Boolean(answer.value?.ownRole.includes('observer'))),
  }
}

export type ShownWork = ReturnType<typeof useWork>
