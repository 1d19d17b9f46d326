import { lang } from '@/i18n/lang.ts'
import type { NotificationRecord } from '@api/entries/notifications.ts'

/** Returns who did what with the entry, in one sentence. */
export function notificationText({ headline, texts = [] }: NotificationRecord): string {
  if (!texts.length) return headline
  return `${texts.length > 1 ? lang.labelled(headline, lang.list(texts)) : `${headline} ${texts[0]}`}.`
}
