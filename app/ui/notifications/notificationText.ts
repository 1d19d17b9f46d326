import { plainText } from '@/core/text.ts'
import type { NotificationRecord } from '@api/notifications.ts'

/** One sentence where there is one text, otherwise the headline and a line for each. */
export function notificationLines({ headline, texts = [] }: NotificationRecord): string[] {
  const lines = texts.length === 1 ? [`${headline} ${texts[0]}`] : [headline, ...texts]
  return lines.filter(Boolean).map((line, at) => plainText(line) + (texts.length && at === lines.length - 1 ? '.' : ''))
}
