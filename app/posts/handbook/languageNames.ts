import { ajax } from '@/core/requests/ajax.ts'
import type { Answer } from '@api/common.ts'
import { shallowRef } from 'vue'

interface ArticleLanguage {
  ID: string
  name: string
}

const availableLanguages = shallowRef<ArticleLanguage[]>([])
let request: Promise<unknown> | undefined

/** Loads the names of the handbook's languages once. Also resolves if that fails. */
export const languagesReady = () =>
  (request ??= ajax('article/getAvailableLanguages')
    .post<Answer & { languages: ArticleLanguage[] }>({})
    .then(
      ({ languages }) => (availableLanguages.value = languages),
      () => (request = undefined),
    ))

/** Languages that an article can have. Components that use them re-render when they are loaded. */
export function articleLanguages(): ArticleLanguage[] {
  void languagesReady()
  return availableLanguages.value
}

export const languageName = (ID: string): string => articleLanguages().find(language => language.ID === ID)?.name ?? ID
