import { ajax } from '@/core/requests/ajax.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { lang } from '@/i18n/lang.ts'
import type { Answer } from '@api/common.ts'
import { effectScope, onScopeDispose, shallowRef, watch } from 'vue'
import type { HotelDay } from '../useHotelDay.ts'
import { isWork } from '../workTexts.ts'
import type { DayAnswers } from './dayModel.ts'
import type { LoadedDay } from './overviewMemory.ts'
import type { Ref, ShallowRef } from 'vue'

type RoomAnswers = Pick<DayAnswers, 'workSections' | 'workList' | 'workUnits' | 'settingGroups'>
type PeopleAnswers = Pick<DayAnswers, 'workStatusChanges' | 'workTimes'>

const load = <T>(path: string, body: object) => ajax(path).post<Answer & T>(body)

/** Error if a part of the overview couldn't be loaded. The message names that part. The rest is shown. */
class MissingPart extends Error {
  reason: unknown
  constructor(text: string, reason: unknown) {
    super(text)
    this.reason = reason
  }
}
const orMissing =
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
  const keyNow = () => `${quorlID.value} ${day.value} ${group.value ?? ''}`
  const placeOf = (key?: string) => key?.split(' ').slice(0, 2).join(' ')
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
    new Promise<void>(done =>
      scope.run(() => watch(group, known => known !== undefined && done(), { immediate: true })),
    )

  async function readRooms(quorl: { quorlID: unknown }, date: string): Promise<RoomAnswers> {
    const [{ workList }, { workUnits }, { workSections }, { settingGroups }] = await Promise.all([
      load<Pick<DayAnswers, 'workList'>>('housekeeping/works.json', {
        day: date,
        ...quorl,
        basicSettingsType: flavour,
      }),
      load<Pick<DayAnswers, 'workUnits'>>('housekeeping/workUnits.json', { day: date, ...quorl }),
      load<Pick<DayAnswers, 'workSections'>>('housekeeping/workSections.json', quorl),
      load<Pick<DayAnswers, 'settingGroups'>>('housekeeping/settingGroup/getAll', quorl),
    ])
    return { workList, workUnits, workSections, settingGroups }
  }

  async function readPeople(quorl: { quorlID: unknown }, date: string, { workList }: RoomAnswers) {
    const users = [...new Set(workList.map(({ userID }) => userID))].filter(ID => Number(ID))
    const [{ workStatusChanges }, { result }] = await Promise.all([
      load<Pick<DayAnswers, 'workStatusChanges'>>('housekeeping/workStatusChange.json', {
        startTime: date,
        ...quorl,
        routineGroup: group.value,
        count: 'all',
        sort: 'time_ASC',
      }).catch(orMissing(lang.t('Error loading activity stream', 'housekeeping'))),
      load<{ result: DayAnswers['workTimes'] }>('workTime/workTimeAll.json', {
        startTime: date,
        endTime: date,
        ...quorl,
        users,
        onlyOpenWorkTime: false,
        sort: 'startTime_ASC',
      }).catch(orMissing(lang.t('Error loading work time', 'housekeeping'))),
    ])
    return { workStatusChanges, workTimes: result }
  }

  async function reload(): Promise<void> {
    const request = ++latestRequest
    const isLatest = () => request === latestRequest
    const quorl = { quorlID: quorlID.value }
    const date = getDateText(dayToDate(day.value), '', true)
    const currentData = answers.value
    try {
      const rooms = await readRooms(quorl, date)
      if (!isLatest()) return
      let people: PeopleAnswers = currentData ?? { workStatusChanges: [], workTimes: {} }
      // When the page opens, show the rooms before the users' data has arrived. When the data is reloaded, update both
      // at once.
      if (!currentData) answers.value = { ...rooms, ...people, key: keyNow() }
      let missing: unknown
      try {
        await whenGroupKnown()
        if (isLatest()) people = await readPeople(quorl, date, rooms)
      } catch (failure) {
        missing = failure
      }
      if (!isLatest()) return
      answers.value = { ...rooms, ...people, key: keyNow() }
      failed.value = missing
    } catch (failure) {
      if (!isLatest()) return
      failed.value = failure
    }
  }

  watch(keyNow, (key, before) => {
    // The selected group only determines whose activity is loaded. So if nothing else has changed, keep the current
    // data while loading.
    if (placeOf(key) !== placeOf(before)) {
      answers.value = undefined
      failed.value = undefined
    } else if (before?.endsWith(' ')) return
    void reload()
  })
  if (placeOf(answers.value?.key) !== placeOf(keyNow())) answers.value = undefined
  whenOnlineAgain(() => failed.value && reload())
  useAutoRefresh(reload, isWork)
  void reload()
  return { failed, reload }
}

/** Returns the name of the part of the overview that couldn't be loaded. `causeOf()` returns the reason. */
export const missingPartText = (failure: unknown) => (failure instanceof MissingPart ? failure.message : undefined)
export const causeOf = (failure: unknown) => (failure instanceof MissingPart ? failure.reason : failure)
