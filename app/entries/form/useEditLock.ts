import { ajax } from '@/core/requests/ajax.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { Answer, Flag } from '@api/common.ts'
import type { EditLock } from '@api/entries/templates.ts'
import { onScopeDispose } from 'vue'

const interval = 60_000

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

/** Lets others know that somebody is changing an entry, for as long as the form is open. It keeps nobody out. */
export function useEditLock(leave: () => unknown) {
  let held: EditLock | undefined
  let isOver = false
  let last: Promise<unknown> = Promise.resolve()

  /** One after another: a lock that is given back must not arrive before it was taken. */
  function send(action: 'lock' | 'unlock' | 'refreshLock', keepalive = false) {
    const request = () => ajax(`postWriteLock/${action}`, { quiet: true, keepalive }).post<Answer>(held)
    // Somebody who can't be warned can still write.
    last = (keepalive ? request() : last.then(request)).catch(() => undefined)
  }

  const timer = setInterval(() => held && send('refreshLock'), interval)
  const giveBack = () => held && send('unlock', true)
  const takeAgain = ({ persisted }: PageTransitionEvent) => persisted && held && send('lock')
  window.addEventListener('pagehide', giveBack)
  window.addEventListener('pageshow', takeAgain)
  onScopeDispose(() => {
    isOver = true
    clearInterval(timer)
    window.removeEventListener('pagehide', giveBack)
    window.removeEventListener('pageshow', takeAgain)
    if (held) send('unlock')
  })

  return {
    /** Asks first when somebody else is at it. */
    async take(lock: EditLock, isLocked?: Flag) {
      const answer = hasValue(isLocked) ? await askWhetherToEdit() : 'edit'
      if (isOver) return
      if (answer === 'cancel') leave()
      if (answer !== 'edit') return
      held = lock
      send('lock')
    },
  }
}
