import { defineAsyncComponent } from 'vue'
import { openDialog } from './dialogs.ts'

export interface Choice<Value> {
  value: Value
  /** Already translated. */
  text: string
  /** For getIcon. */
  icon?: string
}

const ChoiceModal = defineAsyncComponent(() => import('./ChoiceModal.vue'))

/** Lets somebody pick one of a list; nothing when she left. */
export const choose = <Value>(headline: string, choices: Choice<Value>[]): Promise<Value | undefined> =>
  openDialog<Value>(ChoiceModal, { headline, choices }).result.catch(() => undefined)
