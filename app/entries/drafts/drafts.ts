import { drafts } from '@/core/waiting/drafts.ts'
import { sameId } from '@/core/text.ts'
import { formCopies } from './formCopies.ts'

/** What only this device has: newer than the draft, or not on the server at all. */
export const draftsHere = () => formCopies.waiting.filter(({ content, sent }) => content && !sent)

export function draftsThere() {
  const here = draftsHere()
  return (drafts.value ?? []).filter(
    ({ ID }) => !formCopies.isSent(ID) && !here.some(({ draftID }) => sameId(draftID, ID)),
  )
}
