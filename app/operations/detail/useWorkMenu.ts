import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import { hasValue, type Answer, type Id } from '@api/common.ts'
import { parseDay } from '@api/time/days.ts'
import type { HousekeepingLabel } from '@api/operations/works/labels.ts'
import type { WorkStep } from '@api/operations/works/steps.ts'
import {
  mdiAccountArrowRight,
  mdiAccountOff,
  mdiBedOutline,
  mdiBellOffOutline,
  mdiBellOutline,
  mdiBroom,
  mdiDoorClosedLock,
  mdiPlus,
  mdiTagMinusOutline,
  mdiTagMultipleOutline,
  mdiTagPlusOutline,
} from '@mdi/js'
import { computed } from 'vue'
import { labelIDsOf } from '../workTexts.ts'
import { flavourPath } from '../flavours.ts'
import { minibarOfRoom } from '../minibar/minibarMenu.ts'
import { reassignWorks } from '../reassignWorks.ts'
import { changeRoomStatus } from '../roomStatus.ts'
import { createEntry, reportOffers } from './reportFromRoom.ts'
import { arrangeSteps, stepText } from './stepTexts.ts'
import type { ShownWork } from './useWork.ts'
import type { useWorkSteps } from './useWorkSteps.ts'
import { withLabels } from './workChecklists.ts'

/** A button for a single label, which adds the label to the work or removes it. */
export interface LabelButton {
  label: HousekeepingLabel
  text: string
  isOn: boolean
}

const stepIcons: Partial<Record<WorkStep, string>> = { delay: mdiDoorClosedLock, remove_dnd: mdiDoorClosedLock }

