import { countDrafts } from '@/ui/layout/sideMenu.ts'
import { localDrafts } from './drafts/localDrafts.ts'
import { offlineReads } from './offlineReads.ts'
import { localOnlyDrafts, serverDrafts } from './drafts/drafts.ts'
import { intentHandler } from './form/intentHandler.ts'

/** Restores drafts, and reports to the server which entries were read offline. */
export function restoreUnsentEntries() {
  localDrafts.start()
  countDrafts.value = () => localOnlyDrafts().length + serverDrafts().length
  offlineReads.start()
  // Get the files that another app has shared with this one. Restore the drafts first, since the files may belong to a
  // form that the user had already begun.
  return intentHandler.init()
}
