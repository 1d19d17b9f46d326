import type { NotificationRecord } from '@api/notifications.ts'

/** Who did what with the entry, in one sentence. */
export function notificationText({ headline, texts = [] }: NotificationRecord): string {
  if (!texts.length) return headline
  return `${headline}${texts.length > 1 ? ':' : ''} ${texts.join(', ')}.`
}
