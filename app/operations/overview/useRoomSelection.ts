import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { SelectionAction } from '@/ui/list/listDescription.ts'
import { useSelection } from '@/ui/list/useSelection.ts'
import type { Id } from '@api/common.ts'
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
function listUserOf(row?: OverviewRoomRow): number | undefined {
  if (!row?.frontendWork) return undefined
  const { routineType, userID } = row.frontendWork
  // Only cleaning and inspection can be different work in each list.
  if (routineType !== 'housekeeping' && routineType !== 'inspection') return undefined
  // Only rows in the list of the whole hotel have these fields.
  const isOfWholeHotel = row.housekeepingWork || row.inspectionWork
  return isOfWholeHotel ? undefined : Number(userID)
}

/** Whether the work can still be assigned. */
const isOpen = ({ workStatus }: WorkGroup) => !isFinished(workStatus) && workStatus !== 'inactive'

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
    // `frontendWork` is mostly one of the other two: the set contains it once.
    const works = new Set([row.housekeepingWork, row.inspectionWork, row.frontendWork])
    const openWorks = [...works].filter(work => work !== undefined).filter(isOpen)
    const nextWorks = openWorks.slice(0, 1)
    const listUser = listUserOf(selection.tappedItem(row))
    if (listUser === undefined) return nextWorks
    // If somebody has taken on unassigned work in the meantime, they keep it.
    if (listUser === 0) return nextWorks.filter(({ userID }) => Number(userID) === 0)
    return openWorks.filter(({ userID }) => Number(userID) === listUser)
  }

  /** Whether the room is selected in the list that contains this row. */
  function isTicked(row: OverviewRoomRow): boolean {
    if (!selection.has(row)) return false
    const listUser = listUserOf(row)
    const tappedListUser = listUserOf(selection.tappedItem(row))
    const isSameInAllLists = listUser === undefined || tappedListUser === undefined
    return isSameInAllLists || listUser === tappedListUser
  }

  /**
   * Selects or deselects a room. A room that was selected in another user's list is now selected in the tapped list
   * instead.
   */
  function toggle(row: OverviewRoomRow) {
    const shouldSelect = !isTicked(row)
    if (selection.has(row)) selection.toggle(row)
    // Selecting it again stores the tapped row, and so its list.
    if (shouldSelect) selection.toggle(row)
  }

  /** Assigns the work in these rooms. Returns whether anything has changed. */
  async function assign(rows: OverviewRoomRow[]): Promise<boolean> {
    const headline = lang.t('Assign', 'housekeeping')
    const worksByRoutine = groupBy(rows.flatMap(worksIn), ({ routineID }) => routineID)
    if (!worksByRoutine.size) {
      await confirmModal.showMessage({ headline, text: lang.t('Nothing to do on this day.', 'housekeeping') })
      return false
    }
    // Only work of the same routine can be assigned together.
    const works = await chooseRoutine(headline, worksByRoutine)
    if (!works) return false
    return reassignWorks(works, headline, flavour, config.value!)
  }

  /** Returns the works of one routine. Asks the user if there are several. */
  async function chooseRoutine(headline: string, worksByRoutine: Map<Id, WorkGroup[]>) {
    const options = [...worksByRoutine].map(([routineID, works]) => ({
      value: works,
      text: `${config.value!.getRoutineByID(routineID)?.name} (${works.length})`,
    }))
    return options.length > 1 ? chooseOption(headline, options) : options[0]!.value
  }

  /** Changes the status of these rooms. Returns whether the user has selected one. */
  async function setStatus(rows: OverviewRoomRow[]): Promise<boolean> {
    const unitIDs = rows.map(({ unitID }) => unitID)
    const response = await changeRoomStatus(unitIDs, config.value!)
    return Boolean(response)
  }

  const actions = computed((): SelectionAction<OverviewRoomRow>[] => {
    const assignAction = { text: lang.t('Assign', 'housekeeping'), icon: mdiAccountArrowRight, run: assign }
    if (flavour !== 'housekeeping' || !isToday.value) return [assignAction]
    const statusAction = { text: lang.t('Room status', 'housekeeping'), icon: mdiBedOutline, run: setStatus }
    const works = selection.chosen.value.flatMap(worksIn)
    const isUnassigned = works.length > 0 && works.every(({ userID }) => !Number(userID))
    return isUnassigned ? [assignAction, statusAction] : [statusAction, assignAction]
  })

  return {
    selection,
    actions,
    /** Returns whether a room is selected. Undefined while the user isn't selecting rooms. */
    isTicked: computed(() => (selection.isOn.value ? isTicked : undefined)),
    toggle,
    /** Selects all of these rooms, or none if all are selected already. */
    toggleAll(rows: OverviewRoomRow[]) {
      const unselectedRows = rows.filter(row => !isTicked(row))
      const rowsToToggle = unselectedRows.length ? unselectedRows : rows
      rowsToToggle.forEach(toggle)
    },
  }
}
