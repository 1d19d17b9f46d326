import { router } from '@/core/router.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { canBeIncluded, includeInAnalyticsModal } from '../statistics/includeInAnalyticsModal.ts'

interface Shown {
  entry: Readonly<Ref<TaskEvent | undefined>>
  isWhole: Readonly<Ref<boolean>>
  reload(): unknown
}

/** The address of an entry that was made a moment ago. */
let created: string | undefined

/** Whether the entry counts in the analytics: asked from the menu, and once by itself after it was made. */
export function useAnalyticsQuestion({ entry, isWhole, reload }: Shown) {
  async function ask() {
    const dialog = includeInAnalyticsModal.open(entry.value)
    if (!dialog) return
    await dialog.result.catch(() => undefined)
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
