import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import { hasValue, type Answer } from '@api/common.ts'
import { parseDay } from '@api/time/days.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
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
import { flavourPath } from '../flavours.ts'
import { minibarOfRoom } from '../minibar/minibarMenu.ts'
import { reassignWorks } from '../reassignWorks.ts'
import { changeRoomStatus } from '../roomStatus.ts'
import { createEntry, reportOffers } from './reportFromRoom.ts'
import { arrangeSteps, stepText } from './stepTexts.ts'
import type { ShownWork } from './useWork.ts'
import { useWorkLabels, type LabelButton } from './useWorkLabels.ts'
import type { useWorkSteps } from './useWorkSteps.ts'

const stepIcons: Partial<Record<WorkStep, string>> = { delay: mdiDoorClosedLock, remove_dnd: mdiDoorClosedLock }

/** The "More" menu of a work, with everything except the steps that have their own buttons. */
export function useWorkMenu(loadedWork: ShownWork, { showError, take }: ReturnType<typeof useWorkSteps>) {
  const { work, answer, config, flavour, actions, daysAhead, mayManage, isOwn, reload } = loadedWork
  const isOver = computed(() => daysAhead.value < 0)
  const labels = useWorkLabels(loadedWork)
  /**
   * Not shared with the steps, such as "Start" or "Done": on a bad connection, saving a label must not block finishing
   * the room.
   */
  const { busy, run } = useBusy(showError)
  const switchLabel = (button: LabelButton) => run(() => labels.switchLabel(button))

  /** Sends a change and reloads the work. */
  const change = (path: string, body: object = {}) =>
    run(async () => {
      await ajax(path).change<Answer>(body)
      await reload(true)
    })

  const passOn = () =>
    run(async () => {
      const { reassignToID, followUpWork } = work.value!
      // When the cleaning is finished, its inspection is passed on instead.
      const workToPassOn = hasValue(reassignToID) && followUpWork ? followUpWork : work.value!
      const headline = lang.t('Pass on to', 'housekeeping')
      const isReassigned = await reassignWorks([workToPassOn], headline, flavour, config.value!)
      if (isReassigned) await reload(true)
    })

  const changeStatus = () =>
    run(async () => {
      const { ID, workUnit } = work.value!
      const response = await changeRoomStatus([workUnit.ID], config.value!, ID)
      if (!response) return
      // Show the new work if the server has created one: for example, a user who only brought a cot now has to clean
      // the room.
      const { newWorkCreated: newWorkID } = response
      const hasNewWork = hasValue(newWorkID) && !sameId(newWorkID, ID)
      if (hasNewWork) await router.push(`${flavourPath(flavour)}/detail/${newWorkID}`)
      else await reload(true)
    })

  const stepItems = (shownWork: WorkDetails): MoreItem[] =>
    arrangeSteps(actions.value.steps).others.map(step => ({
      text: stepText(step, shownWork),
      icon: stepIcons[step] ?? mdiBroom,
      run: () => take(step),
    }))

  function labelItems(): MoreItem[] {
    const buttons = labels.labelButtons.value.filter(({ label }) => label.role !== 'rush')
    return buttons.map(button => ({
      text: button.text,
      icon: button.isOn ? mdiTagMinusOutline : mdiTagPlusOutline,
      run: () => switchLabel(button),
    }))
  }

  function managerItems(shownWork: WorkDetails): MoreItem[] {
    const items: MoreItem[] = []
    if (!isOver.value) {
      items.push({ text: lang.t('Pass on', 'housekeeping'), icon: mdiAccountArrowRight, run: passOn })
    }
    if (labels.switchableLabels.value.length) {
      items.push({
        text: lang.t('Labels', 'housekeeping'),
        icon: mdiTagMultipleOutline,
        run: labels.openLabelsDialog,
      })
    }
    const isToday = parseDay(shownWork.date) === today(shownWork.quorlID)
    if (flavour === 'housekeeping' && isToday) {
      items.push({ text: lang.t('Change room status', 'housekeeping'), icon: mdiBedOutline, run: changeStatus })
    }
    return items
  }

  /** Makes the work unassigned, so that others can take it. */
  const unassignItem = ({ ID }: WorkDetails): MoreItem => ({
    text: isOwn.value ? lang.t('Give back', 'housekeeping') : lang.t('Take back', 'housekeeping'),
    icon: mdiAccountOff,
    run: () => change(`housekeeping/workGroups/${ID}/unassign`),
  })

  /** Turns notifications about this work on or off. */
  function observeItem({ ID }: WorkDetails): MoreItem {
    const isObserver = Boolean(answer.value?.ownRole.includes('observer'))
    return {
      text: isObserver ? lang.t('Disable notifications', 'tasks') : lang.t('Observe', 'housekeeping'),
      icon: isObserver ? mdiBellOffOutline : mdiBellOutline,
      run: () => change('housekeeping/work/observe', { workID: ID, observe: !isObserver }),
    }
  }

  const items = computed((): MoreItem[] => {
    const shownWork = work.value
    if (!shownWork || !config.value) return []
    const shownItems = [...stepItems(shownWork), ...labelItems(), ...reportItems(shownWork)]
    if (mayManage.value) shownItems.push(...managerItems(shownWork))
    const isAssignedMaintenance = flavour === 'ppm' && hasValue(shownWork.userID)
    if (isAssignedMaintenance && (mayManage.value || isOwn.value)) shownItems.push(unassignItem(shownWork))
    shownItems.push(observeItem(shownWork))
    return shownItems
  })

  return {
    items,
    /** Buttons for urgent labels. They are on the page and not in the menu, since somebody is waiting for the room. */
    rushButtons: computed(() => {
      if (isOver.value) return []
      return labels.labelButtons.value.filter(({ label }) => label.role === 'rush')
    }),
    switchLabel,
    /**
     * Menu items for the room's minibar. The page also shows them as buttons, since guests use the minibar in nearly
     * every room.
     */
    minibar: computed(() => {
      if (!work.value || !answer.value?.hasMinibar) return []
      return minibarOfRoom(work.value.quorlID, work.value.workUnit)
    }),
    isSwitching: busy,
  }
}

/** Menu items that create an entry about the room. The page shows the first two as buttons. */
const reportItems = (work: WorkDetails): MoreItem[] =>
  reportOffers(work.quorlID)
    .slice(2)
    .map(({ type, text }) => ({ text, icon: mdiPlus, run: () => createEntry(type, work) }))
