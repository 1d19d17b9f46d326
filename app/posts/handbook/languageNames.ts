import { ajax } from '@/core/requests/ajax.ts'
import type { Answer } from '@api/common.ts'
import { shallowRef } from 'vue'

interface ArticleLanguage {
  ID: string
  name: string
}

const known = shallowRef<ArticleLanguage[]>([])
let asked: Promise<unknown> | undefined

/** Settles when the names are here, or can't be had now. */
export const languagesReady = () =>
  (asked ??= ajax('article/getAvailableLanguages')
    .post<Answer & { languages: ArticleLanguage[] }>({})
    .then(
      ({ languages }) => (known.value = languages),
      () => (asked = undefined),
    ))

/** The languages that an article can have; whoever reads them is drawn again when they arrive. */
export function articleLanguages(): ArticleLanguage[] {
  void languagesReady()
  return known.value
}

export const languageName = (ID: string): string => articleLanguages().find(one => one.ID === ID)?.name ?? ID
