import type { DraftRecord, DraftsAnswer } from '@api/entries/templates.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** Drafts stored on the server. The server invalidates the list, also when a draft is started on another device. */
export const drafts = cachedResource(
  'templates/drafts.json',
  'drafts',
  // The server returns one list, or one per kind of entry.
  (response: DraftsAnswer): DraftRecord[] => Object.values(response.drafts ?? {}).flat(),
)
