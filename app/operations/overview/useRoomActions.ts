import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { Id } from '@api/common.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { isFinished } from '@api/operations/works/steps.ts'
import { computed } from 'vue'
import { mayInQuorl } from '../flavours.ts'
import { passOnWorks } from '../passOn.ts'
import { etaToString } from '../qvFinishSetup.ts'
import { changeRoomStatus } from '../roomStatus.ts'
import type { WorksPlace } from '../useWorksPlace.ts'
import type { OverviewRoomRow } from './dayModel.ts'
import { openWorkDetailModal } from './openWork.ts'
import type { useOverview } from './useOverview.ts'
import { useRoomSelection } from './useRoomSelection.ts'

/** What a supervisor does with the rooms of her day: she looks into one, gives it to somebody, or ticks several. */
export function useRoomActions(
  place: WorksPlace,
  { model, answers, keeps, memory, nameOf, reload }: ReturnType<typeof useOverview>,
) {
  const { flavour, quorlID, house, isToday, isOver } = place
  const mayManage = computed(() => mayInQuorl(flavour, quorlID.value, 'manage', 'administrate'))
  /** Whoever got a room of yesterday would look for it today. */
  const mayAssign = computed(() => mayManage.value && !isOver.value)
  const { run } = useBusy()

  const passOn = (work: WorkGroup) =>
    run(async () => {
      const headline = lang.t('%name: who will do it?', 'housekeeping', { '%name': nameOf(work) })
      if (await passOnWorks([work], headline, flavour, house.value!)) await reload()
    })
  const changeStatus = ({ unitID }: OverviewRoomRow) =>
    run(async () => {
      if (await changeRoomStatus([unitID], house.value!)) await reload()
    })

  const left = computed(() => model.value?.rooms.filter(row => !keeps.value || keeps.value(row)) ?? [])
  const selecting = useRoomSelection(place, left)
  const { selection, toggle, toggleAll } = selecting

  function openWork(work: WorkGroup) {
    void openWorkDetailModal(work, {
      workList: answers.value?.workList ?? [],
      house: house.value!,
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
      const { translateSettingConditionToText, translateWorkUnitStatusToText } = house.value!
      const { eta } = workUnit
      const arrival = eta !== undefined && `${translateSettingConditionToText('checkin')} ${etaToString(eta)}`
      const message = {
        headline: lang.labelled(workName, lang.list([translateWorkUnitStatusToText(workUnit), arrival])),
        text: lang.t('There is nothing to do on this day.', 'housekeeping'),
      }
      if (!mayManage.value || !isToday.value) return confirmModal.tell(message)
      if (await confirmModal.ask({ ...message, yes: lang.t('Change room status', 'housekeeping') })) {
        await changeStatus(row)
      }
    },
    /** All that somebody has, or that nobody has; it unfolds below her name. */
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
