import { today } from '@/core/timeZones/today.ts'
import { houseOf, useHouse, type House } from '@/operations/qvFinishSetup.ts'
import type { Id } from '@api/common.ts'
import { defaultColors } from '@api/operations/works/colors.ts'
import { effectScope, watch } from 'vue'

/** The default wording and colours, for users who can see a hotel's metrics without being a member. */
const createDefaultConfig = () =>
  houseOf({
    success: true,
    oneTimeSetupSteps: [],
    dailySetupSteps: [],
    settings: { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '' },
    defaultColors,
    routines: [{ ID: 0, type: 'inspection', name: '', enabled: '1', group: '', followUpID: 0 }],
    labels: [],
  })

/** Loads the hotel's wording and colours for rooms, or the defaults if that fails. */
export function loadOperationsConfig({ quorlID }: { quorlID: Id }): Promise<House> {
  const scope = effectScope(true)
  const loadedConfig = scope.run(() => {
    const { house, failed } = useHouse({ quorlID, day: today(), flavour: 'housekeeping' })
    return new Promise<House>(resolve =>
      watch(
        [house, failed],
        () => {
          if (house.value || failed.value) resolve(house.value ?? createDefaultConfig())
        },
        { immediate: true },
      ),
    )
  })!
  return loadedConfig.finally(() => scope.stop())
}
