import { afterPaint } from '@/core/afterPaint.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { ref, watch } from 'vue'
import { overviewQuorls } from '../flavours.ts'
import { useWorksPlace } from '../useWorksPlace.ts'
import { overviewFilters } from './overviewFilters.ts'
import type { OverviewType } from './overviewTypes.ts'
import { useOverview } from './useOverview.ts'
import { useRoomActions } from './useRoomActions.ts'

/** A day's work as its supervisor sees it and works with it, on a phone and at a desk. */
export function useShownDay(flavour: Flavour) {
  const place = useWorksPlace(flavour, overviewQuorls)
  const { house, go } = place
  const overview = useOverview(place)
  const { types, type, answers, filter } = overview

  /** The tab changes at once, and what it leads to follows. */
  const view = ref(type.value)
  watch(type, async () => {
    await afterPaint()
    view.value = type.value
  })

  /** Who works in several groups of routines chooses whose people she wants to see. */
  async function show(key: OverviewType) {
    const steps = house.value?.dailySteps ?? []
    let group: string | undefined
    if (key === 'user' && steps.length > 1) {
      group = await choose(
        types.value.find(one => one.key === key)!.name,
        steps.map(one => ({ value: one.group, text: one.name })),
      )
      if (!group) return
    }
    void go({ overviewType: key, group })
  }

  const actions = useRoomActions(place, overview)
  return {
    ...overview,
    ...actions,
    place,
    filters: overviewFilters(place, filter, () => ({
      house: house.value,
      settingGroups: answers.value?.settingGroups ?? [],
    })),
    view,
    show,
    /** Rooms can be ticked where they stand side by side. */
    async startSelection() {
      if (view.value === 'room' || view.value === 'timeline') await show(types.value[0]!.key)
      actions.selection.start()
    },
  }
}

export type ShownDay = ReturnType<typeof useShownDay>
