import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'

/** Nobody else knows what to sign in with. */
export const tellLogin = (headline: string, name: string, login: string, password: string) =>
  confirmModal.tell({
    headline,
    text: lang.t('%name signs in with the name "%login" and the password "%password".', 'user', {
      '%name': name,
      '%login': login,
      '%password': password,
    }),
    bold: [login, password],
    copies: true,
  })
