import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { Answer } from '@api/common.ts'

/**
 * Stores that the user always allows links to an address, or pages embedded from it. This applies on all of their
 * devices.
 */
export async function rememberAllowed(key: 'externalLinkClickAllowedList' | 'iframeEmbedAllowedUrl', value: string) {
  try {
    await ajax('user/saveUserOption').change<Answer>({ key, value, valueType: 'array' })
    user.update({ [key]: [...(user.get()?.[key] ?? []), value] })
  } catch (failure) {
    void errorHandler.errorMessage(failure)
  }
}
