import type { DraftRecord, DraftsAnswer } from '@api/templates.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** They come in one list, or in one for each kind. */
export const draftsIn = ({ drafts }: Pick<DraftsAnswer, 'drafts'>): DraftRecord[] => Object.values(drafts ?? {}).flat()

/** How many drafts wait to be finished. The server names it stale, also when one was begun on another device. */
export const draftCount = cachedResource(
  'templates/drafts.json',
  'drafts',
  (answer: DraftsAnswer) => draftsIn(answer).length,
)