/** The "More" menu of a work, with everything except the steps that have their own buttons. */
export function useWorkMenu(shown: ShownWork, { showError, take, steps }: ReturnType<typeof useWorkSteps>) {
  const { work, answer, config, flavour, mayManage, isOwn, isObserver, isOver, reload } = shown
  /**
   * Not shared with the steps, such as "Start" or "Done": on a bad connection, saving a label must not block finishing
   * the room.
   */
  const { busy, run } = useBusy(showError)

  /** Sends a change and reloads the work. */
  const change = (path: string, body: object = {}) =>
    run(async () => {
      await ajax(path).change<Answer>(body)
      await reload(true)
    })

  const assignLabels = (switched: Map<Id, boolean>) =>
    ajax('housekeeping/work/assignLabels').change<Answer>({
      workID: work.value!.ID,
      works: withLabels(work.value!, switched),
    })

  const labelButtons = computed((): LabelButton[] => {
    const { activateableLabels = [], deactivateableLabels = [] } = answer.value ?? {}
    return [
      ...activateableLabels.map(label => ({
        label,
        isOn: false,
        text: label.options.activateButtonText || lang.t('Add: %name', 'housekeeping', { '%name': label.name }),
      })),
      ...deactivateableLabels.map(label => ({
        label,
        isOn: true,
        text: label.options.deactivateButtonText || lang.t('Remove: %name', 'housekeeping', { '%name': label.name }),
      })),
    ]
  })
  const switchLabel = ({ label, isOn }: LabelButton) =>
    run(async () => {
      await assignLabels(new Map([[label.ID, !isOn]]))
      await reload(true)
    })

  /** Labels that a manager may add or remove. Labels from the reservation system can't be changed here. */
  const switchableLabels = computed(() => {
    const works = work.value?.works ?? {}
    const allowed = Object.values(works).flatMap(({ workSetting }) => workSetting?.labelSettings ?? [])
    // Labels that the room already has are offered, too, so that the user can remove them, even if they can't be added
    // now.
    const IDs = [...allowed.map(({ labelID }) => labelID), ...labelIDsOf({ works })]
    const labels = config.value?.labels ?? []
    return labels.filter(({ ID, createrType }) => createrType !== 'apiCustomer' && IDs.some(one => sameId(one, ID)))
  })
  function chooseLabels() {
    const on = labelIDsOf(work.value!)
    const isAmong = (IDs: Id[], ID: Id) => IDs.some(one => sameId(one, ID))
    const labels = switchableLabels.value
    openDialog(() => import('./LabelsModal.vue'), {
      labels,
      on: labels.flatMap(({ ID }) => (isAmong(on, ID) ? [ID] : [])),
      async save(chosen) {
        const switched = labels.filter(({ ID }) => isAmong(on, ID) !== isAmong(chosen, ID))
        const response = await assignLabels(new Map(switched.map(({ ID }) => [ID, isAmong(chosen, ID)])))
        void reload(true)
        return response
      },
    })
  }

  const passOn = () =>
    run(async () => {
      const { reassignToID, followUpWork } = work.value!
      const target = hasValue(reassignToID) && followUpWork ? followUpWork : work.value!
      const headline = lang.t('Pass on to', 'housekeeping')
      if (await reassignWorks([target], headline, flavour, config.value!)) await reload(true)
    })

  const changeStatus = () =>
    run(async () => {
      const { ID, workUnit } = work.value!
      const response = await changeRoomStatus([workUnit.ID], config.value!, ID)
      if (!response) return
      // Show the new work if the server has created one: for example, a user who only brought a cot now has to clean
      // the room.
      if (hasValue(response.newWorkCreated) && !sameId(response.newWorkCreated, ID)) {
        await router.push(`${flavourPath(flavour)}/detail/${response.newWorkCreated}`)
      } else await reload(true)
    })

  const isToday = computed(() => parseDay(work.value?.date) === today(work.value?.quorlID))

  const managerItems = (): (MoreItem | false)[] => [
    !isOver.value && { text: lang.t('Pass on', 'housekeeping'), icon: mdiAccountArrowRight, run: passOn },
    switchableLabels.value.length > 0 && {
      text: lang.t('Labels', 'housekeeping'),
      icon: mdiTagMultipleOutline,
      run: chooseLabels,
    },
    flavour === 'housekeeping' &&
      isToday.value && {
        text: lang.t('Change room status', 'housekeeping'),
        icon: mdiBedOutline,
        run: changeStatus,
      },
  ]

  const items = computed((): MoreItem[] => {
    const shownWork = work.value
    if (!shownWork || !config.value) return []
    const mayUnassign = flavour === 'ppm' && hasValue(shownWork.userID) && (mayManage.value || isOwn.value)
    return [
      ...arrangeSteps(steps.value).others.map(step => ({
        text: stepText(step, shownWork),
        icon: stepIcons[step] ?? mdiBroom,
        run: () => take(step),
      })),
      ...labelButtons.value
        .filter(({ label }) => label.role !== 'rush')
        .map(button => ({
          text: button.text,
          icon: button.isOn ? mdiTagMinusOutline : mdiTagPlusOutline,
          run: () => switchLabel(button),
        })),
      ...reportOffers(shownWork.quorlID)
        .slice(2)
        .map(({ type, text }) => ({ text, icon: mdiPlus, run: () => createEntry(type, shownWork) })),
      ...(mayManage.value ? managerItems() : []),
      mayUnassign && {
        text: isOwn.value ? lang.t('Give back', 'housekeeping') : lang.t('Take back', 'housekeeping'),
        icon: mdiAccountOff,
        run: () => change(`housekeeping/workGroups/${shownWork.ID}/unassign`),
      },
      {
        ...(isObserver.value
          ? { text: lang.t('Disable notifications', 'tasks'), icon: mdiBellOffOutline }
          : { text: lang.t('Observe', 'housekeeping'), icon: mdiBellOutline }),
        run: () => change('housekeeping/work/observe', { workID: shownWork.ID, observe: !isObserver.value }),
      },
    ].filter(item => item !== false)
  })

  return {
    items,
    /** Buttons for urgent labels. They are on the page and not in the menu, since somebody is waiting for the room. */
    rushButtons: computed(() => labelButtons.value.filter(({ label }) => label.role === 'rush' && !isOver.value)),
    switchLabel,
    /**
     * Menu items for the room's minibar. The page also shows them as buttons, since guests use the minibar in nearly
     * every room.
     */
    minibar: computed(() =>
      work.value && answer.value?.hasMinibar ? minibarOfRoom(work.value.quorlID, work.value.workUnit) : [],
    ),
    isSwitching: busy,
  }
}
