import { toSeconds } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { timezoneIn, today } from '@/core/timeZones/today.ts'
import { hasValue } from '@/core/text.ts'
import { useClock } from '@/ui/clock.ts'
import { localTime } from '@api/time/localTime.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { computed } from 'vue'
import type { HotelDay } from '../useHotelDay.ts'
import { unitName } from '../workTexts.ts'
import { buildDay, roomFilter, type DayAnswers } from './dayModel.ts'
import { restoreOverview } from './overviewMemory.ts'
import { overviewTypes, selectedStepGroup, type OverviewType } from './overviewTypes.ts'
import { timelineOf } from './timeline/timeline.ts'
import { useDay } from './useDay.ts'

const isOn = (value: unknown) => hasValue(value) && value !== 'false'

/** State of the overview page: the selected day, its data, the view and the filters. */
export function useOverview(hotelDay: HotelDay) {
  const { flavour, config, query, day, isToday, quorlID } = hotelDay
  const memory = restoreOverview(flavour)
  const { answers, filter } = memory

  const types = computed(() => overviewTypes(flavour, config.value))
  const type = computed(
    (): OverviewType =>
      types.value.find(({ key }) => key === query.value.overviewType)?.key ?? (flavour === 'ppm' ? 'task' : 'user'),
  )
  const step = computed(() => config.value && selectedStepGroup(config.value, query.value.group as string | undefined))
  const group = computed(() => config.value && (step.value?.group ?? ''))
  const resource = useDay(hotelDay, group, answers)

  const now = useClock()
  const seconds = computed(() => (isToday.value ? Math.round(now.value / 1000) : undefined))
  const minutes = computed(
    () => seconds.value && Math.floor(localTime(seconds.value, timezoneIn(quorlID.value)).seconds / 60),
  )

  /** Separate refs, so that the rooms aren't rendered again when only the users' activity has been loaded. */
  const part = <Name extends keyof DayAnswers>(name: Name) => computed(() => answers.value?.[name])
  const [workList, workUnits, workSections] = [part('workList'), part('workUnits'), part('workSections')]
  const model = computed(() => {
    if (!workList.value || !config.value) return undefined
    const { basicSettings, inspects } = config.value
    return buildDay(
      { workList: workList.value, workUnits: workUnits.value!, workSections: workSections.value! },
      {
        flavour,
        routineIDs: step.value?.involvedRoutines ?? [],
        inspects,
        assignsAhead: !isOn(basicSettings.deactivateWorkAllocation),
        showUnassigned: isOn(basicSettings.showUnassignedInOverview),
        ahead: day.value - today(quorlID.value),
        settings: basicSettings,
        nameOf: unitName,
      },
    )
  })
  const breaks = computed(() =>
    Object.values(answers.value?.workTimes ?? {})
      .flat()
      .filter(({ type }) => type === 'pause'),
  )
  const timeline = computed(
    () =>
      answers.value &&
      timelineOf({
        statusChanges: answers.value.workStatusChanges,
        breaks: breaks.value,
        now: seconds.value ?? toSeconds(dayToDate(day.value + 1)),
        isToday: isToday.value,
      }),
  )
  return {
    ...resource,
    memory,
    filter,
    types,
    type,
    step,
    answers,
    model,
    timeline,
    /** Breaks in progress, by user ID. */
    resting: computed(
      () => new Map(breaks.value.filter(({ endTime }) => !endTime).map(one => [String(one.userID), one])),
    ),
    /** The current time, in Unix seconds and in minutes after midnight. Undefined if the selected day isn't today. */
    now: seconds,
    minutes,
    /** Tests whether a room passes the filters. Undefined if there are none. */
    passesFilter: computed(() => roomFilter(filter, answers.value?.settingGroups ?? [])),
    /** Like `passesFilter`, for the rooms in users' lists: ignores the selected state and user. */
    passesUserFilter: computed(() =>
      roomFilter({ ...filter, states: undefined, userID: undefined }, answers.value?.settingGroups ?? []),
    ),
    nameOf: (work: WorkGroup) => unitName(work.workUnit),
  }
}
