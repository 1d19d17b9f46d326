import { today } from '@/core/timeZones/today.ts'
import { createOperationsConfig, useOperationsConfig, type OperationsConfig } from '@/operations/qvFinishSetup.ts'
import type { Id } from '@api/common.ts'
import { defaultColors } from '@api/operations/works/colors.ts'
import { effectScope, watch } from 'vue'

/** The default wording and colours, for users who can see a hotel's metrics without being a member. */
const createDefaultConfig = () =>
  createOperationsConfig({
    success: true,
    oneTimeSetupSteps: [],
    dailySetupSteps: [],
    settings: { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '' },
    defaultColors,
    routines: [{ ID: 0, type: 'inspection', name: '', enabled: '1', group: '', followUpID: 0 }],
    labels: [],
  })

/** Loads the hotel's wording and colours for rooms, or the defaults if that fails. */
export async function loadOperationsConfig({ quorlID }: { quorlID: Id }): Promise<OperationsConfig> {
  // The composable needs a scope. It ends as soon as the data is here.
  const scope = effectScope(true)
  try {
    return await scope.run(() => firstConfig(quorlID))!
  } finally {
    scope.stop()
  }
}

/** Resolves when the configuration is loaded, or has failed to load. */
function firstConfig(quorlID: Id): Promise<OperationsConfig> {
  const { config, failed } = useOperationsConfig({ quorlID, day: today(), flavour: 'housekeeping' })
  return new Promise(resolve => {
    watch(
      [config, failed],
      () => {
        if (config.value) resolve(config.value)
        else if (failed.value) resolve(createDefaultConfig())
      },
      { immediate: true },
    )
  })
}
