import type { QuorlRecord } from '@/core/org/quorls.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { areas } from '@api/org/entryTypes.ts'
import type { ProfileValues } from './profileValues.ts'

/** Asks whether a new user gets a welcome message. Returns undefined if the registration was cancelled. */
export async function askForWelcome(
  { products, welcomeTemplate }: QuorlRecord,
  { givenName, surName, isExternal, locks }: ProfileValues,
): Promise<boolean | undefined> {
  // The welcome message is a handover.
  const { module, lock } = areas.handover
  const mayReadHandovers = !isExternal || !locks.includes(lock)
  const hasProducts = products.includes(module) && products.includes('welcomeMessage')
  if (!mayReadHandovers || !hasProducts || !hasValue(welcomeTemplate)) return false

  const answer = await confirmModal.ask({
    headline: lang.t('Send a welcome message?', 'welcomeMessage'),
    text: lang.t('%name will see it after signing in for the first time.', 'welcomeMessage', {
      '%name': `${givenName} ${surName}`,
    }),
    buttons: [
      { id: 'without', text: lang.t('Register without it', 'welcomeMessage') },
      { id: 'send', text: lang.t('Send', 'welcomeMessage'), kind: 'primary' },
    ],
  })
  return answer ? answer === 'send' : undefined
}
