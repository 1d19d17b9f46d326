import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { Id } from '@api/common.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { isFinished } from '@api/operations/works/steps.ts'
import { computed } from 'vue'
import { mayInQuorl } from '../flavours.ts'
import { reassignWorks } from '../reassignWorks.ts'
import { etaToString } from '../qvFinishSetup.ts'
import { changeRoomStatus } from '../roomStatus.ts'
import type { HotelDay } from '../useHotelDay.ts'
import type { OverviewRoomRow } from './dayModel.ts'
import { openWorkItem } from './openWorkItem.ts'
import type { useOverview } from './useOverview.ts'
import { useRoomSelection } from './useRoomSelection.ts'

/** Actions of a manager in the overview: open a room, assign it, or select several. */
export function useRoomActions(
  hotelDay: HotelDay,
  { model, answers, passesFilter, memory, nameOf, reload }: ReturnType<typeof useOverview>,
) {
  const { flavour, quorlID, config, isToday, isOver } = hotelDay
  const mayManage = computed(() => mayInQuorl(flavour, quorlID.value, 'manage', 'administrate'))
  /** Work of a past day can't be assigned, since its new assignee would look for it today. */
  const mayAssign = computed(() => mayManage.value && !isOver.value)
  const { run } = useBusy()

  const passOn = (work: WorkGroup) =>
    run(async () => {
      const headline = lang.t('%name: who will do it?', 'housekeeping', { '%name': nameOf(work) })
      if (await reassignWorks([work], headline, flavour, config.value!)) await reload()
    })
  const changeStatus = ({ unitID }: OverviewRoomRow) =>
    run(async () => {
      if (await changeRoomStatus([unitID], config.value!)) await reload()
    })

  const filteredRooms = computed(
    () => model.value?.rooms.filter(row => !passesFilter.value || passesFilter.value(row)) ?? [],
  )
  const selecting = useRoomSelection(hotelDay, filteredRooms)
  const { selection, toggle, toggleAll } = selecting

  function openWork(work: WorkGroup) {
    void openWorkItem(work, {
      workList: answers.value?.workList ?? [],
      config: config.value!,
      flavour,
      name: nameOf(work),
      isToPassOn: mayAssign.value && !Number(work.userID) && !isFinished(work.workStatus),
      passOn,
    })
  }

  return {
    ...selecting,
    mayAssign,
    openWork,
    async openRoom(row: OverviewRoomRow) {
      const { frontendWork, workName, workUnit } = row
      if (selection.isOn.value) return toggle(row)
      if (frontendWork) return openWork(frontendWork)
      const { translateSettingConditionToText, translateWorkUnitStatusToText } = config.value!
      const { eta } = workUnit
      const arrival = eta !== undefined && `${translateSettingConditionToText('checkin')} ${etaToString(eta)}`
      const message = {
        headline: lang.labelled(workName, lang.list([translateWorkUnitStatusToText(workUnit), arrival])),
        text: lang.t('There is nothing to do on this day.', 'housekeeping'),
      }
      if (!mayManage.value || !isToday.value) return confirmModal.showMessage(message)
      if (await confirmModal.ask({ ...message, yes: lang.t('Change room status', 'housekeeping') })) {
        await changeStatus(row)
      }
    },
    /** Selects all rooms of a user, or all unassigned rooms if `userID` is 0, and expands that section. */
    tickRoomsOf(userID: Id) {
      toggleAll(
        (model.value?.people ?? []).flatMap(({ users, unassignedWork }) =>
          userID ? (users.find(one => one.userID === userID)?.rooms ?? []) : unassignedWork,
        ),
      )
      memory.unfolded.add(userID)
    },
  }
}
