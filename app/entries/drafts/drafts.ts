import { drafts } from '@/core/session/serverDrafts.ts'
import { sameId } from '@/core/text.ts'
import { localDrafts } from './localDrafts.ts'

/** Drafts on this device that are newer than on the server, or missing there. */
export const localOnlyDrafts = () => localDrafts.waiting.filter(({ content, sent }) => content && !sent)

export function serverDrafts() {
  const localOnly = localOnlyDrafts()
  return (drafts.value ?? []).filter(
    ({ ID }) => !localDrafts.isSent(ID) && !localOnly.some(({ draftID }) => sameId(draftID, ID)),
  )
}
