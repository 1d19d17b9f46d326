import { useBusy } from '@/ui/dialogs/useBusy.ts'

/** Runs one change of a schedule at a time. Reloads the data if `action` returns true. */
export function useScheduleChanges(reload: () => unknown) {
  const { busy, run } = useBusy()
  const change = (action: () => Promise<boolean>) =>
    run(async () => {
      let isChanged = true
      try {
        isChanged = await action()
      } finally {
        // Also after an error: it usually means that the schedule was changed elsewhere.
        if (isChanged) await reload()
      }
    })
  return { busy, change }
}
