import { today } from '@/core/timeZones/today.ts'
import { houseOf, useHouse, type House } from '@/operations/qvFinishSetup.ts'
import type { Id } from '@api/common.ts'
import { defaultColors } from '@api/operations/works/colors.ts'
import { effectScope, watch } from 'vue'

/** Whoever sees a hotel's figures need not work there: then they are told in the usual words and colours. */
const usualHouse = () =>
  houseOf({
    success: true,
    oneTimeSetupSteps: [],
    dailySetupSteps: [],
    settings: { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '' },
    defaultColors,
    routines: [{ ID: 0, type: 'inspection', name: '', enabled: '1', group: '', followUpID: 0 }],
    labels: [],
  })

/** How a hotel speaks of its rooms. */
export function houseOfChart({ quorlID }: { quorlID: Id }): Promise<House> {
  const asking = effectScope(true)
  const answer = asking.run(() => {
    const { house, failed } = useHouse({ quorlID, day: today(), flavour: 'housekeeping' })
    return new Promise<House>(resolve =>
      watch(
        [house, failed],
        () => {
          if (house.value || failed.value) resolve(house.value ?? usualHouse())
        },
        { immediate: true },
      ),
    )
  })!
  return answer.finally(() => asking.stop())
}
