import { ajax } from '@/core/requests/ajax.ts'
import { fixedDateText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { lang } from '@/i18n/lang.ts'
import type { Answer, Id } from '@api/common.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { effectScope, onScopeDispose, shallowRef, watch } from 'vue'
import type { HotelDay } from '../useHotelDay.ts'
import { isWork } from '../workTexts.ts'
import type { DayAnswers } from './dayModel.ts'
import type { LoadedDay } from './overviewMemory.ts'
import type { Ref, ShallowRef } from 'vue'

type RoomAnswers = Pick<DayAnswers, 'workSections' | 'workList' | 'workUnits' | 'settingGroups'>
/** What the users did on this day. */
type Activity = Pick<DayAnswers, 'workStatusChanges' | 'workTimes'>

const load = <T>(path: string, body: object) => ajax(path).post<Answer & T>(body)

async function loadRooms(quorlID: Id, date: string, flavour: Flavour): Promise<RoomAnswers> {
  const [{ workList }, { workUnits }, { workSections }, { settingGroups }] = await Promise.all([
    load<Pick<DayAnswers, 'workList'>>('housekeeping/works.json', { day: date, quorlID, basicSettingsType: flavour }),
    load<Pick<DayAnswers, 'workUnits'>>('housekeeping/workUnits.json', { day: date, quorlID }),
    load<Pick<DayAnswers, 'workSections'>>('housekeeping/workSections.json', { quorlID }),
    load<Pick<DayAnswers, 'settingGroups'>>('housekeeping/settingGroup/getAll', { quorlID }),
  ])
  return { workList, workUnits, workSections, settingGroups }
}

/** Loads what the assignees did. `routineGroup` is the key of a group of daily steps. */
async function loadActivity(
  quorlID: Id,
  date: string,
  routineGroup: string | undefined,
  workList: WorkGroup[],
): Promise<Activity> {
  const assignees = new Set(workList.map(({ userID }) => userID))
  const [{ workStatusChanges }, { result }] = await Promise.all([
    load<Pick<DayAnswers, 'workStatusChanges'>>('housekeeping/workStatusChange.json', {
      startTime: date,
      quorlID,
      routineGroup,
      count: 'all',
      sort: 'time_ASC',
    }).catch(throwMissingPart(lang.t('Error loading activity stream', 'housekeeping'))),
    load<{ result: DayAnswers['workTimes'] }>('workTime/workTimeAll.json', {
      startTime: date,
      endTime: date,
      quorlID,
      // Unassigned work has the user 0.
      users: [...assignees].filter(ID => Number(ID)),
      onlyOpenWorkTime: false,
      sort: 'startTime_ASC',
    }).catch(throwMissingPart(lang.t('Error loading work time', 'housekeeping'))),
  ])
  return { workStatusChanges, workTimes: result }
}

/** Error if a part of the overview couldn't be loaded. The message names that part. The rest is shown. */
class MissingPart extends Error {
  reason: unknown
  constructor(text: string, reason: unknown) {
    super(text)
    this.reason = reason
  }
}
const throwMissingPart =
  (text: string) =>
  (reason: unknown): never => {
    throw new MissingPart(text, reason)
  }

/**
 * Loads the data of the overview for one day, in two rounds: first rooms and work, then what the users did. Responses
 * for another day than the selected one are ignored. The current data stays visible while it is reloaded.
 */
export function useDay(
  { flavour, day, quorlID }: HotelDay,
  /** Key of the selected group of daily steps, once it is known. */
  group: Ref<string | undefined>,
  answers: ShallowRef<LoadedDay | undefined>,
) {
  /** Identifies the selected data by hotel, day and group: "3 20454 cleaning". Ends with a space without a group. */
  const currentKey = () => `${quorlID.value} ${day.value} ${group.value ?? ''}`
  /** Returns the part of the key with the hotel and the day. */
  const hotelDayOf = (key?: string) => key?.split(' ').slice(0, 2).join(' ')
  const failed = shallowRef<unknown>()
  let latestRequest = 0
  const scope = effectScope()
  onScopeDispose(() => {
    latestRequest++
    scope.stop()
  })

  /**
   * Resolves when the selected group is known. The group depends on the configuration, which is loaded at the same time
   * and mostly cached.
   */
  const whenGroupKnown = () =>
    new Promise<void>(resolve => {
      const check = (currentGroup?: string) => {
        if (currentGroup !== undefined) resolve()
      }
      scope.run(() => watch(group, check, { immediate: true }))
    })

  async function reload(): Promise<void> {
    const request = ++latestRequest
    const isLatest = () => request === latestRequest
    const selectedQuorlID = quorlID.value
    const date = fixedDateText(dayToDate(day.value))
    const previousData = answers.value
    try {
      const rooms = await loadRooms(selectedQuorlID, date, flavour)
      if (!isLatest()) return
      const { workStatusChanges = [], workTimes = {} } = previousData ?? {}
      let activity: Activity = { workStatusChanges, workTimes }
      // When the page opens, show the rooms before the users' activity has arrived. When the data is reloaded, update
      // both at once.
      if (!previousData) answers.value = { ...rooms, ...activity, key: currentKey() }

      // Without the activity, the rooms are still shown.
      let activityError: unknown
      try {
        await whenGroupKnown()
        if (isLatest()) activity = await loadActivity(selectedQuorlID, date, group.value, rooms.workList)
      } catch (failure) {
        activityError = failure
      }
      if (!isLatest()) return
      answers.value = { ...rooms, ...activity, key: currentKey() }
      failed.value = activityError
    } catch (failure) {
      if (isLatest()) failed.value = failure
    }
  }

  watch(currentKey, (key, previousKey) => {
    if (hotelDayOf(key) !== hotelDayOf(previousKey)) {
      answers.value = undefined
      failed.value = undefined
      void reload()
      return
    }
    // The selected group only determines whose activity is loaded, so keep the current data while loading. If there was
    // no group before, the current request is waiting for it.
    const hadGroup = !previousKey?.endsWith(' ')
    if (hadGroup) void reload()
  })
  if (hotelDayOf(answers.value?.key) !== hotelDayOf(currentKey())) answers.value = undefined
  whenOnlineAgain(() => failed.value && reload())
  useAutoRefresh(reload, isWork)
  void reload()
  return { failed, reload }
}

/** Returns the name of the part of the overview that couldn't be loaded. `causeOf()` returns the reason. */
export const missingPartText = (failure: unknown) => (failure instanceof MissingPart ? failure.message : undefined)
export const causeOf = (failure: unknown) => (failure instanceof MissingPart ? failure.reason : failure)
