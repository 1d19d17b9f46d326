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
        about: lang.t('They say what you and the hotel can expect from this app.', 'user'),
      }
    case 'pa':
      return {
        headline: lang.t('Privacy', 'user'),
        about: canDecline
          ? lang.t('If you decline, you won’t see anything from %name in this app.', 'user', { '%name': name })
          : lang.t('The privacy policy says what is stored about you, and who sees it.', 'user'),
      }
    case 'gender':
      return {
        headline: lang.t('About you', 'user'),
        about: lang.t('So that messages from your hotel address you in the right way.', 'user'),
      }
    case 'picture':
      return {
        headline: lang.t('Profile picture', 'user'),
        about: lang.t('Colleagues find you faster with a picture. You can also add it later, in your profile.', 'user'),
      }
    case 'newPin':
      return {
        headline: lang.t('PIN', 'user'),
        about: lang.t('When the app has locked itself, this code opens it again.', 'user'),
      }
    case 'emailSettings':
      return {
        headline: lang.t('E-mail', 'user'),
        about: sendsMails()
          ? lang.t('With an e-mail address you can also get a new password yourself if you forget yours.', 'user')
          : lang.t('Your hotel sends no e-mail notifications.', 'user'),
      }
    case 'newPwd':
      return {
        headline: lang.t('A password of your own', 'user'),
        about: lang.t('From now on you sign in with it. Keep it to yourself.', 'user'),
      }
  }
}
