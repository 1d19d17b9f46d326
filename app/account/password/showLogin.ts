import { apiBase } from '@/core/environment.ts'
import { lang } from '@/i18n/lang.ts'
import { settings } from '@/settings.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'

/**
 * The URL for signing in. Empty if the app runs on the server's own machine (`localhost`), since that URL works nowhere
 * else.
 */
const address = settings.developerHosts.includes(window.location.hostname) ? '' : apiBase

/** Shows a user's new login and password to the administrator, who has to pass them on. */
export const showLogin = (headline: string, name: string, login: string, password: string) =>
  confirmModal.showMessage({
    headline,
    text: [
      lang.t('%name can sign in with the name “%login” and the password “%password”.', 'user', {
        '%name': name,
        '%login': login,
        '%password': password,
      }),
      address,
    ]
      .join(' ')
      .trim(),
    bold: [login, password],
    copies: true,
  })
