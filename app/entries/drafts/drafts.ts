import { drafts } from '@/core/session/serverDrafts.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import { localDrafts } from './localDrafts.ts'

/** Drafts on this device that are newer than on the server, or missing there. */
export const localOnlyDrafts = () => localDrafts.waiting.filter(({ content, sent }) => content && !sent)

/** Returns the drafts on the server, without those that are newer on this device, or being sent. */
export function serverDrafts() {
  const newerDrafts = localOnlyDrafts()
  const isNewerHere = (ID: Id) => newerDrafts.some(({ draftID }) => sameId(draftID, ID))
  return (drafts.value ?? []).filter(({ ID }) => !localDrafts.isSent(ID) && !isNewerHere(ID))
}
