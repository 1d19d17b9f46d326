import type { DraftRecord, DraftsAnswer } from '@api/entries/templates.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** What waits to be finished. The server names it stale, also when a draft was begun on another device. */
export const drafts = cachedResource(
  'templates/drafts.json',
  'drafts',
  // They come in one list, or in one for each kind.
  (answer: DraftsAnswer): DraftRecord[] => Object.values(answer.drafts ?? {}).flat(),
)
