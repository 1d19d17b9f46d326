import { getTypeName } from '@/core/entryTypes.ts'
import { ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { PostKind } from '@api/posts.ts'

/** Hotels have words of their own for a handover. */
const wording = () => ({ '%handoverWording': ucfirst(getTypeName('handover')) })

export const formTitles: Record<PostKind, () => [create: string, change: string]> = {
  news: () => [lang.t('New news', 'news'), lang.t('Edit news', 'news')],
  handover: () => [
    lang.t('New %handoverWording', 'handover', wording()),
    lang.t('Edit %handoverWording', 'handover', wording()),
  ],
  idea: () => [lang.t('New idea', 'ideas'), lang.t('Edit idea', 'ideas')],
}
