import { countDrafts } from '@/ui/layout/sideMenu.ts'
import { localDrafts } from './drafts/localDrafts.ts'
import { offlineReads } from './offlineReads.ts'
import { localOnlyDrafts, serverDrafts } from './drafts/drafts.ts'
import { intentHandler } from './form/intentHandler.ts'

/** Restores drafts, and sends what was read offline. */
export function startForms() {
  localDrafts.start()
  countDrafts.value = () => localOnlyDrafts().length + serverDrafts().length
  offlineReads.start()
  // Another app may have shared files with this one. They may belong to a form that the user had already begun.
  return intentHandler.init()
}
