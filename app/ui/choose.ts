import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogOptions } from './dialogs.ts'

export interface Choice<Value> {
  value: Value
  /** Already translated. */
  text: string
  /** For getIcon. */
  icon?: string
}

const ChoiceModal = lazyComponent(() => import('./ChoiceModal.vue'))

/** Lets somebody pick one of a list; nothing when she left. */
export const choose = <Value>(
  headline: string,
  choices: Choice<Value>[],
  options?: DialogOptions,
): Promise<Value | undefined> =>
  openDialog<Value>(ChoiceModal, { headline, choices }, options).result.catch(() => undefined)
