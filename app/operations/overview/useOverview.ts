import { toSeconds } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { timezoneIn, today } from '@/core/timeZones/today.ts'
import { hasValue } from '@/core/text.ts'
import { useClock } from '@/ui/clock.ts'
import { localTime } from '@api/time/localTime.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { computed } from 'vue'
import type { WorksPlace } from '../useWorksPlace.ts'
import { unitName } from '../workTexts.ts'
import { buildDay, filterOf, type DayAnswers } from './dayModel.ts'
import { recallOverview } from './overviewMemory.ts'
import { overviewTypes, shownGroup, type OverviewType } from './overviewTypes.ts'
import { timelineOf } from './timeline/timeline.ts'
import { useDay } from './useDay.ts'

const isOn = (value: unknown) => hasValue(value) && value !== 'false'

/** The day that shows, what is known of it, and how it is looked at. */
export function useOverview(place: WorksPlace) {
  const { flavour, house, query, day, isToday, quorlID } = place
  const memory = recallOverview(flavour)
  const { answers, filter } = memory

  const types = computed(() => overviewTypes(flavour, house.value))
  const type = computed(
    (): OverviewType =>
      types.value.find(({ key }) => key === query.value.overviewType)?.key ?? (flavour === 'ppm' ? 'task' : 'user'),
  )
  const step = computed(() => house.value && shownGroup(house.value, query.value.group as string | undefined))
  const group = computed(() => house.value && (step.value?.group ?? ''))
  const reading = useDay(place, group, answers)

  const now = useClock()
  const seconds = computed(() => (isToday.value ? Math.round(now.value / 1000) : undefined))
  const minutes = computed(
    () => seconds.value && Math.floor(localTime(seconds.value, timezoneIn(quorlID.value)).seconds / 60),
  )

  /** The rooms stay as they are when only people's doings arrive. */
  const part = <Name extends keyof DayAnswers>(name: Name) => computed(() => answers.value?.[name])
  const [workList, workUnits, workSections] = [part('workList'), part('workUnits'), part('workSections')]
  const model = computed(() => {
    if (!workList.value || !house.value) return undefined
    const { basicSettings, inspects } = house.value
    return buildDay(
      { workList: workList.value, workUnits: workUnits.value!, workSections: workSections.value! },
      {
        flavour,
        routineIDs: step.value?.involvedRoutines ?? [],
        inspects,
        allots: !isOn(basicSettings.deactivateWorkAllocation),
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
        now: seconds.value ?? toSeconds(onDay(day.value + 1)),
        isToday: isToday.value,
      }),
  )
  return {
    ...reading,
    memory,
    filter,
    types,
    type,
    step,
    answers,
    model,
    timeline,
    /** Who rests now, by person. */
    resting: computed(
      () => new Map(breaks.value.filter(({ endTime }) => !endTime).map(one => [String(one.userID), one])),
    ),
    /** Unix seconds, and the minutes after midnight, where the day is today. */
    now: seconds,
    minutes,
    /** Which rooms the filters leave; nothing where they leave all. */
    keeps: computed(() => filterOf(filter, answers.value?.settingGroups ?? [])),
    /** The same for people's rooms, whom neither the chart nor a chosen person narrows. */
    keepsOfPeople: computed(() =>
      filterOf({ ...filter, states: undefined, userID: undefined }, answers.value?.settingGroups ?? []),
    ),
    nameOf: (work: WorkGroup) => unitName(work.workUnit),
  }
}
