import { ajax } from '@/core/requests/ajax.ts'
import { includesId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Answer, Id } from '@api/common.ts'
import type { HousekeepingLabel } from '@api/operations/works/labels.ts'
import { computed } from 'vue'
import { labelIDsOf } from '../workTexts.ts'
import type { ShownWork } from './useWork.ts'
import { withLabels } from './workChecklists.ts'

/** A button for a single label, which adds the label to the work or removes it. */
export interface LabelButton {
  label: HousekeepingLabel
  text: string
  /** Whether the work has the label, so that the button removes it. */
  isOn: boolean
}

/** Lets users add labels to a work, and remove them. */
export function useWorkLabels({ work, answer, config, reload }: ShownWork) {
  /** Saves which labels were added (true) or removed (false). */
  const saveLabels = (changedLabels: Map<Id, boolean>) =>
    ajax('housekeeping/work/assignLabels').change<Answer>({
      workID: work.value!.ID,
      works: withLabels(work.value!, changedLabels),
    })

  const labelButtons = computed((): LabelButton[] => {
    const { activateableLabels = [], deactivateableLabels = [] } = answer.value ?? {}
    return [...activateableLabels.map(addButton), ...deactivateableLabels.map(removeButton)]
  })

  async function switchLabel({ label, isOn }: LabelButton) {
    await saveLabels(new Map([[label.ID, !isOn]]))
    await reload(true)
  }

  /** Labels that a manager may add or remove. Labels from the reservation system can't be changed here. */
  const switchableLabels = computed(() => {
    const works = work.value?.works ?? {}
    const addableIDs = Object.values(works).flatMap(({ workSetting }) =>
      (workSetting?.labelSettings ?? []).map(({ labelID }) => labelID),
    )
    // Labels that the room already has are offered, too, so that the user can remove them, even if they can't be added
    // now.
    const offeredIDs = [...addableIDs, ...labelIDsOf({ works })]
    const labels = config.value?.labels ?? []
    return labels.filter(({ ID, createrType }) => createrType !== 'apiCustomer' && includesId(offeredIDs, ID))
  })

  function openLabelsDialog() {
    const labels = switchableLabels.value
    const labelIDs = labels.map(({ ID }) => ID)
    const previousIDs = labelIDsOf(work.value!)
    openDialog(() => import('./LabelsModal.vue'), {
      labels,
      selectedIDs: labelIDs.filter(ID => includesId(previousIDs, ID)),
      async save(selectedIDs) {
        const changedIDs = labelIDs.filter(ID => includesId(previousIDs, ID) !== includesId(selectedIDs, ID))
        const response = await saveLabels(new Map(changedIDs.map(ID => [ID, includesId(selectedIDs, ID)])))
        void reload(true)
        return response
      },
    })
  }

  return { labelButtons, switchLabel, switchableLabels, openLabelsDialog }
}

const addButton = (label: HousekeepingLabel): LabelButton => ({
  label,
  isOn: false,
  text: label.options.activateButtonText || lang.t('Add: %name', 'housekeeping', { '%name': label.name }),
})

const removeButton = (label: HousekeepingLabel): LabelButton => ({
  label,
  isOn: true,
  text: label.options.deactivateButtonText || lang.t('Remove: %name', 'housekeeping', { '%name': label.name }),
})
