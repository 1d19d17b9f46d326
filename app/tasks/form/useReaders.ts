import { ajax } from '@/core/ajax.ts'
import { lang } from '@/i18n/lang.ts'
import type { Answer } from '@api/common.ts'
import type { RecipientsJson } from '@api/tasks.ts'
import { watch } from 'vue'
import { itemsOfPeople } from './names.ts'
import type { TaskFormState } from './taskFormState.ts'

type ReadersAnswer = Answer & { notPublicRead?: RecipientsJson }

/** Says who reads an entry that is not for everybody, besides those involved. */
export function useReaders({ form, quorlID, type, readersHint }: TaskFormState) {
  watch(
    () => form.values.public === false && [quorlID.value, type.value].join(),
    async wanted => {
      if (!wanted || readersHint.value) return
      const request = { quorlID: quorlID.value, type: type.value }
      const answer = await ajax('tasks2/alwaysAllowedToRead')
        .postc<ReadersAnswer>(request)
        .catch(() => undefined)
      const names = itemsOfPeople(answer?.notPublicRead)
        .map(({ name }) => name)
        .join(', ')
      readersHint.value = names && lang.t('%names can always read it.', 'tasks', { '%names': names })
    },
    { immediate: true },
  )
}
