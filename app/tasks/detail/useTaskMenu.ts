import { announceItems } from '@/entries/announcements/announceItems.ts'
import { memorizeItems } from '@/entries/memorized/memorizeItems.ts'
import { useMuting } from '@/entries/useMuting.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { savedItemTypeOf, notificationTypeOf } from '@api/org/entryTypes.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { mdiCarBrakeParking, mdiTrashCanOutline } from '@mdi/js'
import { computed, type ShallowRef } from 'vue'
import { selectableParkingStates } from '../parkingStates.ts'
import { deleteTask } from './deleteTask.ts'
import { reportItems } from './reportItems.ts'
import { formItems } from './formItems.ts'

interface MenuContext {
  entry: Readonly<ShallowRef<TaskEvent | undefined>>
  reload(background?: boolean): unknown
  /** Leaves the page of a deleted entry. */
  leave(): unknown
  /** Asks the user whether to include the entry in the analytics. */
  askForAnalytics(): unknown
}

/** Returns the menu of an entry, which has all of its actions except those that change the status. */
export function useTaskMenu({ entry, reload, leave, askForAnalytics }: MenuContext) {
  const muting = useMuting(
    () => {
      const { taskID, dayID, roles } = entry.value ?? {}
      if (!taskID || dayID === undefined || !roles) return undefined
      return { path: 'tasks2', name: { taskID, dayID }, roles, canMute: true }
    },
    () => reload(true),
  )

  async function remove() {
    const deletion = entry.value && (await deleteTask(entry.value))
    if (deletion === 'gone') leave()
    if (deletion === 'others') void reload()
  }

  async function park(task: TaskEvent) {
    const dialog = openDialog(() => import('./ParkRepairModal.vue'), { entry: task })
    const changed = await dialog.result.catch(() => false)
    if (changed) void reload()
  }

  const items = computed((): MoreItem[] => {
    const task = entry.value
    if (!task) return []
    const menu = [
      ...formItems(task),
      ...memorizeItems(savedItemTypeOf(task), task),
      ...announceItems({ ...task, itemType: notificationTypeOf(task) }),
      ...muting.items.value,
    ]
    if (task.rights.park && selectableParkingStates(task.quorlID).length) {
      menu.push({ text: lang.t('Park repair', 'home'), icon: mdiCarBrakeParking, run: () => park(task) })
    }
    menu.push(...reportItems(task, askForAnalytics))
    const canDelete = task.rights.delete ?? task.rights.edit
    if (canDelete) menu.push({ text: lang.t('Delete', 'tasks'), icon: mdiTrashCanOutline, danger: true, run: remove })
    return menu
  })

  return { items, mutedBy: muting.mutedBy }
}
