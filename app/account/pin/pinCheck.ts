import { lastActive } from '@/core/lastActive.ts'
import { currentGlobals } from '@/core/quorlGlobals.ts'
import { quorls } from '@/core/quorls.ts'
import { user } from '@/core/user.ts'
import { openDialog } from '@/ui/dialogs.ts'
import { defineAsyncComponent, watch } from 'vue'
import { locksAfter } from './lockRule.ts'

const PinModal = defineAsyncComponent(() => import('./PinModal.vue'))

let isLocked = false

/** Hides all that the page shows now, and lets nobody reach it; what opens later is seen. */
function coverPage(): () => void {
  const focused = document.activeElement
  const covered = [...document.body.children].filter(element => element instanceof HTMLElement)
  const cover = (isCovered: boolean) => {
    for (const element of covered) {
      element.inert = isCovered
      element.style.visibility = isCovered ? 'hidden' : ''
    }
  }
  cover(true)
  return () => {
    cover(false)
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}

async function lock() {
  if (isLocked) return
  isLocked = true
  const uncover = coverPage()
  // Something else may end all dialogs; only the right PIN or password ends this one.
  const isUnlocked = () =>
    openDialog<void>(PinModal).result.then(
      () => true,
      () => !user.isLoggedIn(),
    )
  while (!(await isUnlocked()));
  uncover()
  isLocked = false
}

/** After how much time the app locks for whoever is signed in. */
function limit(): number | undefined {
  const own = user.get()
  return own ? locksAfter(currentGlobals.value, quorls.getUser2Groups(own.ID)) : undefined
}

/** The lock that a quorl puts on the app when it has lain about. Nothing locks while somebody works. */
export const pinCheck = {
  /** When the app comes to the front again. */
  run() {
    const after = limit()
    if (after !== undefined && Date.now() - lastActive() > after) void lock()
  },
  /** When a session goes on that the device has kept: at once, or as soon as the quorl's settings ask for it. */
  runRestored() {
    const check = () => {
      if (limit() === undefined) return
      stop()
      void lock()
    }
    const stop = watch(currentGlobals, check)
    check()
  },
}
