import { router } from '@/core/pages/router.ts'
import { membership } from '@/core/people/membership.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { isRepeating } from '../repeatText.ts'

interface ShownEntry {
  entry: Readonly<Ref<TaskEvent | undefined>>
  isWhole: Readonly<Ref<boolean>>
  reload(): unknown
}

/** Whether the user can choose to include an entry in the analytics. */
export const canBeIncluded = (entry: TaskEvent) =>
  ['TASK', 'TODO', 'WALK', 'INSPECTION'].includes(entry.type) &&
  isRepeating(entry) &&
  entry.rights.edit &&
  membership.hasProduct('analytics', entry.quorlID)

/**
 * Path of the entry that was just created. Its page is created again when the URL changes, and then asks the question.
 */
let createdPath: string | undefined

/**
 * Lets the user decide whether an entry is included in the analytics: from the menu, and once automatically after the
 * entry was created.
 */
export function useAnalyticsQuestion({ entry, isWhole, reload }: ShownEntry) {
  async function ask() {
    if (!entry.value) return
    const question = openDialog(() => import('../statistics/IncludeInAnalyticsModal.vue'), {
      entry: () => entry.value!,
    })
    await question.result.catch(() => undefined)
    void reload()
  }

  const { path, query } = useRoute()
  const { fromCreate, ...others } = query
  if (fromCreate) {
    // Remove the parameter from the URL, so that a reload doesn't ask again. The new URL creates this page again, which
    // then asks.
    createdPath = fromCreate === 'create' ? path : undefined
    void router.replace({ query: others })
  } else if (createdPath === path) {
    createdPath = undefined
    watch(
      isWhole,
      () => {
        const task = entry.value
        if (isWhole.value && task && canBeIncluded(task) && !task.includeInAnalytics) void ask()
      },
      { immediate: true },
    )
  }
  return ask
}
