import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { today } from '@/core/timeZones/today.ts'
import { useEntry } from '@/entries/useEntry.ts'
import { hasValue, type Id } from '@api/common.ts'
import { parseDay } from '@api/time/days.ts'
import type { WorkDetailAnswer, WorkDetails } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { BasicSettings } from '@api/operations/works/settings.ts'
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
    (_status, previousStatus) => {
      // The first status was only loaded, not changed.
      if (previousStatus) refreshOwnWorks()
    },
  )

  const isOwn = computed(() => String(work.value?.userID) === String(user.get()?.ID))
  const wasEverOwn = ref(false)
  watch(isOwn, (_isOwn, wasOwn) => {
    if (wasOwn) wasEverOwn.value = true
  })

  const { config, ...configResource } = useOperationsConfig(() => {
    const day = parseDay(work.value?.date ?? '')
    return day === undefined ? undefined : { quorlID: work.value!.quorlID, day, flavour }
  })
  pollEachMinute(() => configResource.failed.value && configResource.reload())

  const mayManage = computed(() =>
    Boolean(work.value && mayInQuorl(flavour, work.value.quorlID, 'manage', 'administrate')),
  )

  /** Whether the user has to scan the room's tag before starting. */
  const needsTag = computed(() => {
    const hasTags = Boolean(answer.value?.mobileTags.length)
    return hasTags && hasValue(config.value?.basicSettings.forceMobileTagIfAvailable)
  })
  /** Days until the date of this work, negative if it has passed. 0 if it can be done today, and always for assets. */
  const daysAhead = computed(() => {
    if (flavour !== 'housekeeping' || !work.value) return 0
    const days = parseDay(work.value.date)! - today(work.value.quorlID)
    return canBeDoneEarly(work.value) ? Math.min(days, 0) : days
  })

  // Apply the steps that are queued offline, so that the app offers the ones after them.
  const workWithPending = computed(() => work.value && withPendingSteps(work.value))
  const stepConditions = computed((): StepConditions | undefined => {
    if (!workWithPending.value || !answer.value) return undefined
    const { workStatus, workUnit, previousWork } = workWithPending.value
    return {
      status: workStatus,
      mayChange: answer.value.canChangeStatus,
      maySet: answer.value.canSetWorkStatus,
      // If a tag is needed, the start button stays, because it asks the user to scan the tag.
      hidesStart: !needsTag.value && hidesStartButton(workWithPending.value, config.value?.basicSettings),
      previous: previousWork?.workStatus,
      isOccupied: answer.value.isPerhapsOccupied,
      isDnd: workUnit.roomStatus.split(',').includes('dnd'),
      isOfOtherDay: daysAhead.value !== 0,
    }
  })

  const pendingKey = workKey(workID)
  onScopeDispose(() => pendingChanges.leavePage(pendingKey))
  /** Whether the "Start" of this work is still queued on this device. */
  const isStartPending = () =>
    pendingChanges.pending.some(change => change.about === pendingKey && stepOf(change) === 'in_progress')

  /** Whether the checklists are locked until the user scans the tag. */
  const isLocked = computed(() => {
    if (!needsTag.value) return false
    const status = stepConditions.value?.status ?? 'open'
    return isToDo(status) && !isStartPending()
  })

  /** Whether scanning the tag at the room's door starts the work. */
  const mayBegin = computed(() => {
    // Until the settings are loaded, the app doesn't know whether it has to be the tag of this room.
    if (!config.value || !stepConditions.value?.maySet) return false
    const { status } = stepConditions.value
    const canStartToday = isToDo(status) && !daysAhead.value
    return canStartToday || status === 'paused'
  })

  return {
    ...resource,
    flavour,
    work,
    config,
    configResource,
    needsTag,
    isLocked,
    /** The status of the work, including steps that are still queued offline. */
    status: computed(() => stepConditions.value?.status),
    steps: computed(() => (stepConditions.value && config.value ? availableSteps(stepConditions.value) : [])),
    mayBegin,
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

/** Whether the hotel has disabled the start button for this kind of work. */
function hidesStartButton(work: WorkDetails, settings: Partial<BasicSettings> = {}): boolean {
  const isInspection = kindOfWork(work) === 'inspection'
  return hasValue(isInspection ? settings.hideStartInspectingButton : settings.hideStartCleaningButton)
}

export type ShownWork = ReturnType<typeof useWork>
