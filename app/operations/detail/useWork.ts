import { eachMinute } from '@/core/notices/staysFresh.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { user } from '@/core/session/user.ts'
import { today } from '@/core/timeZones/today.ts'
import { useEntry } from '@/entries/useEntry.ts'
import { hasValue, type Id } from '@api/common.ts'
import { readDay } from '@api/time/days.ts'
import type { WorkDetailAnswer } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { canBeAhead } from '@api/operations/works/statusTexts.ts'
import { isToDo, offeredSteps, type Standing } from '@api/operations/works/steps.ts'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { stepOf, withTaken, withWaiting } from '../afterStep.ts'
import { mayInQuorl, mayOverlook } from '../flavours.ts'
import { useHouse } from '../qvFinishSetup.ts'
import { refreshOwnWorks } from '../useOwnWorks.ts'
import { pageOfWork } from '../workTexts.ts'
import { kindOfWork } from './stepTexts.ts'

/** One work with what its reader may do there. */
export function useWork(flavour: Flavour, workID: Id) {
  const reading = useEntry<WorkDetailAnswer, 'work'>({
    path: 'housekeeping/work/details',
    body: { workID },
    key: 'work',
    nameOf: () => ({ itemType: 'qvWorkGroup', itemID: workID }),
  })
  const { answer, entry } = reading
  const work = computed(() => entry.value && withTaken(entry.value))

  watch(
    () => work.value?.workStatus,
    (_now, before) => before && refreshOwnWorks(),
  )

  const isOwn = computed(() => String(work.value?.userID) === String(user.get()?.ID))
  const hadIt = ref(false)
  watch(isOwn, (_now, before) => (hadIt.value ||= Boolean(before)))

  const { house, ...houseReading } = useHouse(() => {
    const day = readDay(work.value?.date ?? '')
    return day === undefined ? undefined : { quorlID: work.value!.quorlID, day, flavour }
  })
  eachMinute(() => houseReading.failed.value && houseReading.reload())

  const may = (...actions: Parameters<typeof mayInQuorl>[2][]) =>
    Boolean(work.value && mayInQuorl(flavour, work.value.quorlID, ...actions))
  const mayManage = computed(() => may('manage', 'administrate'))

  /** It begins with a scan of the room's tag. */
  const needsTag = computed(() =>
    Boolean(answer.value?.mobileTags.length && hasValue(house.value?.basicSettings.forceMobileTagIfAvailable)),
  )
  /** A room's day has passed, or is still to come. */
  const daysAhead = computed(() => {
    if (flavour !== 'housekeeping' || !work.value) return 0
    const days = readDay(work.value.date)! - today(work.value.quorlID)
    return canBeAhead(work.value) ? Math.min(days, 0) : days
  })
  // What she has done without a connection leads on to the next steps.
  const page = pageOfWork(workID)
  const ahead = computed(() => work.value && withWaiting(work.value))
  const standing = computed((): Standing | undefined => {
    if (!ahead.value || !answer.value) return undefined
    const { workStatus, workUnit, previousWork } = ahead.value
    const { hideStartCleaningButton, hideStartInspectingButton } = house.value?.basicSettings ?? {}
    const isInspection = kindOfWork(ahead.value) === 'inspection'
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

  onScopeDispose(() => waitingChanges.leave(page))
  /** On a bad line the hotel may hear late of it. */
  const isBeginning = () => waitingChanges.waiting.some(one => one.about === page && stepOf(one) === 'in_progress')

  return {
    ...reading,
    flavour,
    work,
    house,
    houseReading,
    needsTag,
    /** Nobody answers there before the tag was scanned. */
    isLocked: computed(() => needsTag.value && isToDo(standing.value?.status ?? 'open') && !isBeginning()),
    /** With the steps that still wait for a connection. */
    status: computed(() => standing.value?.status),
    steps: computed(() => (standing.value && house.value ? offeredSteps(standing.value) : [])),
    /** Whether a scan at the door means that she begins now. */
    mayBegin: computed(() => {
      const { status, maySet } = standing.value ?? {}
      return Boolean(maySet && status && ((isToDo(status) && !daysAhead.value) || status === 'paused'))
    }),
    daysAhead,
    isOver: computed(() => daysAhead.value < 0),
    mayManage,
    mayOverlook: computed(() => Boolean(work.value && mayOverlook(flavour, work.value.quorlID))),
    isOwn,
    /** Somebody else got it while she looked at it. */
    wasOwn: computed(() => hadIt.value && !isOwn.value),
    isObserver: computed(() => Boolean(answer.value?.ownRole.includes('observer'))),
  }
}

export type ShownWork = ReturnType<typeof useWork>
