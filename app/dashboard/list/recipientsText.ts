import { jsonToRecipients } from '@/core/people/recipients.ts'
import { lang } from '@/i18n/lang.ts'
import type { RecipientsJson } from '@api/common.ts'

/** Returns the names of the recipients in one line. */
export const recipientsText = (recipients?: RecipientsJson): string =>
  recipients?.all ? lang.t('All', 'members') : lang.list(jsonToRecipients(recipients).map(({ name }) => name))
