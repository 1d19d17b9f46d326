import { defineAsyncComponent } from 'vue'
import { openDialog, type DialogHandle } from './dialogs.ts'

export interface DialogButton {
  /** What the caller switches on. */
  id: string
  /** Already translated. */
  text: string
  kind?: 'primary' | 'danger'
  /** The button carries back whether the box is ticked. */
  linked?: 'checkbox'
  checkbox?: boolean
}

export interface ConfirmDialogConfig {
  headline: string
  text?: string
  /** Names and other pieces of `text` to be set in bold. */
  bold?: string[]
  /** Lines above the text. */
  description?: { content: string; bold?: boolean }[]
  /** The label of a box to tick. */
  checkbox?: string
  buttons: DialogButton[]
}

const ConfirmModal = defineAsyncComponent(() => import('./ConfirmModal.vue'))

/** The one question and message dialog. Its `result` is the button that was chosen. */
export const confirmModal = {
  open: (config: ConfirmDialogConfig): DialogHandle<DialogButton> => openDialog(ConfirmModal, { config }),
}
