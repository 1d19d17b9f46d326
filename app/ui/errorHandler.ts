import { FailedReply, serverAddress } from '@/core/ajax.ts'
import { refusalText } from '@/core/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from './confirmModal.ts'

const texts: Record<number, () => string> = {
  0: () => lang.t('No Internet Connection (offline mode)', 'errorHandler'),
  400: () => lang.t('Bad Request', 'errorHandler'),
  401: () => lang.t('Unauthorized', 'errorHandler'),
  403: () => lang.t('Forbidden', 'errorHandler'),
  404: () => lang.t('Not Found', 'errorHandler'),
  408: () => lang.t('Request Timeout', 'errorHandler'),
  500: () => lang.t('Internal Server Error', 'errorHandler'),
  503: () => lang.t('Service Unavailable', 'errorHandler'),
  504: () => lang.t('Gateway Timeout', 'errorHandler'),
}
const worthTelling = [500, 503, 504]

/** Shows why a request failed; `failure` is what it was rejected with. */
async function errorMessage(failure: unknown) {
  const status = failure instanceof FailedReply ? failure.status : undefined
  const hash = failure instanceof FailedReply ? (failure.data as { hash?: string } | undefined)?.hash : undefined
  // What the server says of a refusal tells more than its number; of its own faults it says nothing to people.
  const isRefusal = status === undefined || (status >= 400 && status < 500)
  const text =
    (isRefusal && refusalText(failure, 'errorHandler')) ||
    (status !== undefined && texts[status]?.()) ||
    lang.t('Sorry, an unexpected error occured. Please try again or inform the support team.', 'errorHandler')
  const buttons = [{ id: 'ok', text: lang.t('OK', 'errorHandler'), kind: 'primary' as const }]
  const feedback = { id: 'feedbackB', text: lang.t('Feedback', 'errorHandler') }
  const dialog = confirmModal.open({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: hash ? `${text} Hash: ${hash}` : text,
    buttons: worthTelling.includes(status ?? -1) ? [...buttons, feedback] : buttons,
  })
  const chosen = await dialog.result.catch(() => undefined)
  if (chosen?.id !== feedback.id) return
  const address = serverAddress('feedback/form', { preSelect: 'error', hash: hash ?? '' })
  window.open(address, 'feedback', 'width=600,height=520,left=100,top=100')
}

export const errorHandler = { errorMessage }
