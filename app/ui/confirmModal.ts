import { lazyComponent } from '@/core/lazy.ts'
import { lang } from '@/i18n/lang.ts'
import { type Ref } from 'vue'
import { openDialog } from './dialogs.ts'

export interface Message {
  headline: string
  text?: string
  /** Names and other pieces of `text` to be set in bold. */
  bold?: string[]
  /** Lines above the text. */
  description?: { content: string; bold?: boolean }[]
  /** A box to tick. */
  checkbox?: { label: string; ticked: Ref<boolean> }
  /** It is not about the page below it, and stays when another one opens. */
  lasts?: boolean
}

export interface DialogButton<Id extends string = string> {
  /** What the caller switches on. */
  id: Id
  /** Already translated. */
  text: string
  kind?: 'primary' | 'danger'
}

export type ConfirmDialogConfig = Message & { buttons: DialogButton[] }

/** Agreeing is called what it does, such as "Delete"; the other button says "Cancel" unless told otherwise. */
type YesOrNo = Message & { yes: string; no?: string; danger?: boolean }

const ConfirmModal = lazyComponent(() => import('./ConfirmModal.vue'))

const choose = (config: ConfirmDialogConfig) =>
  openDialog<string>(ConfirmModal, { config }, { lasts: config.lasts }).result.catch(() => undefined)

/** Whether the person agreed; with `buttons` the id of the one that she chose, or nothing when she left. */
function ask(question: YesOrNo): Promise<boolean>
function ask<Id extends string>(question: Message & { buttons: DialogButton<Id>[] }): Promise<Id | undefined>
async function ask(question: YesOrNo | ConfirmDialogConfig) {
  if ('buttons' in question) return choose(question)
  const { yes, no = lang.t('Cancel', 'api'), danger, ...message } = question
  const buttons: DialogButton[] = [
    { id: 'no', text: no },
    { id: 'yes', text: yes, kind: danger ? 'danger' : 'primary' },
  ]
  return (await choose({ ...message, buttons })) === 'yes'
}

/** Settles when the person has read it. */
async function tell(message: Message): Promise<void> {
  await choose({
    lasts: true,
    ...message,
    buttons: [{ id: 'ok', text: lang.t('OK', 'errorHandler'), kind: 'primary' }],
  })
}

/** The one question and message dialog. Neither is ever rejected. */
export const confirmModal = { ask, tell }
