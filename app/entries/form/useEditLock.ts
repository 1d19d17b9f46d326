import { ajax } from '@/core/requests/ajax.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { Answer, Flag } from '@api/common.ts'
import type { EditLock } from '@api/entries/templates.ts'
import { onScopeDispose } from 'vue'

const refreshIntervalMs = 60_000

const askWhetherToEdit = () =>
  confirmModal.ask({
    headline: lang.t('Post is already being edited', 'home'),
    text: lang.t(
      'Somebody else is editing this right now. You can edit it, too: if you both change the same thing, you will be asked which to keep.',
      'home',
    ),
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'home') },
      { id: 'edit', text: lang.t('Edit anyway', 'home'), kind: 'danger' },
    ],
  })

/**
 * Shows other users that this entry is being edited while the form is open. It doesn't prevent them from editing it.
 */
export function useEditLock(leave: () => unknown) {
  let heldLock: EditLock | undefined
  let isOver = false
  let last: Promise<unknown> = Promise.resolve()

  /** Sends requests one after the other, so that "unlock" can't arrive before "lock". */
  function send(action: 'lock' | 'unlock' | 'refreshLock', keepalive = false) {
    const request = () => ajax(`postWriteLock/${action}`, { quiet: true, keepalive }).post<Answer>(heldLock)
    // The lock only warns, so editing works without it.
    last = (keepalive ? request() : last.then(request)).catch(() => undefined)
  }

  const timer = setInterval(() => heldLock && send('refreshLock'), refreshIntervalMs)
  const releaseLock = () => heldLock && send('unlock', true)
  const renewLock = ({ persisted }: PageTransitionEvent) => persisted && heldLock && send('lock')
  window.addEventListener('pagehide', releaseLock)
  window.addEventListener('pageshow', renewLock)
  onScopeDispose(() => {
    isOver = true
    clearInterval(timer)
    window.removeEventListener('pagehide', releaseLock)
    window.removeEventListener('pageshow', renewLock)
    if (heldLock) send('unlock')
  })

  return {
    /** Marks the entry as being edited by this user. If another user is editing it, asks first whether to continue. */
    async take(lock: EditLock, isLocked?: Flag) {
      const answer = hasValue(isLocked) ? await askWhetherToEdit() : 'edit'
      if (isOver) return
      if (answer === 'cancel') leave()
      if (answer !== 'edit') return
      heldLock = lock
      send('lock')
    },
  }
}
