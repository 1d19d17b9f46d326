import { refusalText } from '@/core/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import { isOffline, isTooLate, tooLateText } from './statusAction.ts'

/** Why something wasn't taken, for a dialog that stays open with what was typed. */
export function failureText(failure: unknown): string {
  if (isTooLate(failure)) return tooLateText()
  if (isOffline(failure)) {
    return lang.t('No Internet Connection (offline mode)', 'errorHandler')
  }
  return [lang.t('Error sending information', 'repairs'), refusalText(failure, 'tasks')].filter(Boolean).join(': ')
}
