import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { SeveralAction } from '@/ui/list/listDescription.ts'
import { useSelection } from '@/ui/list/useSelection.ts'
import { groupBy } from '@api/groupBy.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { isFinished } from '@api/operations/works/steps.ts'
import { mdiAccountArrowRight, mdiBedOutline } from '@mdi/js'
import { computed, type Ref } from 'vue'
import { passOnWorks } from '../passOn.ts'
import { changeRoomStatus } from '../roomStatus.ts'
import type { WorksPlace } from '../useWorksPlace.ts'
import type { OverviewRoomRow } from './dayModel.ts'

/**
 * Below somebody's name a room stands for what she has to do there, and not for what a colleague does. Where nobody inspects,
 * as with machines, it is the same everywhere.
 */
function holderOf(row?: OverviewRoomRow) {
  const { housekeepingWork, inspectionWork, frontendWork: work } = row ?? {}
  const isShared = work?.routineType === 'housekeeping' || work?.routineType === 'inspection'
  return isShared && !housekeepingWork && !inspectionWork ? Number(work.userID) : undefined
}

/** The rooms that a supervisor has ticked on her day, and what she can do with all of them. */
export function useRoomSelection({ flavour, house, isToday }: WorksPlace, rooms: Readonly<Ref<OverviewRoomRow[]>>) {
  const selection = useSelection(rooms, row => (flavour === 'ppm' ? row.key : String(row.unitID)))

  /** What is to be done next in a room: first it is cleaned, then inspected. Of a person, all that she still has there. */
  function worksIn(row: OverviewRoomRow): WorkGroup[] {
    const works = new Set([row.housekeepingWork, row.inspectionWork, row.frontendWork])
    const open = [...works].flatMap(work =>
      work && !isFinished(work.workStatus) && work.workStatus !== 'inactive' ? work : [],
    )
    const holder = holderOf(selection.tappedFor(row))
    // Whoever has taken on by now what nobody had keeps it.
    return (holder ? open : open.slice(0, 1)).filter(({ userID }) => holder === undefined || Number(userID) === holder)
  }

  function isTicked(row: OverviewRoomRow) {
    const [holder, tapped] = [holderOf(row), holderOf(selection.tappedFor(row))]
    return selection.has(row) && (holder === undefined || tapped === undefined || holder === tapped)
  }
  /** What was ticked below one name is for the other one from then on. */
  function toggle(row: OverviewRoomRow) {
    const isOff = !isTicked(row)
    if (selection.has(row)) selection.toggle(row)
    if (isOff) selection.toggle(row)
  }

  async function assign(rows: OverviewRoomRow[]) {
    const works = groupBy(rows.flatMap(worksIn), ({ routineID }) => routineID)
    const headline = lang.t('Assign', 'housekeeping')
    if (!works.size) {
      await confirmModal.tell({ headline, text: lang.t('There is nothing to do on this day.', 'housekeeping') })
      return false
    }
    const nameOf = ([routineID, own]: [unknown, WorkGroup[]]) =>
      `${house.value!.getRoutineByID(routineID as number)?.name} (${own.length})`
    const chosen =
      works.size > 1
        ? await choose(
            headline,
            [...works].map(one => ({ value: one[1], text: nameOf(one) })),
          )
        : [...works.values()][0]
    return chosen ? passOnWorks(chosen, headline, flavour, house.value!) : false
  }

  async function setStatus(rows: OverviewRoomRow[]) {
    const units = rows.map(({ unitID }) => unitID)
    return Boolean(await changeRoomStatus(units, house.value!))
  }

  const actions = computed((): SeveralAction<OverviewRoomRow>[] => {
    const give = { text: lang.t('Assign', 'housekeeping'), icon: mdiAccountArrowRight, run: assign }
    if (flavour !== 'housekeeping' || !isToday.value) return [give]
    const status = { text: lang.t('Room status', 'housekeeping'), icon: mdiBedOutline, run: setStatus }
    const works = selection.chosen.value.flatMap(worksIn)
    // What nobody has wants somebody first.
    return works.length && works.every(({ userID }) => !Number(userID)) ? [give, status] : [status, give]
  })

  return {
    selection,
    actions,
    /** Whether a room is ticked; nothing while none can be. */
    isTicked: computed(() => (selection.isOn.value ? isTicked : undefined)),
    toggle,
    /** All of them, or none where all are ticked. */
    toggleAll(rows: OverviewRoomRow[]) {
      const missing = rows.filter(row => !isTicked(row))
      for (const row of missing.length ? missing : rows) toggle(row)
    },
  }
}
