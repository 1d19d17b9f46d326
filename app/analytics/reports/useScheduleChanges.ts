import { useBusy } from '@/ui/dialogs/useBusy.ts'

/** One change of a schedule at a time, told by whether it has happened: then `reload` shows what holds now. */
export function useScheduleChanges(reload: () => unknown) {
  const { busy, run } = useBusy()
  const change = (action: () => Promise<boolean>) =>
    run(async () => {
      let isChanged = true
      try {
        isChanged = await action()
      } finally {
        // What was refused has changed elsewhere.
        if (isChanged) await reload()
      }
    })
  return { busy, change }
}
