import type ChoiceModal from './ChoiceModal.vue'
import type { ChoiceOption } from './ChoiceModal.vue'
import { openDialog, type DialogOptions } from './dialogs.ts'

/** Lets the user select one of several options. Resolves with undefined if they cancel. */
export const chooseOption = <Value>(
  headline: string,
  choices: ChoiceOption<Value>[],
  options?: DialogOptions,
): Promise<Value | undefined> =>
  openDialog<typeof ChoiceModal<Value>>(() => import('./ChoiceModal.vue'), { headline, choices }, options).result.catch(
    () => undefined,
  )
