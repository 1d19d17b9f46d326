import type { Section } from './catalog.ts'

/**
 * Texts that reach the look-up by way of a variable: reasons that the server or the session gives, titles that the top
 * bar translates. Every catalog must hold them like those that are written where they are shown.
 */
export const builtWords: Partial<Record<Section, string[]>> = {
  header: ['Home'],
  user: [
    'Please enter name',
    'Enter name and password',
    'Please make sure you are entering your password, not your pin code!',
    'Wrong name or password',
    'Too many attempts. Please wait a moment.',
    'Your session has ended. Please log in again.',
    'Unkown error',
    'Loading data failed',
  ],
}
