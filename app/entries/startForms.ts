import { countDrafts } from '@/ui/frame/sideMenu.ts'
import { formCopies } from './drafts/formCopies.ts'
import { readHere } from './readHere.ts'
import { draftsHere, draftsThere } from './drafts/drafts.ts'
import { intentHandler } from './form/intentHandler.ts'

/** What was written or read without a connection. */
export function startForms() {
  formCopies.start()
  countDrafts.value = () => draftsHere().length + draftsThere().length
  readHere.start()
  // Files that somebody shared with the app from another one. They may belong to a form that she had begun.
  return intentHandler.init()
}
