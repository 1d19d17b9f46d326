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
      const isReassigned = await reassignWorks([work], headline, flavour, config.value!)
      if (isReassigned) await reload()
    })
  const changeStatus = ({ unitID }: OverviewRoomRow) =>
    run(async () => {
      const response = await changeRoomStatus([unitID], config.value!)
      if (response) await reload()
    })

  const filteredRooms = computed(() => {
    const rooms = model.value?.rooms ?? []
    return passesFilter.value ? rooms.filter(passesFilter.value) : rooms
  })
  const roomSelection = useRoomSelection(hotelDay, filteredRooms)
  const { selection, toggle, toggleAll } = roomSelection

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

  /** Shows the status of a room without work. Managers can change it, but only today. */
  async function showRoomStatus(row: OverviewRoomRow) {
    const { workName, workUnit } = row
    const { translateSettingConditionToText, translateWorkUnitStatusToText } = config.value!
    const facts = [translateWorkUnitStatusToText(workUnit)]
    if (workUnit.eta !== undefined) {
      facts.push(`${translateSettingConditionToText('checkin')} ${etaToString(workUnit.eta)}`)
    }
    const message = {
      headline: lang.labelled(workName, lang.list(facts)),
      text: lang.t('Nothing to do on this day.', 'housekeeping'),
    }
    if (!mayManage.value || !isToday.value) return confirmModal.showMessage(message)
    const wantsChange = await confirmModal.ask({ ...message, yes: lang.t('Change room status', 'housekeeping') })
    if (wantsChange) await changeStatus(row)
  }

  return {
    ...roomSelection,
    mayAssign,
    openWork,
    async openRoom(row: OverviewRoomRow) {
      if (selection.isOn.value) return toggle(row)
      if (row.frontendWork) return openWork(row.frontendWork)
      return showRoomStatus(row)
    },
    /** Selects all rooms of a user, or all unassigned rooms if `userID` is 0, and expands that section. */
    tickRoomsOf(userID: Id) {
      const sections = model.value?.people ?? []
      const rooms = sections.flatMap(({ users, unassignedWork }) => {
        if (!userID) return unassignedWork
        return users.find(user => user.userID === userID)?.rooms ?? []
      })
      toggleAll(rooms)
      memory.unfolded.add(userID)
    },
  }
}
