/*
 * Combines the operations configuration, the labels and the setting groups into one context for
 * editing labels. The three load independently, and `context` is computed from them, so it follows
 * each reload. Failure and retry are offered for all three together, while `refresh` covers just
 * the two that a change to a label can leave outdated here.
 */
import { ajax } from '@/core/requests/ajax.ts'
import { today } from '@/core/timeZones/today.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import type { Answer, Id } from '@api/common.ts'
import type { LabelList } from '@api/operations/works/labels.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { Routine, SettingGroup } from '@api/operations/works/settings.ts'
import { computed } from 'vue'
import { useOperationsConfig } from '../qvFinishSetup.ts'
import type { LabelContext } from './labelFields.ts'
import { roomTypesOf } from './roomTypes.ts'

/** Loads everything that is needed to edit the labels of a quorl. */
export function useLabelContext(quorlID: Id, flavour: Flavour) {
  const setup = useOperationsConfig({ quorlID, day: today(), flavour })
  const labels = useAsyncData(() =>
    ajax('housekeeping/labels.json').post<LabelList>({ quorlID, basicSettingsType: flavour }),
  )
  const groups = useAsyncData(() =>
    ajax('housekeeping/settingGroup/getAll').post<Answer & { settingGroups: SettingGroup[] }>({
      quorlID,
      basicSettingsType: flavour,
    }),
  )

  const context = computed((): LabelContext | undefined => {
    const config = setup.config.value
    // The context stays undefined until all three have arrived, so users of it never see a partly
    // filled one.
    if (!config || !labels.data.value || !groups.data.value) return undefined
    const { settingGroups } = groups.data.value
    // Cleaning comes first.
    const isCleaning = ({ type }: Routine) => type === 'housekeeping'
    // Two filters keep the given order within both parts and leave the array in `config`
    // untouched: inspection, cleaning A, cleaning B becomes cleaning A, cleaning B, inspection.
    const routines = [...config.routines.filter(isCleaning), ...config.routines.filter(routine => !isCleaning(routine))]
    const roomTypes = roomTypesOf(settingGroups, routines, flavour)
    return { config, settingGroups, labels: labels.data.value.labels, place: { quorlID, flavour, routines, roomTypes } }
  })
  const resources = [setup, labels, groups]
  async function reload() {
    await Promise.all(resources.map(resource => resource.reload()))
  }
  // If several have failed, the first in the order of `resources` is reported.
  const failed = computed(() => resources.map(resource => resource.failed.value).find(Boolean))
  return {
    context,
    resource: { failed, reload },
    /**
     * Reloads the labels and setting groups; call this after a change. The configuration reloads itself, on all pages.
     */
    refresh: () => Promise.all([labels.reload(), groups.reload()]),
  }
}
