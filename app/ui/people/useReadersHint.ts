import { jsonToRecipients } from '@/core/people/recipients.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { follow } from '@/core/requests/follow.ts'
import { lang } from '@/i18n/lang.ts'
import type { Answer, RecipientsJson } from '@api/common.ts'
import { watch, type Ref } from 'vue'

type ReadersAnswer = Answer & { notPublicRead?: RecipientsJson }

export function readersHint(readers: RecipientsJson | undefined): string {
  const names = lang.list(jsonToRecipients(readers).map(({ name }) => name))
  return names && lang.t('Can always read: %names', 'tasks', { '%names': names })
}

/** Says who reads an entry that is not for everybody, besides those involved. `request` is nothing while it is for all. */
export function useReadersHint(path: string, hint: Ref<string>, request: () => object | false) {
  let latest: string
  watch(
    () => JSON.stringify(request()),
    wanted => {
      latest = wanted
      if (wanted === 'false') return
      const show = (answer?: ReadersAnswer) => {
        if (latest !== wanted) return
        hint.value = readersHint(answer?.notPublicRead)
      }
      const asked = ajax(`${path}/alwaysAllowedToRead`).postc<ReadersAnswer>(JSON.parse(wanted))
      void follow(asked, show, () => asked.fresh || show())
    },
    { immediate: true },
  )
}
