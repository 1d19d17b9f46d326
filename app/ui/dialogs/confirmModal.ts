import { lang } from '@/i18n/lang.ts'
import type { ConfirmDialogConfig, DialogButton, Message } from './ConfirmModal.vue'
import { openDialog } from './dialogs.ts'

/** A question with two buttons. `yes` names the action, such as "Delete". The default for `no` is "Cancel". */
type YesOrNo = Message & { yes: string; no?: string; danger?: boolean }

/** Opens the dialog. Resolves with the ID of the button that was tapped, or undefined if the dialog was closed. */
function openConfirmDialog(config: ConfirmDialogConfig): Promise<string | undefined> {
  const dialog = openDialog(() => import('./ConfirmModal.vue'), { config }, { lasts: config.lasts })
  return dialog.result.catch(() => undefined)
}

/**
 * Asks the user a question. Resolves with true if they agree. With `buttons`, resolves with the ID of the one that was
 * tapped, or undefined if the dialog was closed.
 */
function ask(question: YesOrNo): Promise<boolean>
function ask<Id extends string>(question: Message & { buttons: DialogButton<Id>[] }): Promise<Id | undefined>
async function ask(question: YesOrNo | ConfirmDialogConfig) {
  if ('buttons' in question) return openConfirmDialog(question)
  const { yes, no = lang.t('Cancel', 'api'), danger, ...message } = question
  const buttons: DialogButton[] = [
    { id: 'no', text: no },
    { id: 'yes', text: yes, kind: danger ? 'danger' : 'primary' },
  ]
  const buttonID = await openConfirmDialog({ ...message, buttons })
  return buttonID === 'yes'
}

const askToDelete = (question: Message) => ask({ ...question, yes: lang.t('Delete', 'tasks'), danger: true })

/** Shows a message. Resolves when the user has closed it. */
async function showMessage(message: Message): Promise<void> {
  await openConfirmDialog({
    lasts: true,
    ...message,
    buttons: [{ id: 'ok', text: lang.t('OK', 'errorHandler'), kind: 'primary' }],
  })
}

/** The dialog for questions and messages. Its promises never reject. */
export const confirmModal = { ask, askToDelete, showMessage }
