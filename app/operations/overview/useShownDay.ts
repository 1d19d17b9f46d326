import { afterPaint } from '@/core/afterPaint.ts'
import { sameId } from '@/core/text.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { ref, watch } from 'vue'
import { overviewQuorls } from '../flavours.ts'
import { useHotelDay } from '../useHotelDay.ts'
import { overviewFilters } from './overviewFilters.ts'
import { emptyFilter } from './overviewMemory.ts'
import type { OverviewType } from './overviewTypes.ts'
import { useOverview } from './useOverview.ts'
import { useRoomActions } from './useRoomActions.ts'

/** State of the overview of a day, shared by its phone and desktop layouts. */
export function useShownDay(flavour: Flavour) {
  const hotelDay = useHotelDay(flavour, overviewQuorls)
  const { config, go, quorlID } = hotelDay
  const overview = useOverview(hotelDay)
  const { types, type, answers, filter, memory } = overview

  // Each hotel has its own room types, users and names of states, and some don't know their guests. So the filters of
  // another hotel could hide all rooms. If the user returns to this page, the hotel may have been changed on another one.
  function resetFiltersOfOtherHotel() {
    if (sameId(memory.quorlID, quorlID.value)) return
    memory.quorlID = quorlID.value
    Object.assign(filter, emptyFilter())
  }
  watch(quorlID, resetFiltersOfOtherHotel, { immediate: true })

  /**
   * The view that is rendered. It follows the selected tab after the next paint, so that the tab reacts immediately.
   */
  const view = ref(type.value)
  watch(type, async () => {
    await afterPaint()
    view.value = type.value
  })

  /** Opens a view. For the view by user, the user first selects a group of workflows, if there are several. */
  async function show(key: OverviewType) {
    const steps = config.value?.dailySteps ?? []
    const needsGroup = key === 'user' && steps.length > 1
    if (!needsGroup) {
      void go({ overviewType: key, group: undefined })
      return
    }
    const headline = types.value.find(viewType => viewType.key === key)!.name
    const group = await chooseOption(
      headline,
      steps.map(step => ({ value: step.group, text: step.name })),
    )
    if (group) void go({ overviewType: key, group })
  }

  const actions = useRoomActions(hotelDay, overview)
  return {
    ...overview,
    ...actions,
    hotelDay,
    filters: overviewFilters(hotelDay, filter, () => ({
      config: config.value,
      settingGroups: answers.value?.settingGroups ?? [],
    })),
    view,
    show,
    /**
     * Starts selecting rooms. This is only possible in views that show rooms as tiles, so other views are left first.
     */
    async startSelection() {
      if (view.value === 'room' || view.value === 'timeline') await show(types.value[0]!.key)
      actions.selection.start()
    },
  }
}

export type ShownDay = ReturnType<typeof useShownDay>
