import { jsonToRecipients } from '@/core/people/recipients.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { applyCachedThenFresh } from '@/core/requests/cachedResponse.ts'
import { lang } from '@/i18n/lang.ts'
import type { Answer, RecipientsJson } from '@api/common.ts'
import { watch, type Ref } from 'vue'

type ReadersAnswer = Answer & { notPublicRead?: RecipientsJson }

export function readersHint(readers: RecipientsJson | undefined): string {
  const names = lang.list(jsonToRecipients(readers).map(({ name }) => name))
  return names && lang.t('Can always read: %names', 'tasks', { '%names': names })
}

/**
 * Sets the hint that says who else can read an entry that isn't visible to everybody. `request` returns false while it
 * is visible to everybody.
 */
export function useReadersHint(path: string, hint: Ref<string>, request: () => object | false) {
  let latestBody: string
  watch(
    // As text, so that it only runs if the request differs.
    () => JSON.stringify(request()),
    body => {
      latestBody = body
      if (body === 'false') return
      function showHint(answer?: ReadersAnswer) {
        const isOutdated = latestBody !== body
        if (!isOutdated) hint.value = readersHint(answer?.notPublicRead)
      }
      const response = ajax(`${path}/alwaysAllowedToRead`).postc<ReadersAnswer>(JSON.parse(body))
      function handleError() {
        // If there is a cached response, keep its hint.
        if (!response.fresh) showHint()
      }
      void applyCachedThenFresh(response, showHint, handleError)
    },
    { immediate: true },
  )
}
