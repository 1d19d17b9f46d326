import { useReadersHint } from '@/entries/form/useReadersHint.ts'
import type { TaskFormState } from './taskFormState.ts'

/** Says who reads an entry that is not for everybody, besides those involved. */
export const useReaders = ({ form, quorlID, type, readersHint }: TaskFormState) =>
  useReadersHint(
    'tasks2',
    readersHint,
    () => form.values.public === false && { quorlID: quorlID.value, type: type.value },
  )
