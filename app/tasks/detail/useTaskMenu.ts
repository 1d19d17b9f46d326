import { announceItems } from '@/entries/announcements/announceItems.ts'
import { memorizeItems } from '@/entries/memorized/memorizeItems.ts'
import { useMuting } from '@/entries/useMuting.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { memorizedWord, noticeWord } from '@api/house/entryTypes.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { mdiCarBrakeParking, mdiTrashCanOutline } from '@mdi/js'
import { computed, type ShallowRef } from 'vue'
import { openParkingStates } from '../parkingStates.ts'
import { deleteTask } from './deleteTask.ts'
import { reportItems } from './reportItems.ts'
import { formItems } from './formItems.ts'

interface Place {
  entry: Readonly<ShallowRef<TaskEvent | undefined>>
  reload(background?: boolean): unknown
  /** Leads away from an entry that is gone. */
  leave(): unknown
  /** Asks whether it counts in the analytics. */
  askForAnalytics(): unknown
}

/** What can be done with an entry beside the actions that move it on. */
export function useTaskMenu({ entry, reload, leave, askForAnalytics }: Place) {
  const muting = useMuting(
    () => {
      const { taskID, dayID, roles } = entry.value ?? {}
      return taskID && dayID !== undefined && roles
        ? { path: 'tasks2', name: { taskID, dayID }, roles, mayIgnore: true }
        : undefined
    },
    () => reload(true),
  )

  async function remove() {
    const deletion = entry.value && (await deleteTask(entry.value))
    if (deletion === 'gone') leave()
    if (deletion === 'others') void reload()
  }

  async function park(one: TaskEvent) {
    const dialog = openDialog(() => import('./ParkRepairModal.vue'), { entry: one })
    const changed = await dialog.result.catch(() => false)
    if (changed) void reload()
  }

  const items = computed((): MoreItem[] => {
    const one = entry.value
    if (!one) return []
    return [
      ...formItems(one),
      ...memorizeItems(memorizedWord(one), one),
      ...announceItems({ ...one, itemType: noticeWord(one) }),
      ...muting.items.value,
      ...(one.rights.park && openParkingStates(one.quorlID).length
        ? [{ text: lang.t('Park repair', 'home'), icon: mdiCarBrakeParking, run: () => park(one) }]
        : []),
      ...reportItems(one, askForAnalytics),
      ...((one.rights.delete ?? one.rights.edit)
        ? [{ text: lang.t('Delete', 'tasks'), icon: mdiTrashCanOutline, danger: true, run: remove }]
        : []),
    ]
  })

  return { items, ignorers: muting.ignorers }
}
