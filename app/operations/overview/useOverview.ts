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
import { buildDay, roomFilter } from './dayModel.ts'
import { restoreOverview } from './overviewMemory.ts'
import { overviewTypes, selectedStepGroup, type OverviewType } from './overviewTypes.ts'
import { timelineOf } from './timeline/timeline.ts'
import { useDay } from './useDay.ts'

/** State of the overview page: the selected day, its data, the view and the filters. */
export function useOverview(hotelDay: HotelDay) {
  const { flavour, config, query, day, isToday, quorlID } = hotelDay
  const memory = restoreOverview(flavour)
  const { answers, filter } = memory

  const types = computed(() => overviewTypes(flavour, config.value))
  const type = computed((): OverviewType => {
    const selectedType = types.value.find(({ key }) => key === query.value.overviewType)?.key
    const defaultType = flavour === 'ppm' ? 'task' : 'user'
    return selectedType ?? defaultType
  })
  const step = computed(() => config.value && selectedStepGroup(config.value, query.value.group as string | undefined))
  /** Key of the selected group of daily steps. Undefined until the configuration is loaded. */
  const group = computed(() => config.value && (step.value?.group ?? ''))
  const resource = useDay(hotelDay, group, answers)

  const clock = useClock()
  const now = computed(() => (isToday.value ? Math.round(clock.value / 1000) : undefined))
  const minutes = computed(() => {
    if (now.value === undefined) return undefined
    return Math.floor(localTime(now.value, timezoneIn(quorlID.value)).seconds / 60)
  })

  // Separate refs, so that the rooms aren't rendered again when only the users' activity has been loaded.
  const workList = computed(() => answers.value?.workList)
  const workUnits = computed(() => answers.value?.workUnits)
  const workSections = computed(() => answers.value?.workSections)
  const model = computed(() => {
    if (!workList.value || !config.value) return undefined
    const { basicSettings, inspects } = config.value
    return buildDay(
      { workList: workList.value, workUnits: workUnits.value!, workSections: workSections.value! },
      {
        flavour,
        routineIDs: step.value?.involvedRoutines ?? [],
        inspects,
        assignsAhead: !hasValue(basicSettings.deactivateWorkAllocation),
        showUnassigned: hasValue(basicSettings.showUnassignedInOverview),
        ahead: day.value - today(quorlID.value),
        settings: basicSettings,
        nameOf: unitName,
      },
    )
  })
  const breaks = computed(() => {
    const workTimes = Object.values(answers.value?.workTimes ?? {}).flat()
    return workTimes.filter(({ type }) => type === 'pause')
  })
  const timeline = computed(() => {
    if (!answers.value) return undefined
    const endOfDay = toSeconds(dayToDate(day.value + 1))
    return timelineOf({
      statusChanges: answers.value.workStatusChanges,
      breaks: breaks.value,
      now: now.value ?? endOfDay,
      isToday: isToday.value,
    })
  })
  /** Breaks in progress, by user ID. */
  const resting = computed(() => {
    const currentBreaks = breaks.value.filter(({ endTime }) => !endTime)
    return new Map(currentBreaks.map(pause => [String(pause.userID), pause]))
  })

  const settingGroups = () => answers.value?.settingGroups ?? []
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
    resting,
    /** The current time, in Unix seconds and in minutes after midnight. Undefined if the selected day isn't today. */
    now,
    minutes,
    /** Tests whether a room passes the filters. Undefined if there are none. */
    passesFilter: computed(() => roomFilter(filter, settingGroups())),
    /** Like `passesFilter`, for the rooms in users' lists: ignores the selected state and user. */
    passesUserFilter: computed(() => roomFilter({ ...filter, states: undefined, userID: undefined }, settingGroups())),
    nameOf: (work: WorkGroup) => unitName(work.workUnit),
  }
}
