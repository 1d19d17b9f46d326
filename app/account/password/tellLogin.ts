import { apiBase } from '@/core/environment.ts'
import { lang } from '@/i18n/lang.ts'
import { settings } from '@/settings.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'

/** On the server's own machine the address is good for nobody else. */
const address = settings.developerHosts.includes(window.location.hostname) ? '' : apiBase

/** Nobody else knows what to sign in with, and where. */
export const tellLogin = (headline: string, name: string, login: string, password: string) =>
  confirmModal.tell({
    headline,
    text: [
      lang.t('%name signs in with the name "%login" and the password "%password".', 'user', {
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
