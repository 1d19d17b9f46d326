import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { lazyModule } from '@/core/pages/lazy.ts'
import { newVersion } from '@/core/session/newVersion.ts'
import { lastActive } from '@/core/session/lastActive.ts'
import { user } from '@/core/session/user.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { readonly, ref, watch } from 'vue'
import { hidePage } from '../hidePage.ts'
import { lockDelayMs } from './lockDelay.ts'
import { offlineText } from './useUnlock.ts'

const loadDialog = lazyModule(() => import('./PinModal.vue'))
const retryDelayMs = 3000

const isLocked = ref(false)

/**
 * Waits until the lock dialog is loaded. If that fails, it shows an error and retries, so the lock can't be bypassed.
 */
async function waitUntilLoaded() {
  const note = document.createElement('p')
  note.className = 'page-note'
  // The hidden page still takes up space, so the note is placed on top of it.
  note.style.cssText = 'position: fixed; inset: 0'
  note.role = 'alert'
  note.textContent = offlineText()
  const isLoaded = () => loadDialog().catch(() => false)
  while (!(await isLoaded())) {
    document.body.append(note)
    await new Promise(done => setTimeout(done, retryDelayMs))
  }
  note.remove()
}

/** Hides the page until the user has unlocked the app. */
async function lock() {
  if (isLocked.value) return
  isLocked.value = true
  const showPage = hidePage()
  await waitUntilLoaded()
  let isUnlocked: boolean
  do {
    // Other code may close all dialogs: reopen this one until the user has unlocked the app, or is logged out.
    isUnlocked = await openDialog(loadDialog, {}, { lasts: true }).result.then(
      () => true,
      () => !user.isLoggedIn(),
    )
  } while (!isUnlocked)
  showPage()
  isLocked.value = false
}

/** Returns the idle time after which the app locks for the current user, in milliseconds. */
function currentLockDelay(): number | undefined {
  const currentUser = user.get()
  return currentUser ? lockDelayMs(currentGlobals.value, quorls.getUser2Groups(currentUser.ID)) : undefined
}

/** Locks the app after the period of inactivity that the hotel has set. The user unlocks it with a PIN. */
export const pinCheck = {
  isLocked: readonly(isLocked),
  /** Loads the lock dialog early, so that it is available offline. */
  prepare: () => loadDialog().catch(() => undefined),
  /** Locks the app if the user was inactive for too long. Call this when the app returns to the foreground. */
  run() {
    const maxIdleMs = currentLockDelay()
    if (maxIdleMs === undefined) return
    const idleMs = Date.now() - lastActive()
    if (idleMs > maxIdleMs) void lock()
  },
  /**
   * Call this when a stored session was restored. Locks the app at once, or when the hotel's settings arrive and
   * require it.
   */
  runRestored() {
    // Don't lock the app if the page was only reloaded for a new version: the user is still working.
    if (newVersion.hasBegun()) return
    const check = () => {
      if (currentLockDelay() === undefined) return
      stop()
      void lock()
    }
    const stop = watch(currentGlobals, check)
    check()
  },
}
