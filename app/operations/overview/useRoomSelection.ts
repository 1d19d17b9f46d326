import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { SelectionAction } from '@/ui/list/listDescription.ts'
import { useSelection } from '@/ui/list/useSelection.ts'
import { groupBy } from '@api/groupBy.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { isFinished } from '@api/operations/works/steps.ts'
import { mdiAccountArrowRight, mdiBedOutline } from '@mdi/js'
import { computed, type Ref } from 'vue'
import { reassignWorks } from '../reassignWorks.ts'
import { changeRoomStatus } from '../roomStatus.ts'
import type { HotelDay } from '../useHotelDay.ts'
import type { OverviewRoomRow } from './dayModel.ts'

/**
 * Returns the user whose list contains this row, or 0 for the list of unassigned work. Undefined if the row means the
 * same in every list.
 */
function listUserOf(row?: OverviewRoomRow) {
  // Only rows in the list of the whole hotel have `housekeepingWork` or `inspectionWork`. Other rows belong to one
  // user's list.
  const { housekeepingWork, inspectionWork, frontendWork: work } = row ?? {}
  const isShared = work?.routineType === 'housekeeping' || work?.routineType === 'inspection'
  return isShared && !housekeepingWork && !inspectionWork ? Number(work.userID) : undefined
}

/**
 * Selects several rooms in the overview, for actions on all of them.
 *
 * A room can be in several lists, and stands for different work in each. If Ann cleans room 101 and Ben inspects it,
 * "Assign" reassigns:
 *
 * | Room 101 was selected in | Work                                                              |
 * | ------------------------ | ----------------------------------------------------------------- |
 * | all rooms                | what comes next: the cleaning, or the inspection if it is cleaned |
 * | Ann's list               | all that Ann still has to do there: the cleaning                  |
 * | Ben's list               | the inspection, even if the room isn't cleaned yet                |
 * | unassigned work          | what comes next, unless somebody has taken it on in the meantime  |
 *
 * The selection contains each room once, with the list in which it was tapped last. Selected in Ann's list, it is also
 * marked among all rooms, but not in Ben's list. Tapped there, too, it is selected for Ben instead of Ann.
 *
 * Assets, and rooms with other work such as an evening service, mean the same in every list.
 */
export function useRoomSelection({ flavour, config, isToday }: HotelDay, rooms: Readonly<Ref<OverviewRoomRow[]>>) {
  const selection = useSelection(rooms, row => (flavour === 'ppm' ? row.key : String(row.unitID)))

  /** Returns the works that a selected room stands for: see the table above. */
  function worksIn(row: OverviewRoomRow): WorkGroup[] {
    const works = new Set([row.housekeepingWork, row.inspectionWork, row.frontendWork])
    const openWorks = [...works].flatMap(work =>
      work && !isFinished(work.workStatus) && work.workStatus !== 'inactive' ? work : [],
    )
    const listUser = listUserOf(selection.tappedItem(row))
    // If somebody has taken on unassigned work in the meantime, they keep it.
    return (listUser ? openWorks : openWorks.slice(0, 1)).filter(
      ({ userID }) => listUser === undefined || Number(userID) === listUser,
    )
  }

  function isTicked(row: OverviewRoomRow) {
    const [listUser, tappedUser] = [listUserOf(row), listUserOf(selection.tappedItem(row))]
    return selection.has(row) && (listUser === undefined || tappedUser === undefined || listUser === tappedUser)
  }
  /**
   * Selects or deselects a room. A room that was selected in another user's list is now selected in the tapped list
   * instead.
   */
  function toggle(row: OverviewRoomRow) {
    const isOff = !isTicked(row)
    if (selection.has(row)) selection.toggle(row)
    if (isOff) selection.toggle(row)
  }

  async function assign(rows: OverviewRoomRow[]) {
    const works = groupBy(rows.flatMap(worksIn), ({ routineID }) => routineID)
    const headline = lang.t('Assign', 'housekeeping')
    if (!works.size) {
      await confirmModal.showMessage({ headline, text: lang.t('There is nothing to do on this day.', 'housekeeping') })
      return false
    }
    const nameOf = ([routineID, own]: [unknown, WorkGroup[]]) =>
      `${config.value!.getRoutineByID(routineID as number)?.name} (${own.length})`
    const selectedWorks =
      works.size > 1
        ? await chooseOption(
            headline,
            [...works].map(one => ({ value: one[1], text: nameOf(one) })),
          )
        : [...works.values()][0]
    return selectedWorks ? reassignWorks(selectedWorks, headline, flavour, config.value!) : false
  }

  async function setStatus(rows: OverviewRoomRow[]) {
    const units = rows.map(({ unitID }) => unitID)
    return Boolean(await changeRoomStatus(units, config.value!))
  }

  const actions = computed((): SelectionAction<OverviewRoomRow>[] => {
    const assignAction = { text: lang.t('Assign', 'housekeeping'), icon: mdiAccountArrowRight, run: assign }
    if (flavour !== 'housekeeping' || !isToday.value) return [assignAction]
    const statusAction = { text: lang.t('Room status', 'housekeeping'), icon: mdiBedOutline, run: setStatus }
    const works = selection.chosen.value.flatMap(worksIn)
    // Put "Assign" first if nobody has this work yet.
    return works.length && works.every(({ userID }) => !Number(userID))
      ? [assignAction, statusAction]
      : [statusAction, assignAction]
  })

  return {
    selection,
    actions,
    /** Returns whether a room is selected. Undefined while the user isn't selecting rooms. */
    isTicked: computed(() => (selection.isOn.value ? isTicked : undefined)),
    toggle,
    /** Selects all of these rooms, or none if all are selected already. */
    toggleAll(rows: OverviewRoomRow[]) {
      const missing = rows.filter(row => !isTicked(row))
      for (const row of missing.length ? missing : rows) toggle(row)
    },
  }
}
