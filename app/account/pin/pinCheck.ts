import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { lazyModule } from '@/core/pages/lazy.ts'
import { newVersion } from '@/core/session/newVersion.ts'
import { lastActive } from '@/core/session/lastActive.ts'
import { user } from '@/core/session/user.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { readonly, ref, watch } from 'vue'
import { hidePage } from '../hidePage.ts'
import { locksAfter } from './lockRule.ts'
import { offlineText } from './useUnlock.ts'

const load = lazyModule(() => import('./PinModal.vue'))
const pause = 3000

const isLocked = ref(false)

/** Nobody gets past a lock that can't be loaded: the page says why, and tries again. */
async function whenLoaded() {
  const note = document.createElement('p')
  note.className = 'page-note'
  // What the page holds still takes its room.
  note.style.cssText = 'position: fixed; inset: 0'
  note.role = 'alert'
  note.textContent = offlineText()
  while (!(await load().catch(() => false))) {
    document.body.append(note)
    await new Promise(again => setTimeout(again, pause))
  }
  note.remove()
}

async function lock() {
  if (isLocked.value) return
  isLocked.value = true
  const uncover = hidePage()
  await whenLoaded()
  // Something else may end all dialogs; only the right PIN or password ends this one.
  const isUnlocked = () =>
    openDialog(load, {}, { lasts: true }).result.then(
      () => true,
      () => !user.isLoggedIn(),
    )
  while (!(await isUnlocked()));
  uncover()
  isLocked.value = false
}

/** After how much time the app locks for whoever is signed in. */
function limit(): number | undefined {
  const own = user.get()
  return own ? locksAfter(currentGlobals.value, quorls.getUser2Groups(own.ID)) : undefined
}

/** The lock that a quorl puts on the app when it has lain about. Nothing locks while somebody works. */
export const pinCheck = {
  isLocked: readonly(isLocked),
  /** The lock has to be here before a connection is lost. */
  prepare: () => load().catch(() => undefined),
  /** When the app comes to the front again. */
  run() {
    const after = limit()
    if (after !== undefined && Date.now() - lastActive() > after) void lock()
  },
  /** When a session goes on that the device has kept: at once, or as soon as the quorl's settings ask for it. */
  runRestored() {
    // Its person is still at work.
    if (newVersion.hasBegun()) return
    const check = () => {
      if (limit() === undefined) return
      stop()
      void lock()
    }
    const stop = watch(currentGlobals, check)
    check()
  },
}
