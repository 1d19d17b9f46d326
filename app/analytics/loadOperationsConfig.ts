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
export function loadOperationsConfig({ quorlID }: { quorlID: Id }): Promise<OperationsConfig> {
  const scope = effectScope(true)
  const loadedConfig = scope.run(() => {
    const { config, failed } = useOperationsConfig({ quorlID, day: today(), flavour: 'housekeeping' })
    return new Promise<OperationsConfig>(resolve =>
      watch(
        [config, failed],
        () => {
          if (config.value || failed.value) resolve(config.value ?? createDefaultConfig())
        },
        { immediate: true },
      ),
    )
  })!
  return loadedConfig.finally(() => scope.stop())
}
