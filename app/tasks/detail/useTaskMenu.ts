import { announceItems } from '@/entries/announcements/announcements.ts'
import { memorizeItems } from '@/entries/memorized/memorizeItems.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs.ts'
import { memorizedWord, noticeWord } from '@api/entryTypes.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { mdiBellOffOutline, mdiBellOutline, mdiCarBrakeParking, mdiEyePlusOutline, mdiTrashCanOutline } from '@mdi/js'
import { computed, defineAsyncComponent, type ShallowRef } from 'vue'
import { openParkingStates } from '../parkingStates.ts'
import { useOwnRoles } from '../useOwnRoles.ts'
import { deleteTask } from './deleteTask.ts'
import { reportItems } from './reportItems.ts'
import { formItems } from './formItems.ts'

const ParkRepairModal = defineAsyncComponent(() => import('./ParkRepairModal.vue'))

interface Place {
  entry: Readonly<ShallowRef<TaskEvent | undefined>>
  show(entry: TaskEvent): void
  reload(): unknown
  /** Leads away from an entry that is gone. */
  leave(): unknown
  /** Asks whether it counts in the analytics. */
  askForAnalytics(): unknown
}

/** What can be done with an entry beside the actions that move it on. */
export function useTaskMenu({ entry, show, reload, leave, askForAnalytics }: Place) {
  const { has, ignore, observe } = useOwnRoles(entry, show, 'tasks2')

  async function remove() {
    const deletion = entry.value && (await deleteTask(entry.value))
    if (deletion === 'gone') leave()
    if (deletion === 'others') void reload()
  }

  async function park() {
    const changed = await openDialog<true>(ParkRepairModal, { entry: entry.value }).result.catch(() => false)
    if (changed) void reload()
  }

  const items = computed((): MoreItem[] => {
    const one = entry.value
    if (!one) return []
    const isIgnored = has('IGNORER')
    const isInvolved = has('CREATER') || has('RECIPIENT') || has('SUBSCRIBER')
    return [
      ...formItems(one),
      ...memorizeItems(memorizedWord(one), one),
      ...announceItems({ ...one, itemType: noticeWord(one) }),
      {
        text: isIgnored ? lang.t('Stop ignoring', 'tasks') : lang.t('Ignore', 'tasks'),
        icon: isIgnored ? mdiBellOutline : mdiBellOffOutline,
        run: () => ignore(!isIgnored),
      },
      ...(isInvolved
        ? []
        : [
            {
              text: lang.t('Observe', 'tasks'),
              icon: mdiEyePlusOutline,
              run: observe,
            },
          ]),
      ...(one.rights.park && openParkingStates(one.quorlID).length
        ? [{ text: lang.t('Park repair', 'home'), icon: mdiCarBrakeParking, run: park }]
        : []),
      ...reportItems(one, askForAnalytics),
      ...((one.rights.delete ?? one.rights.edit)
        ? [{ text: lang.t('Delete', 'tasks'), icon: mdiTrashCanOutline, danger: true, run: remove }]
        : []),
    ]
  })

  return { items }
}
