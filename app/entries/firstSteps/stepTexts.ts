import { sendsMails } from '@/core/org/quorlGlobals.ts'
import { lang } from '@/i18n/lang.ts'
import type { StepKind } from './steps.ts'

interface StepText {
  headline: string
  about: string
}

/** Returns the headline and explanation of a required step. `name` is the name of the hotel. */
export function stepText(kind: StepKind, name: string, canDecline: boolean): StepText {
  switch (kind) {
    case 'welcome':
      return {
        headline: lang.t('Welcome to %name', 'user', { '%name': name }),
        about: lang.t('Before you begin, we have a few questions for you. This takes about two minutes.', 'user'),
      }
    case 'abb':
      return {
        headline: lang.t('Terms of use', 'user'),
        about: lang.t('The terms explain what you and the hotel can expect from this app.', 'user'),
      }
    case 'pa':
      return {
        headline: lang.t('Privacy', 'user'),
        about: canDecline
          ? lang.t('If you decline, you won’t see anything from %name in this app.', 'user', { '%name': name })
          : lang.t('The privacy policy explains what’s stored about you and who can see it.', 'user'),
      }
    case 'gender':
      return {
        headline: lang.t('About you', 'user'),
        about: lang.t('Your hotel uses this to address you correctly in messages.', 'user'),
      }
    case 'picture':
      return {
        headline: lang.t('Profile picture', 'user'),
        about: lang.t(
          'A picture helps colleagues find you faster. You can also add one later in your profile.',
          'user',
        ),
      }
    case 'newPin':
      return {
        headline: lang.t('PIN', 'user'),
        about: lang.t('When the app locks itself, you can unlock it with this code.', 'user'),
      }
    case 'emailSettings':
      return {
        headline: lang.t('E-mail', 'user'),
        about: sendsMails()
          ? lang.t('With an e-mail address, you can reset your password yourself if you forget it.', 'user')
          : lang.t('Your hotel doesn’t send e-mail notifications.', 'user'),
      }
    case 'newPwd':
      return {
        headline: lang.t('Your own password', 'user'),
        about: lang.t('You’ll use it to sign in from now on. Don’t share it with anyone.', 'user'),
      }
  }
}
