import { serverAddress } from '@/core/requests/ajax.ts'
import { RequestError } from '@/core/requests/request.ts'
import { errorText } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from './confirmModal.ts'

/** Shows the message for an error. `failure` is whatever was thrown. */
async function errorMessage(failure: unknown) {
  const message = { headline: lang.t('Action Failure', 'errorHandler'), text: errorText(failure) }
  const isServerFault = failure instanceof RequestError && failure.status === 500
  if (!isServerFault) return confirmModal.showMessage(message)

  const choice = await confirmModal.ask({
    ...message,
    lasts: true,
    buttons: [
      { id: 'ok', text: lang.t('OK', 'errorHandler'), kind: 'primary' },
      { id: 'feedback', text: lang.t('Feedback', 'errorHandler') },
    ],
  })
  if (choice !== 'feedback') return
  const hash = (failure.data as { hash?: string } | undefined)?.hash ?? ''
  const address = serverAddress('feedback/form', { preSelect: 'error', hash })
  window.open(address, 'feedback', 'width=600,height=520,left=100,top=100')
}

export const errorHandler = { errorMessage }
