import { lang } from '@/i18n/lang.ts'
import type { ConfirmDialogConfig, DialogButton, Message } from './ConfirmModal.vue'
import { openDialog } from './dialogs.ts'

/** Agreeing is called what it does, such as "Delete"; the other button says "Cancel" unless told otherwise. */
type YesOrNo = Message & { yes: string; no?: string; danger?: boolean }

const choose = (config: ConfirmDialogConfig) =>
  openDialog(() => import('./ConfirmModal.vue'), { config }, { lasts: config.lasts }).result.catch(() => undefined)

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

const askToDelete = (question: Message) => ask({ ...question, yes: lang.t('Delete', 'tasks'), danger: true })

/** Settles when the person has read it. */
async function tell(message: Message): Promise<void> {
  await choose({
    lasts: true,
    ...message,
    buttons: [{ id: 'ok', text: lang.t('OK', 'errorHandler'), kind: 'primary' }],
  })
}

/** The one question and message dialog. Neither is ever rejected. */
export const confirmModal = { ask, askToDelete, tell }
