import type ChoiceModal from './ChoiceModal.vue'
import type { ChoiceOption } from './ChoiceModal.vue'
import { openDialog, type DialogOptions } from './dialogs.ts'

/** Lets the user select one of several options. Resolves with undefined if they cancel. */
export function chooseOption<Value>(
  headline: string,
  choices: ChoiceOption<Value>[],
  options?: DialogOptions,
): Promise<Value | undefined> {
  const load = () => import('./ChoiceModal.vue')
  const dialog = openDialog<typeof ChoiceModal<Value>>(load, { headline, choices }, options)
  return dialog.result.catch(() => undefined)
}
