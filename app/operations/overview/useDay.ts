import { ajax } from '@/core/requests/ajax.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { staysFresh } from '@/core/notices/staysFresh.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { lang } from '@/i18n/lang.ts'
import type { Answer } from '@api/common.ts'
import { effectScope, onScopeDispose, shallowRef, watch } from 'vue'
import type { WorksPlace } from '../useWorksPlace.ts'
import { isWork } from '../workTexts.ts'
import type { DayAnswers } from './dayModel.ts'
import type { ReadDay } from './overviewMemory.ts'
import type { Ref, ShallowRef } from 'vue'

type RoomAnswers = Pick<DayAnswers, 'workSections' | 'workList' | 'workUnits' | 'settingGroups'>
type PeopleAnswers = Pick<DayAnswers, 'workStatusChanges' | 'workTimes'>

const ask = <T>(path: string, body: object) => ajax(path).post<Answer & T>(body)

/** Says which part of the day is missing, while the rest shows. */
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
 * Reads a day in two rounds: its rooms and works, then what the people in it did. An answer for another day than the one
 * that shows is dropped. What is known stays in sight while it is read again.
 */
export function useDay(
  { flavour, day, quorlID }: WorksPlace,
  /** The key of the shown daily step group, once it is known. */
  group: Ref<string | undefined>,
  answers: ShallowRef<ReadDay | undefined>,
) {
  const keyNow = () => `${quorlID.value} ${day.value} ${group.value ?? ''}`
  const placeOf = (key?: string) => key?.split(' ').slice(0, 2).join(' ')
  const failed = shallowRef<unknown>()
  let latest = 0
  const scope = effectScope()
  onScopeDispose(() => {
    latest++
    scope.stop()
  })

  /** The house is read at the same time, and mostly lies on the device. */
  const groupKnown = () =>
    new Promise<void>(done =>
      scope.run(() => watch(group, known => known !== undefined && done(), { immediate: true })),
    )

  async function readRooms(quorl: { quorlID: unknown }, date: string): Promise<RoomAnswers> {
    const [{ workList }, { workUnits }, { workSections }, { settingGroups }] = await Promise.all([
      ask<Pick<DayAnswers, 'workList'>>('housekeeping/works.json', { day: date, ...quorl, basicSettingsType: flavour }),
      ask<Pick<DayAnswers, 'workUnits'>>('housekeeping/workUnits.json', { day: date, ...quorl }),
      ask<Pick<DayAnswers, 'workSections'>>('housekeeping/workSections.json', quorl),
      ask<Pick<DayAnswers, 'settingGroups'>>('housekeeping/settingGroup/getAll', quorl),
    ])
    return { workList, workUnits, workSections, settingGroups }
  }

  async function readPeople(quorl: { quorlID: unknown }, date: string, { workList }: RoomAnswers) {
    const users = [...new Set(workList.map(({ userID }) => userID))].filter(ID => Number(ID))
    const [{ workStatusChanges }, { result }] = await Promise.all([
      ask<Pick<DayAnswers, 'workStatusChanges'>>('housekeeping/workStatusChange.json', {
        startTime: date,
        ...quorl,
        routineGroup: group.value,
        count: 'all',
        sort: 'time_ASC',
      }).catch(orMissing(lang.t('Error loading activity stream', 'housekeeping'))),
      ask<{ result: DayAnswers['workTimes'] }>('workTime/workTimeAll.json', {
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
    const own = ++latest
    const isLatest = () => own === latest
    const quorl = { quorlID: quorlID.value }
    const date = getDateText(onDay(day.value), '', true)
    const known = answers.value
    try {
      const rooms = await readRooms(quorl, date)
      if (!isLatest()) return
      let people: PeopleAnswers = known ?? { workStatusChanges: [], workTimes: {} }
      // At first the rooms needn't wait for the people. Later, both change at once.
      if (!known) answers.value = { ...rooms, ...people, key: keyNow() }
      let missing: unknown
      try {
        await groupKnown()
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
    // Another group only asks for what its people did.
    if (placeOf(key) !== placeOf(before)) {
      answers.value = undefined
      failed.value = undefined
    } else if (before?.endsWith(' ')) return
    void reload()
  })
  if (placeOf(answers.value?.key) !== placeOf(keyNow())) answers.value = undefined
  whenOnlineAgain(() => failed.value && reload())
  staysFresh(reload, isWork)
  void reload()
  return { failed, reload }
}

/** Which part could not be read, and why. */
export const missingText = (failure: unknown) => (failure instanceof MissingPart ? failure.message : undefined)
export const reasonOf = (failure: unknown) => (failure instanceof MissingPart ? failure.reason : failure)
