import { router } from '@/core/pages/router.ts'
import { membership } from '@/core/people/membership.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { repeats } from '../repeatText.ts'

interface Shown {
  entry: Readonly<Ref<TaskEvent | undefined>>
  isWhole: Readonly<Ref<boolean>>
  reload(): unknown
}

/** Whether it is asked of an entry at all. */
export const canBeIncluded = (entry: TaskEvent) =>
  ['TASK', 'TODO', 'WALK', 'INSPECTION'].includes(entry.type) &&
  repeats(entry) &&
  entry.rights.edit &&
  membership.hasProduct('analytics', entry.quorlID)

/** The address of an entry that was made a moment ago. */
let created: string | undefined

/** Whether the entry counts in the analytics: asked from the menu, and once by itself after it was made. */
export function useAnalyticsQuestion({ entry, isWhole, reload }: Shown) {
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
    // The address no longer says so, and who loads the page anew isn't asked again.
    created = fromCreate === 'create' ? path : undefined
    void router.replace({ query: others })
  } else if (created === path) {
    created = undefined
    watch(
      isWhole,
      () => {
        const one = entry.value
        if (isWhole.value && one && canBeIncluded(one) && !one.includeInAnalytics) void ask()
      },
      { immediate: true },
    )
  }
  return ask
}
