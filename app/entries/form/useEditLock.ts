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
      'Someone else is editing this right now. You can edit it, too. If you both change the same thing, you’ll be asked which version to keep.',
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
  /** Undefined until the user edits the entry. */
  let heldLock: EditLock | undefined
  let isFormClosed = false
  let lastRequest: Promise<unknown> = Promise.resolve()

  const request = (action: 'lock' | 'unlock' | 'refreshLock', options = {}) =>
    ajax(`postWriteLock/${action}`, { quiet: true, ...options })
      .post<Answer>(heldLock)
      // The lock only warns, so editing works without it.
      .catch(() => undefined)

  /** Sends requests one after the other, so that "unlock" can't arrive before "lock". */
  function send(action: 'lock' | 'unlock' | 'refreshLock') {
    if (heldLock) lastRequest = lastRequest.then(() => request(action))
  }

  const timer = setInterval(() => send('refreshLock'), refreshIntervalMs)
  function releaseOnPageHide() {
    // Don't wait for other requests, since the browser is closing the page.
    if (heldLock) lastRequest = request('unlock', { keepalive: true })
  }
  function renewOnPageShow({ persisted: isRestored }: PageTransitionEvent) {
    if (isRestored) send('lock')
  }
  window.addEventListener('pagehide', releaseOnPageHide)
  window.addEventListener('pageshow', renewOnPageShow)
  onScopeDispose(() => {
    isFormClosed = true
    clearInterval(timer)
    window.removeEventListener('pagehide', releaseOnPageHide)
    window.removeEventListener('pageshow', renewOnPageShow)
    send('unlock')
  })

  return {
    /** Marks the entry as being edited by this user. If another user is editing it, asks first whether to continue. */
    async take(lock: EditLock, isLocked?: Flag) {
      const isLockedByOther = hasValue(isLocked)
      const answer = isLockedByOther ? await askWhetherToEdit() : 'edit'
      if (isFormClosed) return
      if (answer === 'cancel') leave()
      if (answer !== 'edit') return
      heldLock = lock
      send('lock')
    },
  }
}
