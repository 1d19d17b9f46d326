import { useBusy } from '@/ui/dialogs/useBusy.ts'

/** Runs one change of a report schedule at a time. Reloads the list afterwards, unless `action` returns false. */
export function useScheduleChanges(reload: () => unknown) {
  const { busy, run } = useBusy()
  const change = (action: () => Promise<boolean>) =>
    run(async () => {
      let isChanged = true
      try {
        isChanged = await action()
      } finally {
        // Reload after an error, too: it usually means that the schedule was changed elsewhere.
        if (isChanged) await reload()
      }
    })
  return { busy, change }
}
