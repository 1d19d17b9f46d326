import type { Answer } from '@api/common.ts'
import { lang } from '@/i18n/lang.ts'
import type { Section } from '@/i18n/catalog.ts'
import { FailedReply } from './ajax.ts'

type Reason = { key: string; data?: Record<string, string | number> }

/**
 * Why something was refused, from whatever a request gave: the answer itself or the failed reply. The server gives one
 * text, several, or keys with their values; nothing is found where it gave none.
 */
export function refusalText(refused: unknown, section: Section): string {
  const answer = (refused instanceof FailedReply ? refused.data : refused) as Answer | null | undefined
  if (typeof refused === 'string') return lang.t(refused, section)
  const reasons = [answer?.error || answer?.errors || []].flat() as (string | Reason)[]
  return reasons
    .map(one => (typeof one === 'string' ? lang.t(one, section) : lang.t(one.key, section, one.data)))
    .join(' ')
}
