import { lang } from '@/i18n/lang.ts'
import type { NotificationRecord } from '@api/entries/notifications.ts'

/** Returns who did what with the entry, in one sentence. */
export function notificationText({ headline, texts = [] }: NotificationRecord): string {
  if (!texts.length) return headline
  if (texts.length === 1) return `${headline} ${texts[0]}.`
  return `${lang.labelled(headline, lang.list(texts))}.`
}
